#include "content/Content.h"
#include "content/cars/Cars.h"
#include "content/effects/Effects.h"
#include "content/sounds/Sounds.h"

void OfferContent()
{
    OfferSounds();
    OfferEffects();
    OfferSettings();
    OfferCars();
    OfferPlaces();
}

std::string FirstScene() { return "Town"; }
