#pragma once
// Which control lies next to which, by their places on the screen.
#include "engine/ui/Control.h"

Area ScreenArea(const UiRect&); // pixels, of a rectangle on an overlay

bool CanTakeFocus(const Control&, const Node& page);
Ref<Control> FirstControl(const Node& page);                        // may be none
Ref<Control> NearestControl(const Node& page, Vec2 pixels);         // may be none
Ref<Control> Neighbour(const Node& page, Control&, Vec2 direction); // up and down go round; may be none
