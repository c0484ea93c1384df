#pragma once
#include "engine/math/Curve.h"
#include "engine/ui/UiGroup.h"

// Moves alpha and scale of its node along two curves, in real time.
class UiClip : public Component {
public:
    using NeedsAlso = Needs<UiGroup>; // carries the alpha

    Curve alpha, scale; // over seconds; without keys untouched

    void Play(); // from the start
    void Finish();
    bool Playing() const { return playing; }
    static void UpdateAll(); // once a frame

private:
    void Apply();
    float time = 0;
    bool playing = false;

    FIELDS(Component, alpha, scale)
};
