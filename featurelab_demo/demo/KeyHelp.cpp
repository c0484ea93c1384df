#include "featurelab_demo/demo/KeyHelp.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/input/Rebind.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Build.h"
#include "engine/ui/ScreenPart.h"
#include "engine/ui/UiGroup.h"
#include "featurelab_demo/lab/VOKA_FeatureLabUI.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/input_camera_hud/input/VOKA_InputActions.h"

namespace {
struct Row {
    const char *map, *action, *meaning;
};
constexpr Row rows[] = {{"Vehicle", "Throttle", "Drive"},           {"Vehicle", "Brake", "Brake, then reverse"},
                        {"Vehicle", "Steering", "Steer"},           {"Vehicle", "Handbrake", "Handbrake"},
                        {"Camera", "Change Camera", "Next camera"}, {"Camera", "Look Back", "Look back"},
                        {"Vehicle", "Low Beam Lights", "Lights"},   {"Optional", "Replay", "Replay"}};
constexpr float stays = 1.6f, fades = 0.9f; // s

std::string KeysOf(const InputAction& action) // of the first binding that is no part of another one
{
    for (int i = 0; i < int(action.bindings.size()); ++i)
        if (!action.bindings[i].isPart) return DisplayText(action, i);
    return {};
}
} // namespace

void KeyHelp::Created()
{
    const Ref<VOKA_InputActions> player = VOKA_InputActions::Instance();
    if (!player || !player->inputActions) return;
    AddScreenPart(node, ScreenRole::Hint);
    const Ref<Image> back = NewPanel("Keys", node);
    back->SetColour({0.03f, 0.035f, 0.05f, 0.72f});
    back->catchesPointer = false;
    panel = back->node->Add<UiGroup>();
    UiRect& place = back->Rect();
    place.SetAnchors({0, 0}, {0, 0});
    place.SetPivot({0, 0});
    place.SetAnchoredPosition({44, 40});
    place.SetSizeDelta({400, 0});
    AddStack(back->node, Axis::Vertical, 10, 26);
    back->node->Add<FitHeight>();
    NewText("Title", back->node, "Take it for a drive", looks::heading)->SetBold(true);
    for (const Row& row : rows)
        if (const Ref<InputAction> action = player->inputActions->FindAction(row.map, row.action))
            AddRow(back->node, KeysOf(*action), row.meaning);
    AddRow(back->node, "R", "Back on its wheels"); // the game's own key
}

void KeyHelp::AddRow(Ref<Node> parent, std::string_view keys, std::string_view meaning)
{
    constexpr float height = 40, keysEnd = 128;
    const Ref<UiRect> row = NewRect("Row", parent);
    SetHeight(row->node, height);
    float right = keysEnd; // keys stand side by side and end at one line
    while (!keys.empty()) {
        const size_t cut = keys.size() > 1 ? keys.rfind('/') : std::string_view::npos;
        const std::string_view key = cut == std::string_view::npos ? keys : keys.substr(cut + 1);
        keys = cut == std::string_view::npos ? std::string_view() : keys.substr(0, cut);

        const Ref<Image> cap = NewImage("Key", row->node, {0.93f, 0.94f, 0.96f, 1});
        cap->catchesPointer = false;
        cap->SetRadius(looks::radius);
        const Ref<PlainText> letter = NewText("Letter", cap->node, key, looks::body, looks::onAccent, Align::Middle);
        letter->SetBold(true);
        letter->SetWraps(false);
        letter->Rect().Fill();
        const float width = std::max(height, letter->PreferredWidth() + 24);
        cap->Rect().SetAnchors({0, 0.5f}, {0, 0.5f});
        cap->Rect().SetPivot({1, 0.5f});
        cap->Rect().SetSizeDelta({width, height - 4});
        cap->Rect().SetAnchoredPosition({right, 0});
        right -= width + 6;
    }
    const Ref<PlainText> text = NewText("Meaning", row->node, meaning, looks::body, looks::text, Align::Left);
    text->SetWraps(false);
    text->Rect().Fill();
    text->Rect().SetOffsetMin({keysEnd + 20, 0});
}

void KeyHelp::Frame()
{
    const Ref<VOKA_CarController> car = VOKA_SceneManager::Instance()->activePlayerVehicle;
    if (!panel || !car) return;
    if (driven > 0 || car->absoluteSpeed() > 10) driven += Clock::unscaledDelta;
    const Ref<VOKA_FeatureLabUI> lab = Any<VOKA_FeatureLabUI>();
    const bool covered = lab && lab->PanelVisible();
    panel->SetAlpha(covered ? 0 : Clamp01((stays + fades - driven) / fades));
    if (driven > stays + fades) Destroy(node);
}
