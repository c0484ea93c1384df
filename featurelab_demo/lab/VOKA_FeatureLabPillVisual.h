#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

class Image;
class Toggle;

// Slides and colours the knob of an on/off switch, in real time.
class VOKA_FeatureLabPillVisual : public Component {
public:
    static constexpr Colour TrackOff{1, 1, 1, 0.12f}, TrackOn{1, 0.478f, 0, 0.3f};
    static constexpr Colour KnobOff{0.55f, 0.57f, 0.62f, 1};
    static constexpr float KnobXOff = -43, KnobXOn = -13; // from the pill's right end
    static constexpr float BlendSpeed = 8;                // 1/s

    void Bind(Ref<Toggle> toggle, Ref<Image> track, Ref<Image> knob);

    void Enabled() override { blend = -1; }
    void AfterFrame() override;

    FIELDS(Component, toggle, track, knob)

private:
    Ref<Toggle> toggle;
    Ref<Image> track, knob;
    float blend = -1; // 0 off .. 1 on; -1 not drawn yet
};
