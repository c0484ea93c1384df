#pragma once
#include "engine/core/Object.h"

class Node;
class TARV_UI_MainMenuManager;

// The garage's customization panel: tabs, the parts and upgrades with their prices, and the cart.
Ref<Node> AddShop(TARV_UI_MainMenuManager& screen, Ref<Node> parent, Ref<Node> mainPanel);
