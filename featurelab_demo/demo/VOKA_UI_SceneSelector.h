#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"
#include <string>

// A button of the demo menu.
class VOKA_UI_SceneSelector : public VOKA_UIComponent {
public:
    enum class DemoScene {
        AIO,
        City,
        CitySelectVehicle,
        Damage,
        Transport,
        Blank,
        BlankAPI,
        BlankCustomization,
        BlankOverrideInputs,
        RealtimeLobby,
        RealtimeCity,
        CityEnterExitFPS,
        CityEnterExitTPS,
        BlankEnterExitFPS,
        BlankEnterExitTPS,
        CityTraffic,
        Mirror,
        CityAI,
        StabilityTest,
        FeatureLab,
        Replay
    };

    DemoScene demoScene = DemoScene::AIO;
    std::string sceneIndex; // without effect

    void OnClick();

    FIELDS(VOKA_UIComponent, demoScene, sceneIndex)
};
