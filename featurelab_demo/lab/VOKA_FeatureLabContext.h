#pragma once
#include "engine/core/Object.h"

class VOKA_Camera;
class VOKA_CarController;
class VOKA_Settings;

// What the feature lab's accessors reach the game through. It keeps nothing: every read asks for what is there now.
struct VOKA_FeatureLabContext {
    Ref<VOKA_CarController> V() const; // the player's vehicle, or none
    Ref<VOKA_Camera> Cam() const;      // the player's camera, or none
    Ref<VOKA_Settings> S() const;      // this run's settings
};
