#pragma once
#include "engine/core/Object.h"

class Button;
class Node;
class TARV_UI_Manager;

// The options of the game (TARV_UI_Options). Both come switched off, and want a screen from NewScreen.
struct OptionsPanel {
    Ref<Node> panel;  // switch it on to show it
    Ref<Button> back; // switches it off; Escape and the pad's B press it
};
OptionsPanel AddGarageOptions(Ref<Node> screen);
void AddPauseMenu(TARV_UI_Manager& hud, Ref<Node> screen); // with the car's options too; after AddHud
