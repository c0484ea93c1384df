#pragma once
#include "content/places/Places.h"
#include "engine/core/Object.h"

class HiddenThings;
class Node;
class StreetMap;

// What stands along the streets: lamps that light at night, trees, standing cars, bins; and loose things to knock over.
void BuildFurniture(const StreetMap&, Ref<Node> town, Daytime, Ref<HiddenThings>);
