#pragma once
#include "engine/core/Object.h"

class Node;
class StreetMap;

enum class RoadDrivers { Police, Racers }; // for whose speed the brake zones are

// What AI drivers need of the town: where the roads run, and a lap to race on with brake zones before its corners.
void BuildDriverRoads(const StreetMap&, Ref<Node> town, RoadDrivers);
