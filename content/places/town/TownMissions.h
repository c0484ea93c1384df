#pragma once
#include "engine/core/Object.h"

class HiddenThings;
class Node;
class StreetMap;

// The missions of the town's plan, and their signs on the square.
void BuildMissions(const StreetMap&, Ref<Node> town, Ref<HiddenThings>);
