#include "featurelab_demo/demo/VOKA_DemoScenes_Realtime.h"
#include "featurelab_demo/demo/VOKA_GetAssetPath.h"

void VOKA_DemoScenes_Realtime::GetPaths()
{
    if (demo_OnlineCity) path_demo_OnlineCity = VOKA_RealtimeGetAssetPath::GetAssetPath(demo_OnlineCity);
    if (demo_OnlineLobby) path_demo_OnlineLobby = VOKA_RealtimeGetAssetPath::GetAssetPath(demo_OnlineLobby);
}

void VOKA_DemoScenes_Realtime::Clean()
{
    demo_OnlineCity = demo_OnlineLobby = {};
    path_demo_OnlineCity.clear();
    path_demo_OnlineLobby.clear();
}
