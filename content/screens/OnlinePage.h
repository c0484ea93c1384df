#pragma once
#include "engine/core/Object.h"

class Node;

// The menu for playing with others, and the button in the options that opens it.
void AddOnlinePage(Ref<Node> root, Ref<Node> screen);

void OfferNameTag(); // "Name tag": over the other players' cars
