#pragma once
#include "engine/core/Object.h"

class Node;

// Where the drive ends: a strip of grass behind the last houses, and a hedge round town and hills.
void BuildBoundary(Ref<Node> town);
