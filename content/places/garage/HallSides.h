#pragma once
#include "engine/render/MeshBuilder.h"

inline constexpr Colour hallOrange{1, 0.27f, 0.02f, 1}; // of lamps, which are twice as bright as their colour

// What stands along one wall of the garage. x runs along the wall from its middle, the room lies at negative z.
struct HallSide {
    MeshBuilder things, lamps;

    // `at` is the middle of the lower back edge.
    void Box(Colour, Vec3 at, Vec3 size);
    void Lamp(Colour, Vec3 at, Vec3 size);
};

void FurnishWorkshop(HallSide&);  // the sign, benches and tools
void FurnishTyreStore(HallSide&); // racks, and the wheels for sale
void FurnishGate(HallSide&);      // the way out, and drums
void FurnishLounge(HallSide&);    // windows on the town, a sofa
