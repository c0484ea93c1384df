#include "featurelab_demo/demo/VOKA_DemoScenes.h"
#include "featurelab_demo/demo/VOKA_GetAssetPath.h"

std::array<VOKA_DemoScenes::Entry, 15> VOKA_DemoScenes::Entries()
{
    return {{{demo_protototype, path_demo_protototype},
             {city_AIO, path_city_AIO},
             {demo_City, path_demo_City},
             {demo_CarSelection, path_demo_CarSelection},
             {demo_APIBlank, path_demo_APIBlank},
             {demo_BlankMobile, path_demo_BlankMobile},
             {demo_Damage, path_demo_Damage},
             {demo_Customization, path_demo_Customization},
             {demo_OverrideInputs, path_demo_OverrideInputs},
             {demo_Transport, path_demo_Transport},
             {demo_CityWithTraffic, path_demo_CityWithTraffic},
             {demo_City_AI, path_demo_CityWithAI},
             {demo_StabilityTest, path_demo_StabilityTest},
             {demo_FeatureLab, path_demo_FeatureLab},
             {demo_Replay, path_demo_Replay}}};
}

void VOKA_DemoScenes::GetPaths()
{
    for (auto [scene, path] : Entries()) path = scene ? VOKA_GetAssetPath::GetAssetPath(scene) : "";
}

void VOKA_DemoScenes::Clean()
{
    for (auto [scene, path] : Entries()) scene = {}, path.clear();
}
