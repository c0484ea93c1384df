#include "content/Content.h"
#include "content/sounds/Sounds.h"

void OfferContent()
{
    OfferSounds();
    OfferSettings();
}

std::string FirstScene() { return "Town"; }
