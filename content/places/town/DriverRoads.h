#pragma once
#include "engine/core/Object.h"

class Node;
class StreetMap;
class VOKA_AIWaypointsContainer;

// What AI drivers need of the town: where the roads run, and a lap to race on with brake zones before its corners.
void BuildDriverRoads(const StreetMap&, Ref<Node> town);

// The round as a race is measured on it: whoever comes as near to a waypoint as the next one is has passed it.
Ref<VOKA_AIWaypointsContainer> AddRacePath(const StreetMap&, float waypointEvery, Ref<Node> race); // m
