#include "game/ui/ShownCarText.h"
#include "engine/core/NumberText.h"
#include "engine/ui/Optional.h"
#include "game/core/TARV_MainMenuManager.h"
#include "game/core/TARV_PlayerVehicles.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Engine.h"

void ShownCarText::Frame()
{
    const Ref<TARV_MainMenuManager> garage = TARV_MainMenuManager::Instance();
    if (!garage || !garage->currentVehicle) return;
    const auto& cars = TARV_PlayerVehicles::Instance()->playerVehicles;
    std::string name = cars.at(garage->selectedVehicleIndex).vehicle->node->name;
    std::replace(name.begin(), name.end(), '_', ' ');
    Write(nameText, name);
    Write(placeText, Text(garage->selectedVehicleIndex + 1) + " / " + Text(cars.size()));
    if (const Ref<VOKA_Engine> engine = garage->currentVehicle->Engine()) {
        Write(torqueText, Fixed(engine->maximumTorqueAsNM, 0) + " Nm");
        Write(speedText, Fixed(engine->maximumSpeed, 0) + " km/h");
    }
}
