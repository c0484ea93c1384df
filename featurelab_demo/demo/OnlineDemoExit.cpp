#include "featurelab_demo/demo/OnlineDemoExit.h"
#include "engine/net/Client.h"
#include "featurelab_demo/demo/VOKA_DemoAIO.h"
#include "featurelab_demo/demo/VOKA_DemoScenes.h"
#include "game/multiplayer/lobby/VOKA_RealtimeManager.h"

void OnlineDemoExit::Leave()
{
    if (VOKA_RealtimeManager::Instance) Destroy(VOKA_RealtimeManager::Instance->node);
    Net().Disconnect();
    const std::string& menu = VOKA_DemoScenes::Instance()->path_city_AIO;
    if (VOKA_DemoAIO::Instance) VOKA_DemoAIO::Instance->LoadScene(menu);
    else LoadScene(menu);
}
