#pragma once
#include "engine/core/Node.h"

enum class HudKind {
    Alone, // with a menu of its own
    Game   // AddGameHud follows, and brings the menu and the health bar
};

// The canvas over the game: dashboard, damage, options, photo panel, touch controls.
void AddHud(HudKind = HudKind::Alone);
void AddMessage(Ref<Node> root, Ref<Node> parent); // the line of the informer, which sits on the root
