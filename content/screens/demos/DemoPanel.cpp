#include "content/screens/demos/DemoPanel.h"
#include "content/screens/Pieces.h"
#include "content/screens/demos/WayToDemos.h"
#include "engine/core/Application.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ScreenPart.h"
#include "engine/ui/UiGroup.h"
#include "vehicle/input_camera_hud/hud/VOKA_SportyDamageUI.h"

DemoPanel::DemoPanel(std::string_view title, std::string_view about)
{
    const Ref<Canvas> canvas = NewCanvas("Demo");
    FitToScreens(*canvas);
    canvas->order = -10; // the HUD's pages open over it
    AddScreenPart(canvas->node, ScreenRole::Hud);
    const Ref<Image> panel = NewPanel("Demo panel", canvas->node);
    constexpr float width = 400;
    const float left = Application::phone ? 4 * hudMargin : hudMargin;
    Place(panel->Rect(), {0, 1}, {left, Application::phone ? -104.f : -94.f}, {width, 0});
    // On a phone the picture of the damage has this place.
    if (const Ref<VOKA_SportyDamageUI> damage = Any<VOKA_SportyDamageUI>(Which::All); damage && Application::phone) {
        UiRect& picture = *UiRect::Of(*damage->canvasGroup->node);
        picture.SetAnchoredPosition({left + width + looks::gap, picture.AnchoredPosition().y});
    }
    rows = panel->node;
    AddStack(rows, Axis::Vertical, looks::gap, 22);
    rows->Add<FitHeight>();
    AddText(title, looks::heading)->SetBold(true);
    AddText(about, looks::body, looks::dimText);
}

Ref<PlainText> DemoPanel::AddText(std::string_view text, float size, Colour colour)
{
    return NewText("Text", rows, text, size, colour);
}

Ref<Button> DemoPanel::AddButton(const std::string& label, ButtonLook look)
{
    const Ref<Button> button = NewButton(label, rows, label, look);
    SetWidth(button->node, 100); // those of a row share it equally
    return button;
}

Ref<Toggle> DemoPanel::AddToggle(const std::string& label, bool on)
{
    const Ref<Toggle> toggle = NewToggle(label, rows, label);
    toggle->SetSilently(on);
    return toggle;
}

Ref<Node> DemoPanel::AddLabelled(const std::string& label)
{
    DemoPanel row = AddRow();
    SetWidth(row.AddText(label)->node, 120);
    return row.rows;
}

Ref<Slider> DemoPanel::AddSlider(const std::string& label, float min, float max, float value)
{
    const Ref<Slider> slider = NewSlider(label, AddLabelled(label), min, max, value);
    SetWidth(slider->node, 220);
    return slider;
}

Ref<Dropdown> DemoPanel::AddDropdown(const std::string& label, std::vector<std::string> options, int chosen)
{
    const Ref<Dropdown> dropdown = NewDropdown(label, AddLabelled(label), std::move(options));
    dropdown->SetSilently(chosen);
    SetWidth(dropdown->node, 220);
    return dropdown;
}

DemoPanel DemoPanel::AddRow()
{
    const Ref<Node> row = NewRect("Row", rows)->node;
    AddStack(row, Axis::Horizontal)->expandWidth = true;
    SetHeight(row, looks::rowHeight);
    return DemoPanel(row);
}

Ref<Button> AddBackButton(Ref<Node> canvas)
{
    const Ref<Button> back = NewButton("Back to the demos", canvas, "Demos");
    const float height = Application::phone ? 92 : 54;
    Place(*UiRect::Of(*back->node), {0.5f, 1}, {-160, -26}, {150, height});
    back->node->Get<Image>()->SetColour(screenShade);
    back->node->Get<Image>()->SetRadius(height / 2);
    back->colours.highlighted = {3, 3, 3, 1};
    NewIcon("Icon", back->node, Icon::ArrowLeft, {-48, 0}, 20);
    back->ink->Rect().SetOffsetMin({44, 0});
    AddScreenPart(back->node, ScreenRole::Hud)->menuKey.Add<&WayToDemos::Leave>(back->node->Add<WayToDemos>());
    return back;
}
