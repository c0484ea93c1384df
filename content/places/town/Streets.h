#pragma once
#include "engine/core/Object.h"

class Node;
class StreetMap;

// Roads with their markings, kerbs, pavements and junctions, to see and to drive on.
void BuildStreets(const StreetMap&, Ref<Node> town);
