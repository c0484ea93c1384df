#pragma once
#include "content/places/town/StreetMap.h"
#include "engine/core/Object.h"
#include "engine/math/Vec.h"

class Node;

// Where the bank of a country road ends, in m beside its gravel and above it: gentle enough for a low car to climb.
inline constexpr Vec2 footOfBank{7, -1};
// m above the road, beside its gravel. Before the bridge the bank dips into the ground: no edge on which a car could
// hang.
float TopOfBank(const StreetMap::Road&, float way);

// Roads with their markings, kerbs, pavements and junctions, to see and to drive on.
void BuildStreets(const StreetMap&, Ref<Node> town);
