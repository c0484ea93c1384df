#include "featurelab_demo/demo/VOKA_UI_SceneSelector.h"
#include "engine/core/Log.h"
#include "featurelab_demo/demo/VOKA_DemoAIO.h"
#include "featurelab_demo/demo/VOKA_DemoScenes.h"
#include "featurelab_demo/demo/VOKA_DemoScenes_Realtime.h"

using DemoScene = VOKA_UI_SceneSelector::DemoScene;

static const std::string* OnlinePath(DemoScene scene)
{
    const Ref<VOKA_DemoScenes_Realtime> online = VOKA_DemoScenes_Realtime::Instance();
    if (online)
        return scene == DemoScene::RealtimeLobby ? &online->path_demo_OnlineLobby : &online->path_demo_OnlineCity;
    LogError("VOKA_DemoScenes_Realtime registry not found.");
    return nullptr;
}

static const std::string* PathOf(DemoScene scene, const VOKA_DemoScenes& scenes) // null: it opens nothing
{
    switch (scene) {
    case DemoScene::AIO: return &scenes.path_city_AIO;
    case DemoScene::City: return &scenes.path_demo_City;
    case DemoScene::CitySelectVehicle: return &scenes.path_demo_CarSelection;
    case DemoScene::Damage: return &scenes.path_demo_Damage;
    case DemoScene::Transport: return &scenes.path_demo_Transport;
    case DemoScene::Blank: return &scenes.path_demo_BlankMobile;
    case DemoScene::BlankAPI: return &scenes.path_demo_APIBlank;
    case DemoScene::BlankCustomization: return &scenes.path_demo_Customization;
    case DemoScene::BlankOverrideInputs: return &scenes.path_demo_OverrideInputs;
    case DemoScene::RealtimeLobby:
    case DemoScene::RealtimeCity: return OnlinePath(scene);
    case DemoScene::CityTraffic: return &scenes.path_demo_CityWithTraffic;
    case DemoScene::CityAI: return &scenes.path_demo_CityWithAI;
    case DemoScene::StabilityTest: return &scenes.path_demo_StabilityTest;
    case DemoScene::FeatureLab: return &scenes.path_demo_FeatureLab;
    case DemoScene::Replay: return &scenes.path_demo_Replay;
    default: return nullptr;
    }
}

void VOKA_UI_SceneSelector::OnClick()
{
    const Ref<VOKA_DemoScenes> scenes = VOKA_DemoScenes::Instance();
    if (!scenes)
        return LogError("VOKA_DemoScenes registry not found. Import the Demo Content package (Welcome Window > Demos) "
                        "before using the scene selector.",
                        this);
    const std::string* path = PathOf(demoScene, *scenes);
    if (!path) return;
    if (!VOKA_DemoAIO::Instance) return LogError("VOKA_DemoAIO couldn't be found in the scene.", this);
    VOKA_DemoAIO::Instance->LoadScene(*path);
}
