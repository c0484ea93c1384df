#include "content/screens/ControlsPage.h"
#include "content/screens/PadPictures.h"
#include "content/screens/Pieces.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_ModernDashboard.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_PageFader.h"
#include "vehicle/input_camera_hud/input/VOKA_InputActions.h"
#include "vehicle/input_camera_hud/input/VOKA_UI_RebindInput.h"
#include "vehicle/input_camera_hud/input/VOKA_UI_RebindInputReset.h"

namespace {
constexpr float nameEnds = 0.4f, keyEnds = 0.72f; // of a row's width

struct Prompt {
    Ref<Node> overlay;
    Ref<TextGraphic> text;
};

Prompt AddPrompt(Ref<Node> page)
{
    const Ref<Image> shade = NewImage("Waiting", page, {0, 0, 0, 0.8f}); // lies over the screen and takes its clicks
    shade->Rect().Fill();
    const Ref<PlainText> text = NewLabel("Prompt", shade->node, "", {0, 16}, looks::heading, looks::text, true);
    text->Rect().SetSizeDelta({600, 40});
    NewLabel("Hint", shade->node, "Escape keeps what is bound now", {0, -26}, looks::body, looks::dimText)
        ->Rect().SetSizeDelta({600, 30});
    shade->node->SetActive(false);
    return {shade->node, text};
}

bool IsPad(const Binding& binding) { return binding.path.starts_with("Gamepad"); }

int FirstBinding(const InputAction& action, bool pad) // -1: none
{
    for (int i = 0; i < int(action.bindings.size()); i++)
        if (!action.bindings[size_t(i)].isPart && IsPad(action.bindings[size_t(i)]) == pad) return i;
    return -1;
}

Ref<VOKA_UI_RebindInput> AddCell(Ref<Node> row, Ref<InputAction> action, bool pad, const Prompt& prompt)
{
    const int binding = FirstBinding(*action, pad);
    if (binding < 0) return {};
    const Ref<Button> button = NewButton(pad ? "Pad" : "Key", row, "");
    UiRect& rect = *UiRect::Of(*button->node);
    rect.SetAnchors({pad ? keyEnds : nameEnds, 0}, {pad ? 1 : keyEnds, 1});
    rect.SetOffsetMin({4, 0});
    rect.SetOffsetMax({-4, 0});
    const Ref<Image> icon = NewImage("ActionBindingIcon", button->node);
    icon->catchesPointer = false;
    Place(icon->Rect(), {0.5f, 0.5f}, {}, {34, 34});
    icon->node->SetActive(false);

    const Ref<VOKA_UI_RebindInput> cell = button->node->Add<VOKA_UI_RebindInput>();
    cell->m_Action = action;
    cell->m_BindingId = action->bindings[size_t(binding)].id;
    cell->m_BindingText = button->node->InTree<TextGraphic>(Which::All);
    cell->m_RebindOverlay = prompt.overlay;
    cell->m_RebindText = prompt.text;
    button->click.Add<&VOKA_UI_RebindInput::StartInteractiveRebind>(cell);
    return cell;
}

void AddRows(Ref<Node> list, const Prompt& prompt, VOKA_UI_RebindInputReset& reset)
{
    const Ref<VOKA_InputActions> player = VOKA_InputActions::Instance();
    if (!player || !player->inputActions) return;
    for (const auto& map : player->inputActions->Maps())
        for (const auto& action : map->Actions()) {
            if (action->kind == ActionKind::Vector) continue; // looking around stays with mouse and stick
            const Ref<UiRect> row = NewRect(action->name, list);
            SetHeight(row->node, looks::rowHeight);
            const Ref<PlainText> name = NewText("Action", row->node, action->name);
            name->Rect().Fill();
            for (const bool pad : {false, true})
                if (const Ref<VOKA_UI_RebindInput> cell = AddCell(row->node, action.get(), pad, prompt)) {
                    cell->m_ActionLabel = name;
                    reset.rebindInputs.push_back(cell);
                }
        }
}
} // namespace

void AddControlsPage(VOKA_UI_ModernDashboard& dashboard, Button& opens)
{
    const Ref<Node> page = NewPage("Controls", dashboard.settings->Parent(), "Controls", 760);
    const Ref<VOKA_GamepadIcons> icons = page->Add<VOKA_GamepadIcons>();
    icons->xbox = XboxPictures();
    icons->ps4 = PlayStationPictures();
    const Ref<ScrollView> list = NewScrollView("List", page);
    SetHeight(list->node, 620);
    const Ref<Node> buttons = NewRect("Buttons", page)->node;
    AddStack(buttons, Axis::Horizontal, looks::gap);
    SetHeight(buttons, looks::rowHeight);
    const Ref<VOKA_UI_RebindInputReset> reset = page->Add<VOKA_UI_RebindInputReset>();
    NewButton("Reset", buttons, "All as it was")->click.Add<&VOKA_UI_RebindInputReset::OnClick>(reset);
    const Ref<Button> back = NewButton("Back", buttons, "Back", ButtonLook::Accent);
    AddRows(list->content->node, AddPrompt(page->Parent()), *reset);

    opens.click.Add<&VOKA_UI_ModernDashboard::CloseSettings>(&dashboard);
    opens.click.Add<&Node::SetActive>(page, true);
    back->click.Add<&VOKA_UI_PageFader::FadeOutAndDisable>(page->Get<VOKA_UI_PageFader>());
    back->click.Add<&VOKA_UI_ModernDashboard::ToggleSettings>(&dashboard);
    LeadsBack(back);
}
