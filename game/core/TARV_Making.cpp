// The front door's part for cars, and for content that is made while the game runs.
#include "engine/core/NumberText.h"
#include "game/core/TARV.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/core/TARV_Settings.h"
#include "game/missions/TARV_MissionObjectiveManager.h"
#include "game/missions/TARV_MissionObjectivePositionsManager.h"
#include "game/missions/TARV_MissionObjective_Checkpoint_MP.h"
#include "game/missions/TARV_MissionObjective_Pursuit_MP.h"
#include "game/missions/TARV_MissionObjective_Race_MP.h"
#include "game/missions/TARV_MissionObjective_Trailblazer_MP.h"
#include "game/multiplayer/TARV_UI_ChatPanel.h"
#include "traffic_ai/TARV_CopsManager.h"
#include "traffic_ai/VOKA_AI.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_OtherAddons.h"
#include "vehicle/damage/VOKA_Damage.h"

void TARV::RepairVehicle(Ref<TARV_Player> player)
{
    if (!player) return DebugLogError("TARV.RepairVehicle: Player is null");
    const Ref<VOKA_CarController> car = player->CarController();
    const Ref<VOKA_Damage> damage = car ? car->Damage() : Ref<VOKA_Damage>();
    if (!damage) return DebugLogError("TARV.RepairVehicle: Player vehicle does not have a Damage component");
    damage->repaired = false;
    damage->repairNow = true;
    player->health = 100;
    DebugLog("Vehicle repaired - Health restored to 100%");
}

bool TARV::IsLocalPlayerVehicle(Ref<ATARV_Vehicle> vehicle)
{
    if (!vehicle) return false;
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    if (gameplay && gameplay->player) return vehicle == Ref<ATARV_Vehicle>(gameplay->player);
    const Ref<TARV_Player> player = vehicle.As<TARV_Player>();
    return player && player->isLocalPlayer;
}
bool TARV::IsLocalPlayerVehicle(Ref<Node> object)
{
    return object && IsLocalPlayerVehicle(object->Get<ATARV_Vehicle>());
}

bool TARV::IsCopCar(Ref<VOKA_CarController> vehicle) { return vehicle && vehicle->node->Get<TARV_AI_Cop>(); }
bool TARV::IsClientCar(Ref<VOKA_CarController> vehicle)
{
    const Ref<TARV_Player> player = vehicle ? vehicle->node->Get<TARV_Player>() : Ref<TARV_Player>();
    return player && !player->isLocalPlayer;
}
bool TARV::IsAICar(Ref<VOKA_CarController> vehicle)
{
    if (!vehicle || IsCopCar(vehicle) || vehicle->node->Get<TARV_Player>()) return false;
    const Ref<VOKA_OtherAddons> addons = vehicle->OtherAddonsManager();
    const Ref<VOKA_AI> driver = addons ? addons->AI() : Ref<VOKA_AI>();
    return driver && driver->node->OwnActive();
}

static Ref<VOKA_CarController> CarOn(Ref<Node> object)
{
    return object ? object->Get<VOKA_CarController>() : Ref<VOKA_CarController>();
}
bool TARV::IsCopCar(Ref<Node> object) { return IsCopCar(CarOn(object)); }
bool TARV::IsClientCar(Ref<Node> object) { return IsClientCar(CarOn(object)); }
bool TARV::IsAICar(Ref<Node> object) { return IsAICar(CarOn(object)); }

// ---- made while the game runs ----

static Ref<ATARV_Mission> AddObjective(Node& object, TARV::MissionType type)
{
    switch (type) {
    case TARV::MissionType::Checkpoint: return object.Add<TARV_MissionObjective_Checkpoint_MP>();
    case TARV::MissionType::Pursuit: return object.Add<TARV_MissionObjective_Pursuit_MP>();
    case TARV::MissionType::Race: return object.Add<TARV_MissionObjective_Race_MP>();
    case TARV::MissionType::Trailblazer: return object.Add<TARV_MissionObjective_Trailblazer_MP>();
    }
    return {};
}

Ref<Node> TARV::CreateMission(const std::string& missionName, MissionType missionType)
{
    const Ref<TARV_MissionObjectiveManager> missions = TARV_MissionObjectiveManager::Instance();
    if (!missions) {
        DebugLogError("CreateMission: TARV_MissionObjectiveManager not found in scene!");
        return {};
    }
    const Ref<Node> object = NewNode(missionName.empty() ? "New_Mission" : missionName, missions->node);
    const Ref<ATARV_Mission> mission = AddObjective(*object, missionType);
    if (!mission) {
        DebugLogError(Format("CreateMission: Unknown mission type {0}", int(missionType)));
        Destroy(object);
        return {};
    }
    missions->AddNewMission(mission);
    DebugLog(Format("Created new {0} mission: {1}", Text(missionType), object->name));
    return object;
}

Ref<Node> TARV::CreateCop(Ref<Node> copPrefab, Vec3 position, Quat rotation)
{
    const Ref<TARV_CopsManager> cops = TARV_CopsManager::Instance();
    if (!copPrefab) DebugLogError("CreateCop: Cop prefab is null!");
    else if (!copPrefab->Get<TARV_AI_Cop>()) DebugLogError("CreateCop: Prefab does not have TARV_AI_Cop component!");
    else if (!cops) DebugLogError("CreateCop: TARV_CopsManager not found in scene!");
    else {
        const Ref<Node> cop = Instantiate(copPrefab, position, rotation, cops->node);
        cops->AddNewCop(cop->Get<TARV_AI_Cop>());
        DebugLog("Created new cop: " + cop->name);
        return cop;
    }
    return {};
}
Ref<Node> TARV::CreateCop(Vec3 position)
{
    const Ref<TARV_Settings> settings = TARV_Settings::Instance();
    if (settings && settings->copVehicle) return CreateCop(settings->copVehicle->node, position, Quat());
    DebugLogError("CreateCop: No cop vehicle found in TARV_Settings!");
    return {};
}

Ref<TARV_MissionObjectivePosition> TARV::CreateMissionPosition(const std::string& positionName)
{
    const Ref<TARV_MissionObjectivePositionsManager> positions = TARV_MissionObjectivePositionsManager::Instance();
    if (!positions) {
        DebugLogError("CreateMissionPosition: TARV_MissionObjectivePositionsManager not found in scene!");
        return {};
    }
    const Ref<TARV_MissionObjectivePosition> position = positions->CreateNewPosition();
    if (!positionName.empty()) position->node->name = positionName;
    DebugLog("Created new mission position: " + position->node->name);
    return position;
}
Ref<TARV_MissionObjectivePosition> TARV::CreateMissionPosition(Vec3 position, Quat rotation,
                                                               const std::string& positionName)
{
    const Ref<TARV_MissionObjectivePosition> made = CreateMissionPosition(positionName);
    if (made) made->node->SetPose(position, rotation);
    return made;
}

// ---- chat ----

Ref<TARV_UI_ChatPanel> TARV::GetChatPanel() { return Any<TARV_UI_ChatPanel>(); }

static Ref<TARV_UI_ChatPanel> ChatFor(const char* caller)
{
    const Ref<TARV_UI_ChatPanel> chat = TARV::GetChatPanel();
    if (!chat) TARV::DebugLogWarning(std::string(caller) + ": Chat panel not found in scene!");
    return chat;
}
void TARV::SetChatVisibilityMode(ChatVisibilityMode mode)
{
    const Ref<TARV_UI_ChatPanel> chat = ChatFor("SetChatVisibilityMode");
    if (!chat) return;
    chat->SetVisibilityMode(mode);
    DebugLog("Chat visibility mode set to: " + Text(mode));
}
void TARV::ShowChat()
{
    const Ref<TARV_UI_ChatPanel> chat = ChatFor("ShowChat");
    if (!chat) return;
    chat->ShowChat();
    DebugLog("Chat panel shown");
}
void TARV::HideChat()
{
    const Ref<TARV_UI_ChatPanel> chat = ChatFor("HideChat");
    if (!chat) return;
    chat->HideChat();
    DebugLog("Chat panel hidden");
}
void TARV::ToggleChatVisibility()
{
    const Ref<TARV_UI_ChatPanel> chat = ChatFor("ToggleChatVisibility");
    if (!chat) return;
    chat->ToggleChatVisibility();
    DebugLog("Chat panel visibility toggled");
}
