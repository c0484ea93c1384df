#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <string>
#include <vector>

class NIVO_CarController;
class Node;

// What traffic asks of online play. The multiplayer layer sets `current`; without it all play is offline.
class TrafficNetwork {
public:
    enum class Owner { Nobody, Me, Other };
    struct View { // of one object
        int id = 0;
        Owner owner = Owner::Nobody;
        bool fixedOwner = false;
    };

    static inline TrafficNetwork* current = nullptr;
    static bool Online() { return current && current->InRoom(); }
    static bool Master() { return Online() && current->IsMaster(); }

    virtual ~TrafficNetwork() = default;
    virtual bool InRoom() const = 0; // connected, ready and inside a room
    virtual bool IsMaster() const = 0;
    virtual int PlayersInRoom() const = 0;
    virtual void AddPlayerPositions(std::vector<Vec3>&) const = 0; // of the players' cars that are present
    virtual bool FindView(const Node&, View&) const = 0;           // false: it has none
    virtual void TakeView(Node&) = 0;                              // this client becomes its owner
    virtual Ref<Node> Create(const std::string& templateName, Vec3 position, Quat rotation) = 0; // none: it failed
    virtual void Destroy(Ref<Node>) = 0; // for everybody while connected
};

// Tells the other clients which pooled cars are on. A component beside the spawner; it switches them here too.
class TrafficPoolSync {
public:
    virtual ~TrafficPoolSync() = default;
    virtual void TrackInitialVehicleState(Ref<NIVO_CarController>) = 0;
    virtual void OnVehicleEnable(Ref<NIVO_CarController>, Vec3 position, Quat rotation) = 0;
    virtual void OnVehicleDisable(Ref<NIVO_CarController>) = 0;
};
