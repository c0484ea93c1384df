#include "game/ui/TARV_HealthBar.h"
#include "engine/math/Numbers.h"
#include "engine/render/Camera.h"
#include "engine/ui/Slider.h"
#include "game/core/ATARV_Vehicle.h"

Ref<ATARV_Vehicle> TARV_HealthBar::Vehicle()
{
    if (!vehicle) vehicle = node->InParents<ATARV_Vehicle>();
    return vehicle;
}

Ref<Slider> TARV_HealthBar::DamageSlider()
{
    if (!damageSlider) damageSlider = node->InTree<Slider>(Which::All);
    return damageSlider;
}

void TARV_HealthBar::Frame()
{
    const Ref<Slider> bar = DamageSlider();
    const bool shown = bool(Vehicle());
    if (bar) {
        bar->SetSilently(shown ? Clamp01(vehicle->health / 100) : 0);
        if (bar->node->OwnActive() != shown) bar->node->SetActive(shown);
    }
    if (!shown) return;
    const Ref<Camera> camera = Camera::Main();
    node->SetPose(vehicle->node->Position() + positionOffset,
                  camera ? camera->node->Rotation() : vehicle->node->Rotation());
}
