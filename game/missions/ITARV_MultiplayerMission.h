#pragma once
#include "engine/math/Vec.h"

// A mission that several players can drive together.
struct ITARV_MultiplayerMission {
    virtual ~ITARV_MultiplayerMission() = default;
    virtual void PreAssignSpawnIndex(int actorNumber, int spawnIndex) = 0;
    virtual bool GetPlayerSpawnPosition(int actorNumber, Vec3& position, Quat& rotation) = 0; // false: none
    virtual void Initialize() = 0;
};
