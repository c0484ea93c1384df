#include "content/settings/VehicleSettings.h"
#include "content/ContentFile.h"
#include "content/effects/Effects.h"
#include "content/screens/TelemetryPanel.h"
#include "content/sounds/Sounds.h"
#include "content/surfaces/Grounds.h"
#include "engine/core/Assets.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/replay/VOKA_Records.h"

void OfferVehicleSettings()
{
    OfferTelemetry();
    OfferAsset<VOKA_Records>("VOKA_Records", [](VOKA_Records&) {}); // none ship with the game
    OfferAsset<VOKA_Settings>("VOKA_Settings", [](VOKA_Settings& settings) {
        ReadContentFile("settings/VehicleSettings.json", settings);
        SetSounds(settings);
        settings.VOKATelemetry = LoadAsset<Node>("VOKA_Telemetry");
        SetEffects(settings);
        settings.vehicleColliderMaterial = SurfaceNamed("CarBody");
    });
}
