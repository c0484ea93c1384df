#pragma once
#include "engine/core/Object.h"

class Node;
class StreetMap;

// The town as the map on the screen shows it: flat, streets light, parks green.
void BuildTownMap(const StreetMap&, Ref<Node> town);
