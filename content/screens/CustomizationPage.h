#pragma once
#include "engine/core/Object.h"

class Node;
class VOKA_UI_ModernDashboard;

// The page on which the player changes the car; the car stays in view beside it.
void AddCustomizationPage(VOKA_UI_ModernDashboard& dashboard, Ref<Node> parent);
