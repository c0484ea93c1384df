#pragma once
#include "engine/input/ActionAsset.h"

// Names the player's actions and their default controls.
class VOKA_InputActions : public Asset {
public:
    Ref<ActionAsset> inputActions; // one object for the whole process: rebinding changes it in place

    static Ref<VOKA_InputActions> Instance(); // none while there is no such asset; asked again at the next use

    FIELDS(Asset, inputActions)
};
