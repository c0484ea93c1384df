#pragma once
#include "engine/core/Assets.h"

class Sprite;

// One lesson for a new player.
class TARV_TutorialData : public Asset {
public:
    enum class TutorialCategory { DrivingControls, MissionSystem, Multiplayer, Progression };
    enum class TutorialID {
        DrivingControls_Basic,
        DrivingControls_Camera,
        DrivingControls_Handbrake,
        DrivingControls_Damage,
        MissionSystem_Overview,
        MissionSystem_Types,
        MissionSystem_Rewards,
        MissionSystem_TimeLimit,
        Multiplayer_Overview,
        Multiplayer_CreateRoom,
        Multiplayer_JoinRoom,
        Multiplayer_Missions,
        Progression_Money,
        Progression_VehiclePurchase,
        Progression_Customization,
        Progression_SaveSystem
    };

    TutorialID tutorialID{};
    TutorialCategory category{};
    std::string tutorialTitle = "Tutorial", tutorialDescription = "This is a tutorial.";
    Ref<Sprite> tutorialImage;
    bool pauseGameplay = false, canSkip = true;
    float autoDismissDelay = 8; // s, at least 3

    FIELDS(Asset, tutorialID, category, tutorialTitle, tutorialDescription, tutorialImage, pauseGameplay, canSkip,
           autoDismissDelay)
};
