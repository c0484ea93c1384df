#include "content/settings/Settings.h"
#include "content/settings/GameSettings.h"
#include "content/settings/InputActions.h"
#include "content/settings/TrafficSettings.h"
#include "content/settings/VehicleSettings.h"
#include "content/surfaces/Grounds.h"
#include "engine/core/Node.h"

static void NameLayers()
{
    NameLayer(8, "VOKA_Vehicle");
    NameLayer(9, "VOKA_WheelCollider");
    NameLayer(10, "VOKA_DetachablePart");
    NameLayer(11, "VOKA_Prop");
    NameLayer(12, "VOKA_Obstacle");
    NameLayer(21, "Slim things");
    NameLayer(22, "Parked cars");
    NameLayer(19, "NIVO_TrafficVehicle");
    NameLayer(20, "NIVO_TrafficLight");
}

void OfferSettings()
{
    NameLayers();
    OfferGrounds();
    OfferVehicleSettings();
    OfferInputActions();
    OfferGameSettings();
    OfferTrafficSettings();
}
