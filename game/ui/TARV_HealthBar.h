#pragma once
#include "engine/math/Vec.h"
#include "game/core/ATARV_Component.h"

class ATARV_Vehicle;
class Slider;

// A bar that floats over a vehicle of the game and faces the player.
class TARV_HealthBar : public ATARV_Component {
public:
    Vec3 positionOffset{0, 1.5f, 0}; // m, world

    Ref<ATARV_Vehicle> Vehicle();
    Ref<Slider> DamageSlider();

    void Frame() override;

    FIELDS(ATARV_Component, positionOffset)

private:
    Ref<ATARV_Vehicle> vehicle;
    Ref<Slider> damageSlider;
};
