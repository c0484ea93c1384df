#pragma once
#include "content/places/town/Dice.h"
#include "content/places/town/StreetMap.h"
#include "engine/render/MeshBuilder.h"

// What years leave on a road: manholes, drains and mended asphalt. They lie a finger's breadth above it.
void AddRoadWear(MeshBuilder&, const StreetMap::Road&, float from, float to, Dice&);
void AddJunctionWear(MeshBuilder&, const StreetMap::Junction&, Dice&);
