#include "content/Content.h"
#include "content/cars/Cars.h"
#include "content/effects/Effects.h"
#include "content/missions/MissionPieces.h"
#include "content/places/Places.h"
#include "content/places/demos/Demos.h"
#include "content/places/town/Facades.h"
#include "content/screens/Lessons.h"
#include "content/screens/Minimap.h"
#include "content/screens/OnlinePage.h"
#include "content/screens/RoomHud.h"
#include "content/settings/Settings.h"
#include "content/settings/VehicleSettings.h"
#include "content/sounds/Sounds.h"
#include "content/surfaces/Grounds.h"

std::string FaultOfContentFiles()
{
    for (const auto check : {FaultOfVehicleSettingsFile, FaultOfGroundsFile, FaultOfEffectsFile, FaultOfCarFiles})
        if (std::string fault = check(); !fault.empty()) return fault;
    return {};
}

void PrepareContent()
{
    PrepareCars();
    facades::Prepare();
}

void OfferContent()
{
    OfferSounds();
    OfferEffects();
    OfferMissionPieces();
    OfferMinimapPieces();
    OfferNameTag();
    OfferRoomHudPieces();
    OfferLessons();
    OfferSettings();
    OfferCars();
    OfferPlaces();
    OfferDemos();
}

std::string FirstScene() { return "Garage"; }
std::string SharedScene() { return "Town"; }
