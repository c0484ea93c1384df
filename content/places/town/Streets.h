#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"

class Node;
class StreetMap;

// Where the bank of a country road ends, in m beside its gravel and above it: gentle enough for a low car to climb.
inline constexpr Vec2 footOfBank{7, -1};

// Roads with their markings, kerbs, pavements and junctions, to see and to drive on.
void BuildStreets(const StreetMap&, Ref<Node> town);
