#pragma once
#include "engine/input/Screen.h"
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

class UiRect;

// Keeps its panel clear of notches, rounded corners and system bars.
class VOKA_UI_MobileSafeArea : public VOKA_UIComponent {
public:
    bool applyHorizontal = true, applyVertical = true;
    float extraPadding = 0; // pixels, further in

    // State
    Ref<UiRect> rectTransformCached;
    Vec2 authoredOffsetMin, authoredOffsetMax;
    bool authoredCaptured = false;
    Area lastSafeArea;
    Vec2 lastScreenSize;
    Orientation lastOrientation{};
    bool applied = false;

    void Apply(bool force);

    void Created() override { CaptureAuthored(); }
    void Enabled() override { Apply(true); }
    void Frame() override { Apply(false); }

    FIELDS(VOKA_UIComponent, applyHorizontal, applyVertical, extraPadding)

private:
    void CaptureAuthored();
};
