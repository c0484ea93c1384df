#pragma once
#include "content/cars/body/BodyLines.h"
#include "content/cars/body/MeshParts.h"

struct CarData;

// The surfaces of one body as meshes about the car's origin: panels, windows, lamps, and the cabin's lining.
struct BodyMeshes {
    enum Place {
        Body,
        Wings,
        Bonnet,
        Boot,
        FrontBumper,
        RearBumper,
        FrontLeftDoor,
        FrontRightDoor,
        RearLeftDoor,
        RearRightDoor,
        placeCount
    };
    enum Part { paint, plain }; // of the panels
    enum Lamp {
        HeadLeft,
        HeadRight,
        IndicatorLeft,
        IndicatorRight,
        TailLeft,
        TailRight,
        BrakeLeft,
        BrakeRight,
        Reverse,
        lampCount
    };

    MeshParts panels[placeCount];
    MeshParts windows[placeCount]; // those that each panel holds
    MeshParts lamps;               // a part for each kind
    MeshParts lampGlass;
    MeshParts lining;
    MeshParts underside; // wheel houses and floor
    bool crumpled = false;

    BodyMeshes(const BodyShape& shape, const BodyLines& lines, const CarData& car);
};
