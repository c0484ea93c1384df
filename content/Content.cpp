#include "content/Content.h"
#include "content/cars/Cars.h"
#include "content/sounds/Sounds.h"

void OfferContent()
{
    OfferSounds();
    OfferSettings();
    OfferCars();
    OfferPlaces();
}

std::string FirstScene() { return "Town"; }
