#include "featurelab_demo/demo/props/VOKA_CustomizationStation.h"
#include "engine/core/Log.h"
#include "engine/ui/Optional.h"
#include "featurelab_demo/demo/props/VehicleOf.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/input_camera_hud/hud/VOKA_UIManager.h"

void VOKA_CustomizationStation::TriggerEntered(Ref<Collider> other)
{
    const Ref<VOKA_CarController> vehicle = VehicleOf(other);
    if (!vehicle || !vehicle->Customizer()) return;
    const Ref<VOKA_UIManager> hud = VOKA_UIManager::Instance();
    if (!hud) return LogError("VOKA_UIManager couldn't be found in the scene.", this);
    Show(hud->customization, true);
}
