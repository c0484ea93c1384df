#pragma once
#include "content/places/Places.h"
#include "engine/core/Object.h"

class Node;
class StreetMap;

// The ground between the streets: raised by a kerb, to stand on, with a square, a park and a yard to jump in.
void BuildBlocks(const StreetMap&, Ref<Node> town);
