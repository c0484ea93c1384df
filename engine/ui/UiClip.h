#pragma once
#include "engine/core/Component.h"
#include "engine/math/Curve.h"

// Moves alpha and scale of its node along two curves, in real time.
class UiClip : public Component {
public:
    Curve alpha, scale;                 // over seconds; without keys untouched

    void Play();                        // from the start
    bool Playing() const { return playing; }

private:
    friend class UiClips;
    void Apply();
    float time = 0;
    bool playing = false;
};
