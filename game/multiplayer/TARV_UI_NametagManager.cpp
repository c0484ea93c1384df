#include "game/multiplayer/TARV_UI_NametagManager.h"
#include "engine/core/Clock.h"
#include "engine/math/Numbers.h"
#include "engine/net/NetView.h"
#include "engine/render/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Controls.h"
#include "engine/ui/ScreenPart.h"
#include "engine/ui/TextGraphic.h"
#include "engine/ui/UiGroup.h"
#include "game/core/TARV.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/core/TARV_Settings.h"
#include "game/multiplayer/TARV_NetworkAvailability.h"
#include "game/ui/TARV_UI_Manager.h"

static std::string NameOf(const TARV_Player& player)
{
    if (!player.playerName.empty()) return player.playerName;
    const Ref<NetView> view = player.node->Get<NetView>();
    const Player* owner = view ? view->Owner() : nullptr;
    return owner ? owner->nickname : "Player";
}

void TARV_UI_NametagManager::Created()
{
    if (!nametagPrefab)
        if (const Ref<TARV_Settings> settings = TARV_Settings::Instance()) nametagPrefab = settings->nametagPrefab;
    if (!nametagCanvas) {
        TARV::DebugLog("TARV_UI_NametagManager: Nametag Canvas is not assigned. Attempting to create automatically...");
        AutoSetupNametagCanvas();
    }
    if (!nametagCanvas) {
        TARV::DebugLogError("TARV_UI_NametagManager: Failed to auto-setup Nametag Canvas! Please ensure "
                            "TARV_UI_Manager exists in the scene.");
        return SetEnabled(false);
    }
    if (!nametagContainer) {
        TARV::DebugLogWarning("TARV_UI_NametagManager: Nametag Container is not assigned. Using canvas as container.");
        nametagContainer = UiRect::Of(*nametagCanvas->node);
    }
    if (nametagPrefab) return;
    TARV::DebugLogError("TARV_UI_NametagManager: Nametag Prefab is not assigned!");
    SetEnabled(false);
}

void TARV_UI_NametagManager::AutoSetupNametagCanvas()
{
    const Ref<TARV_UI_Manager> hud = Any<TARV_UI_Manager>();
    if (!hud)
        return TARV::DebugLogError("TARV_UI_NametagManager: Cannot auto-setup nametag canvas. TARV_UI_Manager not "
                                   "found in scene.");
    const Ref<Canvas> canvas = hud->node->Get<Canvas>();
    if (!canvas)
        return TARV::DebugLogError("TARV_UI_NametagManager: TARV_UI_Manager does not have a Canvas component.");
    const Ref<Node> layer = NewNode("TARV_NametagCanvas", canvas->node);
    layer->SetSiblingIndex(0); // below everything that is pressed or read
    nametagContainer = layer->Add<UiRect>();
    nametagContainer->Fill();
    AddScreenPart(layer, ScreenRole::Hud);
    nametagCanvas = canvas;
    TARV::DebugLog("TARV_UI_NametagManager: Successfully created nametag canvas panel.");
}

void TARV_UI_NametagManager::Frame()
{
    if (!TARV_NetworkAvailability::IsInRoom()) return ClearAllNametags();
    playerSearchTimer += Clock::deltaTime;
    if (playerSearchTimer < playerSearchInterval) return;
    playerSearchTimer = 0;
    SearchForPlayers();
}

void TARV_UI_NametagManager::AfterFrame()
{
    if (!nametags.empty() && TARV_NetworkAvailability::IsInRoom()) UpdateNametags();
}

// ---- which cars ----

void TARV_UI_NametagManager::SearchForPlayers()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    if (!TARV_NetworkAvailability::IsInRoom() || !gameplay || gameplay->allPlayers.empty()) return;
    for (const Ref<TARV_Player>& player : gameplay->allPlayers) {
        const bool known = std::any_of(nametags.begin(), nametags.end(),
                                       [&](const NametagData& tag) { return tag.player == player; });
        if (player && !player->isLocalPlayer && !known) CreateNametag(player);
    }
    std::erase_if(nametags, [](const NametagData& tag) {
        if (tag.player && tag.player->node->ActiveInTree()) return false;
        Destroy(tag.nametagObject);
        return true;
    });
}

void TARV_UI_NametagManager::CreateNametag(Ref<TARV_Player> player)
{
    if (!nametagPrefab || !nametagContainer) return;
    NametagData tag;
    tag.player = player;
    tag.nametagObject = Instantiate(nametagPrefab, nametagContainer->node);
    tag.nametagObject->name = "Nametag_" + NameOf(*player);
    tag.rectTransform = UiRect::Of(*tag.nametagObject);
    tag.rectTransform->SetAnchors({0, 0}, {0, 0});
    tag.canvasGroup = tag.nametagObject->GetOrAdd<UiGroup>();
    tag.canvasGroup->SetAlpha(0);
    tag.nameText = tag.nametagObject->InTree<TextGraphic>(Which::All);
    if (tag.nameText) tag.originalTextColor = tag.nameText->GetColour();
    if (const Ref<Node> mark = tag.nametagObject->ChildNamed("MissionIndicator")) {
        tag.missionIndicator = mark->Get<Image>();
        mark->SetActive(false);
    }
    nametags.push_back(tag);
}

void TARV_UI_NametagManager::ClearAllNametags()
{
    for (const NametagData& tag : nametags)
        if (tag.nametagObject) Destroy(tag.nametagObject);
    nametags.clear();
}

// ---- where and how ----

float TARV_UI_NametagManager::OpacityAt(float distance) const
{
    if (distance < fadeStartDistance || distance >= fadeOutCompleteDistance) return 0;
    if (distance < fadeFullVisibleDistance) return InverseLerp(fadeStartDistance, fadeFullVisibleDistance, distance);
    return 1 - InverseLerp(fadeOutStartDistance, fadeOutCompleteDistance, distance);
}

void TARV_UI_NametagManager::UpdateNametags()
{
    const Ref<Camera> camera = Camera::Main();
    if (!camera) return;
    for (const NametagData& tag : nametags)
        if (tag.player && tag.rectTransform && tag.canvasGroup) Update(tag, *camera);
}

void TARV_UI_NametagManager::Update(const NametagData& tag, const Camera& camera)
{
    const Vec3 car = tag.player->node->Position();
    const Vec3 screen = camera.WorldToScreen(car + Vec3::Up() * verticalOffset);
    if (screen.z < 0 && hideWhenBehindCamera) return tag.canvasGroup->SetAlpha(0);
    tag.canvasGroup->SetAlpha(OpacityAt(Distance(camera.node->Position(), car)));
    if (tag.canvasGroup->Alpha() <= 0) return;
    tag.rectTransform->SetAnchoredPosition((Vec2{screen.x, screen.y} + screenOffset) / nametagCanvas->Scale());
    if (tag.nameText)
        tag.nameText->SetText(Literal(NameOf(*tag.player)) + " - HP: " +
                              std::to_string(RoundToInt(tag.player->health)));
    UpdateMissionIndicator(tag);
}

void TARV_UI_NametagManager::UpdateMissionIndicator(const NametagData& tag)
{
    const bool onMission = tag.player->OnMission();
    if (tag.missionIndicator) {
        tag.missionIndicator->node->SetActive(onMission);
        if (onMission) tag.missionIndicator->SetColour(missionIndicatorColor);
    }
    if (tag.nameText && changeMissionTextColor)
        tag.nameText->SetColour(onMission ? missionTextColor : tag.originalTextColor);
}
