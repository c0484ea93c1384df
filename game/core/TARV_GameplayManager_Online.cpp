// Play in a room: who is there, and how the player does.
#include "engine/core/Clock.h"
#include "engine/core/NumberText.h"
#include "engine/net/Client.h"
#include "game/core/NamedLog.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Events.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/multiplayer/TARV_NetworkAvailability.h"

Ref<NetView> TARV_GameplayManager::RealtimeViewComp()
{
    return realtimeView ? realtimeView : realtimeView = node->InParents<NetView>();
}

void TARV_GameplayManager::ListenToNetwork(bool on)
{
    const auto listen = [&]<auto Method>(auto& event) {
        if (on) event.template Add<Method>(this);
        else event.template Remove<Method>(this);
    };
    listen.operator()<&TARV_GameplayManager::OnNetworkRoomJoined>(TARV_Events::OnNetworkRoomJoined);
    listen.operator()<&TARV_GameplayManager::OnNetworkRoomLeft>(TARV_Events::OnNetworkRoomLeft);
    listen.operator()<&TARV_GameplayManager::OnNetworkPlayerLeft>(TARV_Events::OnNetworkPlayerLeft);
}

// ---- the player's state, for all to read ----

void TARV_GameplayManager::ReportToOthers()
{
    if (NeedsImmediateSync()) {
        SyncPlayerData();
        networkSyncTimer = 0;
    } else if ((networkSyncTimer += Clock::deltaTime) >= networkSyncInterval) {
        SyncPlayerData();
        networkSyncTimer = 0;
    }
}

bool TARV_GameplayManager::NeedsImmediateSync() const
{
    if (!player) return false;
    return std::fabs(player->health - lastSyncedHealth) >= 10 || std::fabs(player->Score() - lastSyncedScore) >= 100 ||
           std::fabs(player->felony - lastSyncedFelony) >= 1 || player->busted != lastSyncedBusted ||
           player->IsAlive() != lastSyncedAlive;
}

void TARV_GameplayManager::ForceNetworkSync()
{
    if (hasNetworkVehicle) SyncPlayerData();
}

static std::string HexOf(Colour colour) // RRGGBB
{
    char text[7];
    const auto part = [](float value) { return int(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    std::snprintf(text, sizeof text, "%02X%02X%02X", part(colour.r), part(colour.g), part(colour.b));
    return text;
}

void TARV_GameplayManager::SyncPlayerData()
{
    if (!TARV::IsMultiplayer() || !player) return;
    TARV_Player& p = *player;
    Net().SetPlayerProps({{"vehicleIndex", int32_t{lastSelectedVehicleIndex}},
                          {"vehicleName", p.vehicleSaveName},
                          {"playerName", p.playerName.empty() ? Net().Local().nickname : p.playerName},
                          {"playerColor", HexOf(p.playerColor)},
                          {"score_speed", p.score_Speed},
                          {"score_drift", p.score_Drift},
                          {"score_stunt", p.score_Stunt},
                          {"totalScore", p.Score()},
                          {"health", p.health},
                          {"isAlive", p.IsAlive()},
                          {"isWrecked", p.health <= 0},
                          {"felony", p.felony},
                          {"busting", p.busting},
                          {"isBusted", p.busted},
                          {"policeNearby", p.policeNearby},
                          {"inPursuit", p.inPursue},
                          {"policeFine", p.policeFineMoney},
                          {"onMission", p.OnMission()},
                          {"canControl", p.CanControl()},
                          {"scoreMultiplier", p.scoreMultiplier},
                          {"damageMultiplier", p.damageMP},
                          {"felonyMultiplier", p.felonyMultiplier},
                          {"isSpeeding", p.speedingTime > 0},
                          {"isDrifting", p.driftingTime > 0},
                          {"isStunting", p.stuntingTime > 0}});
    lastSyncedHealth = p.health;
    lastSyncedScore = p.Score();
    lastSyncedFelony = p.felony;
    lastSyncedBusted = p.busted;
    lastSyncedAlive = p.IsAlive();
}

TARV_GameplayManager::TARV_PlayerNetworkStats TARV_GameplayManager::GetPlayerStats(const Player* player)
{
    if (!player || player->props.empty()) return {};
    const PropMap& props = player->props;
    return {Prop(props, "playerName", player->nickname), Prop(props, "totalScore", 0.f), Prop(props, "health", 100.f),
            Prop(props, "felony", 0.f),                  Prop(props, "isAlive", true),   Prop(props, "isBusted", false),
            Prop(props, "onMission", false),             Prop<int32_t>(props, "vehicleIndex", 0)};
}

// ---- who is there ----

void TARV_GameplayManager::SetupNetworkPlayer(TARV_Player& networkPlayer, bool isLocal)
{
    networkPlayer.isLocalPlayer = isLocal;
    const Ref<NetView> view = networkPlayer.node->Get<NetView>();
    if (const Player* owner = view ? view->Owner() : nullptr) networkPlayer.playerName = owner->nickname;
}

void TARV_GameplayManager::RPC_RegisterPlayer(int realtimeViewID, int actorNumber, const MessageInfo& info)
{
    if (info.number != actorNumber && !Net().FromMaster(info)) return;
    const Ref<NetView> view = NetView::Find(realtimeViewID);
    const Ref<TARV_Player> car = view ? view->node->Get<TARV_Player>() : Ref<TARV_Player>();
    if (!car)
        return TARV::DebugLogWarning(Format("TARV Gameplay Manager: RPC_RegisterPlayer failed - {0} {1}",
                                            view ? "TARV_Player component not found on RealtimeView"
                                                 : "RealtimeView not found for ID",
                                            realtimeViewID));
    SetupNetworkPlayer(*car, view->IsMine());
    RegisterPlayer(car, actorNumber);
    gameplayLog.Tell(Format("Registered player {0} via RPC (isLocal: {1}, nickname: {2})", actorNumber, view->IsMine(),
                car->playerName));
}

void TARV_GameplayManager::RPC_UnregisterPlayer(int actorNumber, const MessageInfo& info)
{
    const Room* room = Net().CurrentRoom();
    if (info.number != actorNumber && room && room->Find(actorNumber)) return; // only those who left are anybody's
    if (const Ref<TARV_Player> car = GetPlayerByActorNumber(actorNumber)) {
        UnregisterPlayer(car, actorNumber);
        gameplayLog.Tell(Format("Unregistered player {0} via RPC", actorNumber));
    }
    playerSpawnPositions.erase(actorNumber);
}

// Every machine hears that a player left, and clears up for itself.
void TARV_GameplayManager::CleanupDisconnectedPlayers()
{
    const auto gone = [](const Ref<TARV_Player>& car) {
        if (!car) return true;
        const Ref<NetView> view = car->node->Get<NetView>();
        return view && view->Id() && !view->Owner();
    };
    std::erase_if(allPlayers, gone);
    std::erase_if(playersByActorNumber, [&](const auto& entry) { return gone(entry.second); });
}

void TARV_GameplayManager::OnNetworkPlayerLeft(std::string_view playerName)
{
    gameplayLog.Tell("Player left - " + std::string(playerName));
    CleanupDisconnectedPlayers();
    const Room* room = Net().CurrentRoom();
    std::erase_if(playerSpawnPositions, [&](const auto& entry) { return !room || !room->Find(entry.first); });
}

// ---- time limit: the master's counts ----

void TARV_GameplayManager::AddTime(int seconds)
{
    const Ref<NetView> view = TARV::IsMultiplayer() ? RealtimeViewComp() : Ref<NetView>();
    if (view && !Net().IsMaster()) return view->Call("RPC_RequestAddTime", Target::Master, int32_t{seconds});
    timeLimit += float(seconds);
    if (view) view->Call("RPC_SyncTimeLimit", Target::Others, timeLimit);
}

void TARV_GameplayManager::RPC_RequestAddTime(int secondsToAdd)
{
    if (!Net().IsMaster()) return;
    timeLimit += float(secondsToAdd);
    if (const Ref<NetView> view = RealtimeViewComp()) view->Call("RPC_SyncTimeLimit", Target::All, timeLimit);
}

void TARV_GameplayManager::RPC_SyncTimeLimit(float syncedTimeLimit, const MessageInfo& info)
{
    if (Net().FromMaster(info)) timeLimit = syncedTimeLimit;
}
