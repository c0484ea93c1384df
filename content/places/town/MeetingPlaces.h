#pragma once
#include "engine/core/Node.h"

class StreetMap;

// Where the players of a room appear. The gameplay manager must stand already.
void BuildMeetingPlaces(const StreetMap&, Ref<Node> town);
