#include "featurelab_demo/lab/VOKA_FeatureLabPillVisual.h"
#include "engine/core/Clock.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Toggle.h"
#include "featurelab_demo/lab/VOKA_FeatureLabUIFactory.h"

void VOKA_FeatureLabPillVisual::Bind(Ref<Toggle> newToggle, Ref<Image> newTrack, Ref<Image> newKnob)
{
    toggle = newToggle;
    track = newTrack;
    knob = newKnob;
}

static Colour Between(Colour from, Colour to, float s)
{
    return {Lerp(from.r, to.r, s), Lerp(from.g, to.g, s), Lerp(from.b, to.b, s), Lerp(from.a, to.a, s)};
}

void VOKA_FeatureLabPillVisual::AfterFrame()
{
    if (!toggle || !track || !knob) return;
    const float target = toggle->IsOn() ? 1 : 0, step = BlendSpeed * Clock::unscaledDelta;
    if (blend < 0) blend = target;
    else if (Nearly(blend, target)) return;
    else blend = Clamp(target, blend - step, blend + step);

    const float s = Clamp01(blend * blend * (3 - 2 * blend));
    knob->Rect().SetAnchoredPosition({Lerp(KnobXOff, KnobXOn, s), 0});
    knob->SetColour(Between(KnobOff, VOKA_FeatureLabUIFactory::Accent, s));
    track->SetColour(Between(TrackOff, TrackOn, s));
}
