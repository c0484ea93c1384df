#pragma once
#include "vehicle/core/VOKA_Component.h"
#include <string>

class Model;

// A spoiler that the car can show.
class VOKA_VehicleUpgrade_Spoiler : public VOKA_Component {
public:
    Ref<Model> bodyRenderer;
    int index = -1;                // of its material that takes the paint; -1 none
    std::string id = "_BaseColor"; // the property that is the colour

    void UpdatePaint(Colour color);

    void SetDefaults() override; // takes the first model below

    FIELDS(VOKA_Component, bodyRenderer, index, id)
};
