#pragma once
#include "engine/core/Node.h"

class NavSurface;

// Where the police follow those who leave the streets. Called when all that stands there is built.
void AddOpenGround(NavSurface&, Ref<Node> town);
