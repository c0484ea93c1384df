#pragma once
#include "engine/math/Vec.h"
#include "game/core/ATARV_Component.h"
#include <string>
#include <vector>

class TARV_MissionObjectivePosition;

// Base of all missions: what a marker starts and the gameplay manager ends.
class ATARV_Mission : public ATARV_Component {
public:
    bool startMissionInstantly = false;                         // no countdown
    Ref<TARV_MissionObjectivePosition> transportToThisLocation; // where the cars stand at the start
    std::string missionStartInfo = "Get Ready!", missionCompletedInfo = "Success!", missionFailedInfo = "Failed!";
    std::vector<Ref<Node>> gameobjectsToEnable, gameobjectsToDisable; // at the start
    int countDown = 3;                                                // s
    bool timeLimited = false;
    float time = 60;     // s, when limited
    bool traffic = true; // false: hidden while the mission runs
    bool rewardPlayer = true;
    int reward = 10000; // money

    // Written by the objective while it runs
    float percentage = -1; // progress out of percentageOver; -1 none to show
    float percentageOver = 100;
    Vec3 currentTarget; // where the arrow points; zero: nowhere

    virtual void Initialize() {}

    FIELDS(ATARV_Component, startMissionInstantly, transportToThisLocation, missionStartInfo, missionCompletedInfo,
           missionFailedInfo, gameobjectsToEnable, gameobjectsToDisable, countDown, timeLimited, time, traffic,
           rewardPlayer, reward, percentage, percentageOver, currentTarget)
};
