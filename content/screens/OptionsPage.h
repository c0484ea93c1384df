#pragma once
#include "engine/core/Object.h"

class Node;
class VOKA_UI_ModernDashboard;

// The page behind the menu button: sound, picture, gearbox and so on, and the way to the others.
void AddOptionsPage(VOKA_UI_ModernDashboard& dashboard, Ref<Node> parent);
