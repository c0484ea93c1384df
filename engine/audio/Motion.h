#pragma once
#include "engine/math/Vec.h"

// The speed of something that is only seen once a frame, in game time.
struct Motion {
    static constexpr float fastest = 200; // m/s; beyond that it has jumped

    Vec3 place;
    Vec3 velocity; // m/s
    bool seen = false;
    bool known = false; // false in the first frame and after a jump

    void Move(Vec3 now, float gameTime)
    {
        velocity = gameTime > 0 && seen ? (now - place) / gameTime : Vec3();
        known = seen && Dot(velocity, velocity) <= fastest * fastest;
        if (!known) velocity = {};
        place = now;
        seen = true;
    }
};
