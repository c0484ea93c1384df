#include "content/places/Places.h"
#include "content/places/CarScene.h"
#include "content/places/Prototypes.h"
#include "content/places/town/TrafficLights.h"
#include "engine/core/Scene.h"

void OfferPlaces()
{
    OfferTrafficLight();
    OfferScene("Scenes/Garage", BuildGarage); // the save knows scenes by their place in this list
    OfferScene("Scenes/Town", BuildTownByDay);
    OfferScene("Scenes/Town at night", BuildTownAtNight);
    OfferScene("Scenes/Cars", BuildCarScene);
    OfferScene("Scenes/Test field", BuildTestField);
    OfferScene("Scenes/Test field with a sports car", BuildSportsCarField);
    OfferScene("Scenes/Test field with two cars", BuildTwoCarsField);
    OfferScene("Scenes/Feature lab", BuildFeatureLab);
    OfferScene("Scenes/VOKA_Scene_Blank_Prototype", BuildBlankPrototypeScene);
    OfferScene("Scenes/Prototype runner", BuildPrototypeRunner);
    OfferScene("Scenes/Prototype manager", BuildPrototypeManager);
    OfferScene("Scenes/Behaviour bench", BuildBehaviorBench);
    OfferScene("Scenes/Stability aids bench", BuildAidsBench);
    OfferScene("Scenes/Stability programme bench", BuildStabilityProgrammeBench);
    OfferScene("Scenes/Test field with a sliding car", BuildSlidingCarField);
    OfferScene("Scenes/Stability programme bench on a wet road", BuildWetStabilityProgrammeBench);
}
