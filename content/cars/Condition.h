#pragma once
#include "engine/core/Object.h"

class Node;

// What shows the condition of a vehicle that the game itself drives: a bar over it, smoke from its engine.
void OfferConditionMarks(); // templates "Health bar" and "Health smoke"
void AddConditionMarks(Node& car);
