#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"

// Post-processing of the picture of the camera on the same node.
class PostEffects : public Component {
public:
    float glow = 1.1f;      // around lamps and the sun, 0 = none
    float vignette = 0.18f; // darker corners, 0 to 1
    float contrast = 1.07f;
    float saturation = 1.08f;
    Colour tint;

    FIELDS(Component, glow, vignette, contrast, saturation, tint)
};
