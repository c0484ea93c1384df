#pragma once
#include "engine/core/Object.h"

class Sprite;

// White pictures for lamps, buttons and bars. Each is drawn when it is first asked for.
// clang-format off
enum class Icon {
    Headlight, ArrowLeft, ArrowRight, Fuel, Nitrous, Damage, Flame, Heat, Menu, Camera, Record, Play, Pause, Rewind, Up, Down, Gas,
    Brake, Handbrake, SteeringWheel, FlatTyre, CarFromAbove, Glow, Needle,
    More, Hazard, Power, Trailer, Reset, Chat, Count
};
// clang-format on
Ref<Sprite> IconPicture(Icon icon);
