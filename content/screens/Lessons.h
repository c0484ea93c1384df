#pragma once
#include "engine/core/Object.h"

class Node;

void OfferLessons(); // "Tutorials/...", and the card that shows one
void AddLessons(Ref<Node> screen);
