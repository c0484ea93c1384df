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
    double entriesStart = 0; // of the counts of rooms entered and of lists asked for
    int entries = 0, lists = 0;
    size_t bytes = 0;
    size_t kept = 0; // bytes of its events in the room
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
    std::map<int, Object> objects;  // by first view
    std::map<int, int> sceneOwners; // of scene views that were handed over
    std::deque<Event> events;
    size_t eventBytes = 0;

    int Capacity() const { return options.capacity & 0xff; }
    bool Full() const { return lastActor >= netLimits::lastActor || (Capacity() && int(members.size()) >= Capacity()); }
    User* Member(int actor) const
    {
        for (User* member : members)
            if (member->actor == actor) return member;
        return nullptr;
    }
    void Uncount(const Event& event) // before it goes
    {
        eventBytes -= event.bytes->size();
        if (User* author = Member(event.actor)) author->kept -= event.bytes->size();
    }
    template<class Test> void DropEvents(Test&& test)
    {
        std::erase_if(events, [&](const Event& event) { return test(event) && (Uncount(event), true); });
    }
    bool UsesViews(int first, int count)
    {
        const auto next = objects.lower_bound(first);
        return ObjectOf(first) || (next != objects.end() && next->first < first + count);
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
    std::string key, region;
    int users = 0; // it ends with the last one
    std::map<std::string, std::unique_ptr<Room>> rooms;
    uint64_t version = 1; // rises with each change of the list
    PropMap Listed(const Room& room) const
    {
        PropMap shown;
        for (const std::string& name : room.options.listedKeys) {
            const auto found = room.options.props.find(name);
            if (found == room.options.props.end()) continue;
            shown.insert(*found);
            if (SizeOf(shown) > netLimits::listedProps) shown.erase(name);
        }
        return shown;
    }
};
