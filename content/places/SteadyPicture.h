#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// Gives up one costly thing of the picture after the other while a slow machine shows too few frames. Sits beside the
// main camera, in a window only: pictures taken off screen keep their full quality.
class SteadyPicture : public Component {
public:
    float leastFrames = 22; // a second
    float period = 1.5f;    // s, over which frames are counted

    void Frame() override;

    FIELDS(Component, leastFrames, period)

private:
    bool GiveUpNext(); // false: there is nothing left

    float time = 0;  // s
    int frames = -40; // loading and the first pictures don't count
    int given = 0;
};
