#pragma once
#include "content/cars/body/BodyMeshes.h"
#include <string>

// The finished meshes of one model of car. All its templates share them: a car that is dented takes copies.
struct CarMeshes {
    struct Panel {
        Ref<Mesh> mesh;   // none: this model has no such panel
        Ref<Mesh> window; // of a panel that can come off
        Box solid;
    };
    Panel panels[BodyMeshes::placeCount];
    Ref<Mesh> windows, lampGlass, lamps, structure, underside, lining, cabin, leftWheel, rightWheel;

    static const CarMeshes& Of(const std::string& name, const CarData& car);
    static void Prepare(const std::string& name); // a worker begins on them, so that Of has less to wait for

    static bool IsLoose(const CarData& car, int place);
    static constexpr const char* panelNames[] = {"Body",        "Wings",   "Bonnet",  "Boot",    "Front bumper",
                                                 "Rear bumper", "Door FL", "Door FR", "Door RL", "Door RR"};
};
