#include "game/devtools/TARV_DebugModule.h"
#include "engine/core/Clock.h"
#include "engine/ui/Build.h"
#include "engine/ui/Optional.h"
#include "game/devtools/TARV_DebugPanel.h"

void TARV_DebugModule::Initialize(Ref<TARV_DebugPanel> panel)
{
    debugPanel = panel;
    Show(contentPanel, false);
    OnInitialize();
}

void TARV_DebugModule::OnTabChanged(bool selected)
{
    isActive = selected;
    Show(contentPanel, selected);
    if (selected) OnModuleActivated();
    else OnModuleDeactivated();
}

void TARV_DebugModule::Frame()
{
    if (isActive && debugPanel && debugPanel->isVisible) OnModuleUpdate();
}

bool RefreshDue(float& timer, float interval)
{
    timer += Clock::unscaledDelta;
    if (timer < interval) return false;
    timer = 0;
    return true;
}

// ---- controls made by a tab ----

namespace {
// Events call methods of objects: this one holds a function beside its control.
class ControlAction : public Component {
public:
    std::function<void()> clicked;
    std::function<void(float)> changed;
    void OnClick() { clicked(); }
    void OnChange(float value) { changed(value); }
};

Ref<Image> NewPart(const char* name, Ref<Node> parent, Colour colour)
{
    const Ref<Image> part = NewImage(name, parent, colour);
    part->Rect().Fill();
    return part;
}

Ref<Node> NewArea(const char* name, Ref<Node> parent)
{
    const Ref<UiRect> area = NewRect(name, parent);
    area->Fill();
    return area->node;
}
} // namespace

Ref<Button> TARV_DebugModule::CreateButton(Ref<Node> parent, const std::string& text, std::function<void()> action)
{
    const Ref<Image> back = NewImage(text + "_Button", parent, {0.2f, 0.2f, 0.2f, 1});
    back->Rect().SetSizeDelta({150, 30});
    NewText("Text", back->node, text, 14, looks::text, Align::Middle)->Rect().Fill();
    const Ref<Button> button = back->node->Add<Button>();
    if (action) {
        const Ref<ControlAction> holder = back->node->Add<ControlAction>();
        holder->clicked = std::move(action);
        button->click.Add<&ControlAction::OnClick>(holder);
    }
    return button;
}

Ref<TextGraphic> TARV_DebugModule::CreateLabel(Ref<Node> parent, const std::string& text)
{
    const Ref<PlainText> label = NewText(text + "_Label", parent, text, 12, {1, 1, 1, 1});
    label->Rect().SetSizeDelta({200, 20});
    return label;
}

Ref<Slider> TARV_DebugModule::CreateSlider(Ref<Node> parent, float minValue, float maxValue, float currentValue,
                                           std::function<void(float)> onValueChanged)
{
    const Ref<UiRect> whole = NewRect("Slider", parent);
    whole->SetSizeDelta({200, 20});
    NewPart("Background", whole->node, {0.1f, 0.1f, 0.1f, 1});
    const Ref<Image> fill = NewPart("Fill", NewArea("Fill Area", whole->node), {0.3f, 0.6f, 1, 1});
    const Ref<Image> handle = NewPart("Handle", NewArea("Handle Slide Area", whole->node), {1, 1, 1, 1});
    handle->Rect().SetSizeDelta({10, 0});

    const Ref<Slider> slider = whole->node->Add<Slider>();
    slider->fill = &fill->Rect();
    slider->handle = &handle->Rect();
    slider->targetGraphic = handle;
    slider->SetRange(minValue, maxValue);
    slider->SetSilently(currentValue);
    if (onValueChanged) {
        const Ref<ControlAction> holder = whole->node->Add<ControlAction>();
        holder->changed = std::move(onValueChanged);
        slider->changed.Add<&ControlAction::OnChange>(holder);
    }
    return slider;
}
