#pragma once
#include "engine/core/Node.h"

class StreetMap;

// Where the players of a room appear, and the markers that lead into one. The gameplay manager must stand already.
void BuildMeetingPlaces(const StreetMap&, Ref<Node> town);
