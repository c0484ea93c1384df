#pragma once
// The room service's records, shared by its .cpp files only.
#include "engine/net/RoomService.h"

#include <deque>

struct RoomService::User {
    ClientId id = 0;
    std::string address, nickname, userId;
    uint64_t token = 0;
    Lobby* lobby = nullptr; // none before the hello
    bool inLobby = false;
    std::set<std::string> listed; // rooms in the last list
    uint64_t listVersion = 0;
    double listTime = -1e9;

    Room* room = nullptr;
    int actor = 0;
    PropMap props;

    double since = 0, heard = 0;
    double windowStart = 0; // of the count of messages
    int messages = 0;
    double entriesStart = 0; // of the count of rooms entered
    int entries = 0;
    size_t bytes = 0;
};

struct RoomService::Room {
    struct Object { // a tree with views, made at run time
        int count;
        std::vector<int> owners; // 0: the room's
        std::vector<Ownership> modes;
    };
    struct Event { // replayed to joiners
        Message kind;
        int actor, view;
        Shared bytes;
    };

    std::string name;
    Lobby* lobby = nullptr;
    uint64_t number = 0; // rising: the oldest first
    RoomOptions options;
    std::vector<User*> members; // by actor number
    int lastActor = 0, master = 0;
    std::string scene;
    uint32_t sceneCount = 0;
    std::map<int, Object> objects;   // by first view
    std::map<int, int> sceneOwners;  // of scene views that were handed over
    std::deque<Event> events;
    size_t eventBytes = 0;

    int Capacity() const { return options.capacity & 0xff; }
    bool Full() const { return Capacity() && int(members.size()) >= Capacity(); }
    User* Member(int actor) const
    {
        for (User* member : members)
            if (member->actor == actor) return member;
        return nullptr;
    }
    std::pair<const int, Object>* ObjectOf(int view)
    {
        auto found = objects.upper_bound(view);
        if (found == objects.begin()) return nullptr;
        --found;
        return view < found->first + found->second.count ? &*found : nullptr;
    }
};

struct RoomService::Lobby { // of one application and region
    std::string region;
    std::map<std::string, std::unique_ptr<Room>> rooms;
    uint64_t version = 1; // rises with each change of the list
    PropMap Listed(const Room& room) const
    {
        PropMap shown;
        for (const std::string& key : room.options.listedKeys)
            if (auto found = room.options.props.find(key); found != room.options.props.end()) shown.insert(*found);
        return shown;
    }
};
