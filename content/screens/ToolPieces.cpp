#include "content/screens/ToolPieces.h"
#include "engine/ui/UiGroup.h"

namespace {
constexpr float windowMargin = 14, cardMargin = 10, cardType = 15;

template<class T> Ref<T> Smaller(Ref<T> control, float width = 0)
{
    SetHeight(control->node, tool::rowHeight);
    SetWidth(control->node, width);
    control->node->template EachInTree<TextGraphic>(Which::All, [](TextGraphic& text) { text.SetSize(tool::type); });
    return control;
}
} // namespace

Ref<Node> tool::NewWindow(std::string name, Ref<Node> parent, Vec2 anchor, Vec2 at, Vec2 size)
{
    const Ref<Image> window = NewPanel(std::move(name), parent);
    window->SetAlpha(0.97f); // it lies over the HUD, whose words would show through
    Place(window->Rect(), anchor, at, size);
    AddStack(window->node, Axis::Vertical, gap + 2, windowMargin);
    if (size.y == 0) window->node->Add<FitHeight>();
    window->node->Add<UiGroup>();
    AddScreenPart(window->node, ScreenRole::Window);
    return window->node;
}

tool::TitleRow tool::AddTitle(Ref<Node> window, std::string_view text)
{
    const Ref<Node> row = AddRow(window);
    row->Get<Stack>()->expandWidth = false;
    const Ref<UiRect> words = NewRect("Words", row);
    words->node->Add<LayoutHint>()->SetPreferred(10000, -1); // all that the buttons leave
    const Ref<PlainText> title = NewText("Title", words->node, text, 22, {1, 1, 1, 1});
    const Ref<PlainText> note = NewText("Note", words->node, "", cardType, looks::dimText, Align::Right);
    title->SetBold(true);
    title->Rect().Fill();
    note->Rect().Fill();
    note->Rect().SetOffsetMax({-gap, 0});
    return {row, title, note};
}

Ref<Node> tool::AddRow(Ref<Node> parent, float height)
{
    const Ref<Node> row = NewRect("Row", parent)->node;
    AddStack(row, Axis::Horizontal, gap);
    if (height > 0) SetHeight(row, height);
    return row;
}

Ref<Node> tool::AddColumn(Ref<Node> row, float width)
{
    const Ref<Node> column = NewRect("Column", row)->node;
    AddStack(column, Axis::Vertical, gap);
    SetWidth(column, width);
    return column;
}

void tool::AddHeading(Ref<Node> parent, std::string_view text)
{
    const Ref<PlainText> heading = NewText("Heading", parent, text, 13, looks::dimText, Align::BottomLeft);
    heading->SetBold(true);
    SetHeight(heading->node, 20);
}

Ref<TextGraphic> tool::AddLine(std::string name, Ref<Node> parent, std::string_view text)
{
    const Ref<PlainText> line = NewText(std::move(name), parent, text, type);
    line->SetWraps(false);
    SetWidth(line->node, 0);
    return line;
}

Ref<TextGraphic> tool::AddCard(std::string name, Ref<Node> parent, int lines)
{
    const Ref<Image> card = NewImage(std::move(name), parent, {1, 1, 1, 0.045f});
    card->SetRadius(looks::radius);
    SetHeight(card->node, float(lines) * cardType * 1.2f + 2 * cardMargin);
    SetWidth(card->node, 0);
    const Ref<PlainText> text = NewText("Text", card->node, "", cardType, looks::text, Align::TopLeft);
    text->SetAutoSize(9, cardType); // a full room, a long name
    text->Rect().Fill(cardMargin);
    return text;
}

Ref<Button> tool::AddButton(Ref<Node> parent, const std::string& label, ButtonLook look, float width)
{
    const Ref<Button> button = Smaller(NewButton(label, parent, label, look), width);
    LabelOf(button)->SetAutoSize(10, type);
    LabelOf(button)->Rect().Fill(4);
    return button;
}

Ref<Toggle> tool::AddToggle(Ref<Node> parent, const std::string& label, bool on)
{
    const Ref<Toggle> toggle = Smaller(NewToggle(label, parent, label));
    toggle->targetGraphic->node->SetLocalScale({0.8f, 0.8f, 1});
    toggle->SetSilently(on);
    return toggle;
}

Ref<Dropdown> tool::AddDropdown(std::string name, Ref<Node> parent)
{
    return Smaller(NewDropdown(std::move(name), parent, {}));
}

Ref<TextInput> tool::AddField(const std::string& placeholder, Ref<Node> parent)
{
    return Smaller(NewTextField(placeholder, parent, placeholder));
}

std::pair<Ref<Slider>, Ref<TextGraphic>> tool::AddSlider(std::string name, Ref<Node> parent, std::string_view caption)
{
    const Ref<Node> row = AddRow(parent);
    const Ref<TextGraphic> text = AddLine("Caption", row, caption);
    return {Smaller(NewSlider(std::move(name), row)), text};
}

Ref<TextGraphic> tool::LabelOf(Ref<Control> control) { return control->node->InTree<TextGraphic>(Which::All); }
