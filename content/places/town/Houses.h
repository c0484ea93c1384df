#pragma once
#include "content/places/Places.h"
#include "engine/core/Object.h"

class Node;
class StreetMap;

// Rows of houses along the blocks, detached ones on the outskirts: walls with windows, roofs, shops with signs.
void BuildHouses(const StreetMap&, Ref<Node> town, Daytime);
