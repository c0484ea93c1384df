#include "tests/online/harness/Orders.h"
#include "app/RoundDriver.h"
#include "engine/input/DeviceFeed.h"
#include "engine/math/Rotation.h"
#include "engine/net/Client.h"
#include "engine/render/Render.h"
#include "engine/ui/PressAt.h"
#include "engine/ui/UiRect.h"
#include "game/core/TARV.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/multiplayer/TARV_NetworkManager.h"
#include "vehicle/core/VOKA.h"

namespace orders {

static DeviceFeed& Feed()
{
    static DeviceFeed* const feed = new DeviceFeed; // outlives the game
    return *feed;
}

TARV_Player& Me() { return *TARV_GameplayManager::Instance()->player; }

void Connect() { TARV_NetworkManager::Instance()->ConnectToRealtime(); }
bool Connected() { return Net().Ready(); }
void JoinOrCreate(std::string room) { TARV_NetworkManager::Instance()->JoinOrCreateRoom(room); }
void Leave() { TARV_NetworkManager::Instance()->LeaveRoom(); }
void BadLine(int delay, int loss) { Net().SetLinkSim({delay / 2, delay / 2, loss, loss}); }

bool InRoom() { return Net().InRoom(); }
bool IsMaster() { return Net().IsMaster(); }
bool HasRoomCar()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    return InRoom() && gameplay && gameplay->player && gameplay->hasNetworkVehicle;
}
int Actor() { return Net().Local().number; }
int CarsOfPlayers() { return int(TARV_GameplayManager::Instance()->allPlayers.size()); }
Vec3 Position() { return Me().node->Position(); }
Vec3 CarOf(int actor) { return TARV_GameplayManager::Instance()->GetPlayerByActorNumber(actor)->node->Position(); }
int Money() { return TARV::GetMoney(); }

void Place(Vec3 onTheGround, float yaw)
{
    VOKA::Transport(Me().CarController(), onTheGround + Vec3{0, 0.6f, 0}, Euler(0, yaw, 0));
}

void Drive(std::vector<Vec3> closedLine, float topSpeed)
{
    if (const Ref<RoundDriver> earlier = Any<RoundDriver>()) DestroyNow(earlier->node);
    if (closedLine.empty()) return;
    const Ref<RoundDriver> driver = NewNode("Driver")->Add<RoundDriver>();
    driver->way = std::move(closedLine);
    driver->topSpeed = topSpeed;
}

void Key(KeyCode key, bool down) { Feed().Key(key, down); }
void Type(std::string text) { Feed().Type(text); }

std::string Click(std::string nodeName)
{
    for (const Ref<UiRect>& rect : All<UiRect>()) {
        const Node& node = *rect->node;
        if (node.name == nodeName || (node.Parent() && node.Parent()->name + "/" + node.name == nodeName))
            return PressAt(Feed(), rect->node);
    }
    return "it is not on the screen";
}

void Picture(std::string path) { Render::Capture(path); }

} // namespace orders
