#include "content/places/Places.h"
#include "content/Content.h"
#include "engine/core/Scene.h"

void OfferPlaces()
{
    OfferScene("Scenes/Test field", BuildTestField);
}
