#include "content/screens/MenuSheet.h"
#include "engine/ui/TabBar.h"
#include "engine/ui/UiGroup.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_ButtonTextHighlighter.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_PageFader.h"

namespace {
constexpr float margin = 26, actionsWidth = 260, rowGap = 6, tabHeight = 52;
constexpr float settingsLeft = 2 * margin + actionsWidth + 34;
constexpr float nameEnds = 0.42f; // of a row's width

void Span(UiRect& rect, Vec2 anchorMin, Vec2 anchorMax, Vec2 offsetMin = {}, Vec2 offsetMax = {})
{
    rect.SetAnchors(anchorMin, anchorMax);
    rect.SetOffsetMin(offsetMin);
    rect.SetOffsetMax(offsetMax);
}

Ref<Node> AddRow(Ref<Node> tab, const char* name)
{
    const Ref<Node> row = NewRect(name, tab)->node;
    SetHeight(row, MenuRow());
    NewText("Label", row, name, looks::body + 1)->Rect().Fill();
    return row;
}

void PlaceBesideName(Node& control, float rightGap = 0)
{
    Span(*UiRect::Of(control), {nameEnds, 0}, {1, 1}, {}, {-rightGap, 0});
}
} // namespace

MenuSheet::MenuSheet(Ref<Node> screen, std::string_view title)
{
    const Ref<Image> shade = NewImage("Options", screen, {0.01f, 0.012f, 0.02f, 0.55f});
    shade->Rect().Fill(-200); // out to the edges of a screen with a notch
    root = shade->node;
    root->SetActive(false);
    root->Add<UiGroup>();
    root->Add<VOKA_UI_PageFader>();
    AddScreenPart(root, ScreenRole::Menu);

    const Ref<Image> surface = NewPanel("Settings", root);
    surface->SetColour(sheetColour);
    surface->Rect().SetSizeDelta(size);
    sheet = surface->node;

    const Ref<Image> side = NewPanel("Actions", sheet);
    side->SetColour({1, 1, 1, 0.035f});
    Span(side->Rect(), {0, 0}, {0, 1}, {}, {actionsWidth + 2 * margin, 0});
    actions = side->node;
    AddStack(actions, Axis::Vertical, rowGap, margin);
    const Ref<PlainText> heading = NewText("Title", actions, title, looks::title);
    heading->SetBold(true);
    SetHeight(heading->node, tabHeight);

    const Ref<UiRect> right = NewRect("Tabs and pages", sheet);
    Span(*right, {0, 0}, {1, 1}, {settingsLeft, margin}, {-34, -margin});
    const Ref<Image> line = NewImage("Line", right->node, looks::track);
    Span(line->Rect(), {0, 1}, {1, 1}, {0, -tabHeight}, {0, -tabHeight + 2});
    tabs = NewRect("Tabs", right->node)->node;
    Span(*UiRect::Of(*tabs), {0, 1}, {1, 1}, {0, -tabHeight});
    AddStack(tabs, Axis::Horizontal, 4)->expandWidth = false;
    tabs->Add<TabBar>();
    pages = NewRect("Pages", right->node)->node;
    Span(*UiRect::Of(*pages), {0, 0}, {1, 1}, {}, {0, -tabHeight - 20});
}

Ref<Button> MenuSheet::AddAction(std::string name, std::string_view label, ButtonLook look)
{
    const Ref<Button> button = WithClick(NewButton(std::move(name), actions, label, look));
    SetHeight(button->node, MenuRow());
    return button;
}

void MenuSheet::PushActionsDown() { NewRect("Gap", actions)->node->Add<LayoutHint>()->SetPreferred(0, size.y); }

Ref<Node> MenuSheet::Tab(const char* name)
{
    const std::string pageName = std::string(name) + " page";
    if (const Ref<Node> known = pages->ChildNamed(pageName)) return known;
    const Ref<Button> button = WithClick(NewButton(name, tabs, name, ButtonLook::Quiet));
    SetWidth(button->node, 160);
    button->node->InTree<TextGraphic>(Which::All)->SetBold(true);
    button->node->Add<VOKA_UI_ButtonTextHighlighter>()->targetTextColor = looks::accent;
    const Ref<Image> mark = NewImage("Mark", button->node, looks::accent);
    Span(mark->Rect(), {0, 0}, {1, 0}, {}, {0, 4});

    const Ref<Node> page = NewGroup(pageName, pages);
    AddStack(page, Axis::Vertical, 12);
    tabs->Get<TabBar>()->Add(*button, page, mark->node);
    return page;
}

Ref<Dropdown> AddChoiceRow(Ref<Node> tab, const char* name, std::vector<std::string> options)
{
    const Ref<Dropdown> choice = NewDropdown("Choice", AddRow(tab, name), std::move(options));
    PlaceBesideName(*choice->node);
    return choice;
}

Ref<Toggle> AddSwitchRow(Ref<Node> tab, const char* name)
{
    const Ref<Toggle> toggle = NewToggle("Switch", AddRow(tab, name));
    PlaceBesideName(*toggle->node);
    return toggle;
}

SliderRow AddSliderRow(Ref<Node> tab, const char* name)
{
    constexpr float valueWidth = 84;
    const Ref<Node> row = AddRow(tab, name);
    const Ref<Slider> slider = NewSlider("Slider", row);
    PlaceBesideName(*slider->node, valueWidth);
    const Ref<PlainText> value = NewText("Value", row, "", looks::body, looks::text, Align::Right);
    Span(value->Rect(), {1, 0}, {1, 1}, {-valueWidth, 0});
    return {slider, value};
}

Ref<Node> AddButtonsRow(Ref<Node> tab, const char* name)
{
    const Ref<Node> buttons = NewRect("Buttons", AddRow(tab, name))->node;
    PlaceBesideName(*buttons);
    AddStack(buttons, Axis::Horizontal, rowGap);
    return buttons;
}
