#include "vehicle/customization/VOKA_CustomizationTrigger.h"
#include "engine/core/Log.h"
#include "engine/core/Node.h"
#include "engine/physics/Collider.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/customization/VOKA_CustomizationDemo.h"
#include "vehicle/customization/VOKA_Customizer.h"

void VOKA_CustomizationTrigger::TriggerEntered(Ref<Collider> other)
{
    const Ref<VOKA_CarController> car = other ? other->node->InParents<VOKA_CarController>() : nullptr;
    if (resting || !car || !car->Customizer()) return;
    if (car != VOKA_SceneManager::Instance()->activePlayerVehicle) return; // others just drive past
    const Ref<VOKA_CustomizationDemo> showroom = VOKA_CustomizationDemo::Instance();
    if (!showroom) return LogError("VOKA_CustomizationDemo couldn't be found in the scene.", this);
    vehicle = car;
    resting = true;
    if (trigger) trigger->SetActive(false);
    showroom->EnableCustomization(car);
}

void VOKA_CustomizationTrigger::Frame()
{
    constexpr float away = 30; // m
    if (!resting) return;
    if (vehicle && Distance(vehicle->node->Position(), node->Position()) < away) return;
    resting = false; // the car has left, or there is none any more
    vehicle = {};
    if (trigger) trigger->SetActive(true);
}
