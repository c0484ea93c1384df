#include "featurelab_demo/lab/VOKA_FeatureLabUIFactory.h"
#include "engine/ui/UiGroup.h"
#include "featurelab_demo/lab/VOKA_FeatureLabPillVisual.h"

using Factory = VOKA_FeatureLabUIFactory;

Ref<Image> Factory::Panel(std::string name, Ref<Node> parent, Colour colour)
{
    return NewImage(std::move(name), parent, colour);
}

void Factory::SetAnchors(UiRect& rect, Vec2 anchorMin, Vec2 anchorMax, Vec2 offsetMin, Vec2 offsetMax)
{
    rect.SetAnchors(anchorMin, anchorMax);
    rect.SetOffsetMin(offsetMin);
    rect.SetOffsetMax(offsetMax);
}

void Factory::SetPoint(UiRect& rect, Vec2 anchor, Vec2 size, Vec2 position)
{
    rect.SetAnchors(anchor, anchor);
    rect.SetSizeDelta(size);
    rect.SetAnchoredPosition(position);
}

Ref<PlainText> Factory::Text(std::string name, Ref<Node> parent, std::string_view text, float size, Colour colour,
                             Align alignment, Style style)
{
    const Ref<PlainText> label = NewText(std::move(name), parent, text, size, colour, alignment);
    label->SetBold(style == Style::Bold);
    return label;
}

// One line that shrinks to fit; it fills the parent.
Ref<PlainText> Factory::LineText(std::string name, Ref<Node> parent, std::string_view text, float smallest,
                                 float largest, Colour colour, Align alignment, Style style)
{
    const Ref<PlainText> label = Text(std::move(name), parent, text, largest, colour, alignment, style);
    label->SetAutoSize(smallest, largest);
    label->SetWraps(false);
    label->Rect().Fill();
    return label;
}

Ref<Button> Factory::TextButton(std::string name, Ref<Node> parent, std::string_view label, Colour background,
                                Colour text, float textSize)
{
    const Ref<Image> back = Panel(std::move(name), parent, background);
    back->SetRadius(4);
    const Ref<Button> button = NoNavigation(back->node->Add<Button>());
    button->targetGraphic = back;
    button->colours.highlighted = {1.15f, 1.15f, 1.15f, 1};
    button->colours.pressed = {0.85f, 0.85f, 0.85f, 1};
    button->ink = LineText("Label", back->node, label, 8, textSize, text, Align::Middle);
    return button;
}

Ref<RichTextField> Factory::Field(std::string name, Ref<Node> parent, std::string_view placeholder)
{
    const Ref<RichTextField> field = NoNavigation(NewTextField(std::move(name), parent, placeholder));
    field->node->Get<Image>()->SetColour({1, 1, 1, 0.06f});
    SetAnchors(*UiRect::Of(*field->node->ChildNamed("Text Area")), {0, 0}, {1, 1}, {12, 4}, {-12, -4});
    field->label->SetSize(15);
    field->label->SetColour(TextMain);
    const Ref<PlainText> hint = field->placeholder.As<PlainText>();
    hint->SetSize(15);
    hint->SetColour(TextDim);
    return field;
}

Ref<Stack> Factory::VLayout(Ref<Node> node, float spacing, float margin, bool controlChildHeight)
{
    const Ref<Stack> stack = node->GetOrAdd<Stack>();
    stack->axis = Axis::Vertical;
    stack->spacing = spacing;
    stack->margin = margin;
    stack->controlHeight = controlChildHeight;
    stack->expandHeight = false;
    stack->MarkChanged();
    return stack;
}

Ref<ScrollView> Factory::Scroll(std::string name, Ref<Node> parent)
{
    return NewScrollView(std::move(name), parent, 0);
}

Ref<Slider> Factory::HSlider(std::string name, Ref<Node> parent)
{
    const Ref<Image> whole = Panel(std::move(name), parent, {0, 0, 0, 0}); // catches presses beside the track
    const auto part = [](const char* partName, Ref<Node> below, Colour colour, float radius) {
        const Ref<Image> image = Panel(partName, below, colour);
        image->catchesPointer = false;
        image->SetRadius(radius);
        return image;
    };
    const auto middle = [](UiRect& rect) { SetAnchors(rect, {0, 0.5f}, {1, 0.5f}, {0, -3}, {0, 3}); };
    middle(part("Background", whole->node, {1, 1, 1, 0.08f}, 3)->Rect());
    const Ref<UiRect> fillArea = Rect("Fill Area", whole->node);
    middle(*fillArea);
    const Ref<Image> fill = part("Fill", fillArea->node, Accent, 3);
    fill->Rect().Fill();
    const Ref<UiRect> way = Rect("Handle Slide Area", whole->node);
    way->Fill();
    const Ref<Image> handle = part("Handle", way->node, {1, 1, 1, 1}, 9);
    SetAnchors(handle->Rect(), {0, 0}, {0, 1}, {-9, 0}, {9, 0});

    const Ref<Slider> slider = NoNavigation(whole->node->Add<Slider>());
    slider->targetGraphic = handle;
    slider->fill = &fill->Rect();
    slider->handle = &handle->Rect();
    return slider;
}

Ref<Toggle> Factory::Pill(std::string name, Ref<Node> parent)
{
    const Ref<UiRect> whole = Rect(std::move(name), parent);
    whole->SetSizeDelta({56, 26});
    const Ref<Image> track = Panel("Track", whole->node, VOKA_FeatureLabPillVisual::TrackOff);
    track->SetRadius(13);
    track->Rect().Fill();
    const Ref<Image> knob = Panel("Knob", whole->node, Accent);
    knob->SetRadius(10);
    knob->catchesPointer = false;
    SetPoint(knob->Rect(), {1, 0.5f}, {20, 20}, {VOKA_FeatureLabPillVisual::KnobXOn, 0});

    const Ref<Toggle> toggle = NoNavigation(whole->node->Add<Toggle>());
    toggle->targetGraphic = track;
    whole->node->Add<VOKA_FeatureLabPillVisual>()->Bind(toggle, track, knob);
    return toggle;
}
