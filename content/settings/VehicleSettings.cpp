#include "content/settings/VehicleSettings.h"
#include "content/ContentFile.h"
#include "content/cars/custom/Pictures.h"
#include "content/effects/Effects.h"
#include "content/screens/TelemetryPanel.h"
#include "content/sounds/Sounds.h"
#include "content/surfaces/Grounds.h"
#include "engine/core/Application.h"
#include "engine/core/Assets.h"
#include "engine/core/Log.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/replay/VOKA_Records.h"

static std::string Read(VOKA_Settings& settings)
{
    constexpr Limit limits[] = {{"", -100000, 100000},
                                {"fixedTimeStep", 0.002, 0.05},
                                {"maxFPS", 10, 1000},
                                {"maxAngularVelocity", 0.5, 100},
                                {"deformationBudgetMs", 0, 1000},
                                {"deformationBuildBudget", 0, 1000},
                                {"deformationMemoryCapMB", 0, 4096},
                                {"behaviorSelectedIndex", 0, 100},
                                {"behaviorTypes#", 1, 100},
                                {"behaviorTypes.differentialType", 0, 3}};
    return ReadContentFile("settings/VehicleSettings.json", settings, limits);
}

std::string FaultOfVehicleSettingsFile()
{
    VOKA_Settings settings;
    return Read(settings);
}

void OfferVehicleSettings()
{
    OfferTelemetry();
    OfferAsset<VOKA_Records>("VOKA_Records", [](VOKA_Records&) {}); // none ship with the game
    OfferAsset<VOKA_Settings>("VOKA_Settings", [](VOKA_Settings& settings) {
        if (const std::string fault = Read(settings); !fault.empty()) LogError(fault);
        settings.mobileControllerEnabled = Application::phone;
        SetSounds(settings);
        settings.VOKATelemetry = LoadAsset<Node>("VOKA_Telemetry");
        SetEffects(settings);
        settings.defaultDecalMaterial = DecalMaterials().front();
        settings.defaultNeonMaterial = NeonMaterials().front();
        settings.vehicleColliderMaterial = SurfaceNamed("CarBody");
    });
}
