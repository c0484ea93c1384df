#include "engine/ui/Build.h"
#include "engine/ui/UiGroup.h"

Ref<Image> NewImage(std::string name, Ref<Node> parent, Colour colour)
{
    const Ref<Image> image = NewRect(std::move(name), parent)->node->Add<Image>();
    image->SetColour(colour);
    return image;
}

Ref<Image> NewDecoration(std::string name, Ref<Node> parent, Colour colour)
{
    const Ref<Image> image = NewImage(std::move(name), parent, colour);
    image->catchesPointer = false;
    return image;
}

Ref<Image> NewPanel(std::string name, Ref<Node> parent)
{
    const Ref<Image> panel = NewImage(std::move(name), parent, looks::panel);
    panel->SetRadius(looks::panelRadius);
    return panel;
}

Ref<PlainText> NewText(std::string name, Ref<Node> parent, std::string_view text, float size, Colour colour,
                       Align align)
{
    const Ref<PlainText> label = NewRect(std::move(name), parent)->node->Add<PlainText>();
    label->catchesPointer = false;
    label->SetText(text);
    label->SetSize(size);
    label->SetColour(colour);
    label->SetAlignment(align);
    return label;
}

Ref<Button> NewButton(std::string name, Ref<Node> parent, std::string_view text, ButtonLook look)
{
    const Ref<Image> back =
        NewImage(std::move(name), parent, look == ButtonLook::Accent ? looks::accent : looks::control);
    back->SetRadius(looks::radius);
    const Ref<Button> button = back->node->Add<Button>();
    if (look == ButtonLook::Quiet) {
        back->SetColour({1, 1, 1, 0.1f});
        button->colours.normal = button->colours.selected = button->colours.disabled = {1, 1, 1, 0};
        button->colours.highlighted = {1, 1, 1, 1};
        button->colours.pressed = {1, 1, 1, 0.6f};
        button->StateChanged();
    } else if (look == ButtonLook::Plain) button->colours.highlighted = {1.5f, 1.5f, 1.5f, 1};
    else button->colours.highlighted = {1, 1.2f, 1.6f, 1};
    const Colour ink = look == ButtonLook::Accent ? looks::onAccent : looks::text;
    const Ref<PlainText> label = NewText("Label", back->node, text, looks::body, ink, Align::Middle);
    label->SetBold(look == ButtonLook::Accent);
    label->SetWraps(false);
    label->SetAutoSize(8, looks::body);
    label->Rect().Fill();
    label->Rect().SetOffsetMin({looks::padding, 0});
    label->Rect().SetOffsetMax({-looks::padding, 0});
    button->ink = label;
    SetHeight(back->node, looks::rowHeight);
    return button;
}

Ref<Toggle> NewToggle(std::string name, Ref<Node> parent, std::string_view text)
{
    constexpr Vec2 size{56, 30};
    const Ref<Image> whole = NewImage(std::move(name), parent, {0, 0, 0, 0}); // the label switches too
    const Ref<Image> track = NewDecoration("Track", whole->node, looks::track);
    const Ref<Image> lit = NewDecoration("Lit", track->node, looks::accent);
    const Ref<Image> knob = NewDecoration("Knob", track->node, looks::text);
    for (const Ref<Image>& image : {track, lit, knob}) image->SetRadius(100);
    track->Rect().SetAnchors({1, 0.5f}, {1, 0.5f});
    track->Rect().SetPivot({1, 0.5f});
    track->Rect().SetAnchoredPosition({});
    track->Rect().SetSizeDelta(size);
    lit->Rect().Fill();
    knob->Rect().SetSizeDelta({size.y - 8, size.y - 8});

    const Ref<Toggle> toggle = whole->node->Add<Toggle>();
    toggle->targetGraphic = track;
    toggle->mark = lit;
    toggle->knob = &knob->Rect();
    toggle->colours.highlighted = {1.4f, 1.4f, 1.4f, 1};
    if (!text.empty()) {
        const Ref<PlainText> label = NewText("Label", whole->node, text);
        label->Rect().Fill();
        label->Rect().SetOffsetMax({-size.x - looks::gap, 0});
        toggle->ink = label;
    }
    SetHeight(whole->node, looks::rowHeight);
    toggle->StateChanged();
    return toggle;
}

Ref<Slider> NewSlider(std::string name, Ref<Node> parent, float min, float max, float value)
{
    const Ref<Image> whole = NewImage(std::move(name), parent, {0, 0, 0, 0});
    const auto track = [&](const char* part, Ref<Node> below, Colour colour) {
        const Ref<Image> image = NewDecoration(part, below, colour);
        image->SetRadius(looks::trackHeight / 2);
        return image;
    };
    const Ref<Image> back = track("Track", whole->node, looks::track);
    back->Rect().SetAnchors({0, 0.5f}, {1, 0.5f});
    back->Rect().SetAnchoredPosition({});
    back->Rect().SetSizeDelta({0, looks::trackHeight});
    // The handle's middle runs from end to end and keeps within the track.
    const Ref<UiRect> way = NewRect("Way", whole->node);
    way->Fill();
    way->SetOffsetMin({looks::handle / 2, 0});
    way->SetOffsetMax({-looks::handle / 2, 0});
    const Ref<Image> fill = track("Fill", way->node, looks::accent);
    fill->Rect().SetAnchors({0, 0.5f}, {0, 0.5f});
    fill->Rect().SetPivot({1, 0.5f});
    fill->Rect().SetAnchoredPosition({});
    fill->Rect().SetSizeDelta({looks::handle / 2, looks::trackHeight});
    const Ref<Image> handle = track("Handle", way->node, looks::text);
    handle->SetRadius(looks::handle / 2);
    handle->Rect().SetAnchors({0, 0.5f}, {0, 0.5f});
    handle->Rect().SetAnchoredPosition({});
    handle->Rect().SetSizeDelta({looks::handle, looks::handle});

    const Ref<Slider> slider = whole->node->Add<Slider>();
    slider->targetGraphic = handle;
    slider->colours.normal = slider->colours.selected = {0.9f, 0.9f, 0.9f, 1};
    slider->colours.highlighted = {1.1f, 1.1f, 1.1f, 1};
    slider->colours.pressed = {1, 0.6f, 0.25f, 1};
    slider->fill = &fill->Rect();
    slider->handle = &handle->Rect();
    slider->SetRange(min, max);
    slider->SetSilently(value);
    slider->StateChanged();
    SetHeight(whole->node, looks::rowHeight);
    return slider;
}

Ref<Dropdown> NewDropdown(std::string name, Ref<Node> parent, std::vector<std::string> options)
{
    const Ref<Image> back = NewImage(std::move(name), parent, looks::control);
    back->SetRadius(looks::radius);
    const Ref<PlainText> caption = NewText("Caption", back->node, {});
    caption->SetWraps(false);
    caption->Rect().Fill();
    caption->Rect().SetOffsetMin({looks::padding, 0});
    caption->Rect().SetOffsetMax({-looks::padding * 2.5f, 0});
    // An arrow that needs no picture: two bars.
    for (const float side : {-1.f, 1.f}) {
        const Ref<Image> bar = NewDecoration("Arrow", back->node, looks::dimText);
        bar->Rect().SetAnchors({1, 0.5f}, {1, 0.5f});
        bar->Rect().SetAnchoredPosition({-looks::padding * 1.5f + side * 3.2f, 0});
        bar->Rect().SetSizeDelta({10, 2.4f});
        bar->node->SetLocalAngles({0, 0, side * 45});
    }
    const Ref<Dropdown> dropdown = back->node->Add<Dropdown>();
    dropdown->colours.highlighted = {1.5f, 1.5f, 1.5f, 1};
    dropdown->caption = caption;
    dropdown->ink = caption;
    dropdown->SetOptions(std::move(options));
    SetHeight(back->node, looks::rowHeight);
    return dropdown;
}

Ref<RichTextField> NewTextField(std::string name, Ref<Node> parent, std::string_view placeholder)
{
    const Ref<Image> back = NewImage(std::move(name), parent, looks::control);
    back->SetRadius(looks::radius);
    const Ref<UiRect> area = NewRect("Text Area", back->node);
    area->Fill();
    area->SetOffsetMin({looks::padding, 4});
    area->SetOffsetMax({-looks::padding, -4});
    area->node->Add<UiMask>();
    const Ref<PlainText> hint = NewText("Placeholder", area->node, placeholder, looks::body, looks::dimText);
    const Ref<PlainText> label = NewText("Text", area->node, {});
    hint->Rect().Fill();
    label->Rect().Fill();
    hint->SetWraps(false);
    const Ref<RichTextField> field = back->node->Add<RichTextField>();
    field->colours.highlighted = {1.3f, 1.3f, 1.3f, 1};
    field->colours.selected = {1.5f, 1.5f, 1.5f, 1};
    field->label = label;
    field->ink = label;
    field->placeholder = hint;
    SetHeight(back->node, looks::rowHeight);
    return field;
}

Ref<ScrollView> NewScrollView(std::string name, Ref<Node> parent, float spacing)
{
    constexpr float barWidth = 6;
    const Ref<UiRect> whole = NewRect(std::move(name), parent);
    const Ref<Image> viewport = NewImage("Viewport", whole->node, {0, 0, 0, 0}); // catches drags between the rows
    viewport->Rect().Fill();
    viewport->Rect().SetOffsetMax({-barWidth - 6, 0});
    viewport->node->Add<UiMask>();
    const Ref<UiRect> content = NewRect("Content", viewport->node);
    content->SetAnchors({0, 1}, {1, 1});
    content->SetPivot({0.5f, 1});
    content->SetAnchoredPosition({});
    content->SetSizeDelta({});
    AddStack(content->node, Axis::Vertical, spacing);
    content->node->Add<FitHeight>();

    const Ref<UiRect> way = NewRect("Bar", whole->node);
    way->SetAnchors({1, 0}, {1, 1});
    way->SetPivot({1, 0.5f});
    way->SetAnchoredPosition({});
    way->SetSizeDelta({barWidth, 0});
    const Ref<Image> bar = NewDecoration("Part", way->node, looks::track);
    bar->SetRadius(barWidth / 2);
    bar->Rect().Fill();

    const Ref<ScrollView> view = whole->node->Add<ScrollView>();
    view->viewport = &viewport->Rect();
    view->content = content;
    view->bar = &bar->Rect();
    return view;
}

Ref<Stack> AddStack(Ref<Node> node, Axis axis, float spacing, float margin)
{
    const Ref<Stack> stack = node->Add<Stack>();
    stack->axis = axis;
    stack->spacing = spacing;
    stack->margin = margin;
    stack->expandWidth = true;
    stack->expandHeight = axis == Axis::Horizontal;
    stack->MarkChanged();
    return stack;
}

void SetHeight(Ref<Node> node, float height)
{
    const Ref<LayoutHint> hint = node->GetOrAdd<LayoutHint>();
    hint->SetMin(hint->MinWidth(), height);
    hint->SetPreferred(hint->Width(), height);
    UiRect& rect = *UiRect::Of(*node);
    if (rect.AnchorMin().y == rect.AnchorMax().y) rect.SetSizeDelta({rect.SizeDelta().x, height});
}
void SetWidth(Ref<Node> node, float width)
{
    const Ref<LayoutHint> hint = node->GetOrAdd<LayoutHint>();
    hint->SetMin(width, hint->MinHeight());
    hint->SetPreferred(width, hint->Height());
    UiRect& rect = *UiRect::Of(*node);
    if (rect.AnchorMin().x == rect.AnchorMax().x) rect.SetSizeDelta({width, rect.SizeDelta().y});
}
