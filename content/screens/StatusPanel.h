#pragma once
#include "engine/core/Object.h"

class Node;
class TARV_UI_Manager;

// Top right: money, health, how much the police want the player, and the scores while they rise.
void AddStatusPanel(TARV_UI_Manager& hud, Ref<Node> layer);
