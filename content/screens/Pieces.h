#pragma once
// What several screens are made of.
#include "content/screens/Icons.h"
#include "engine/ui/Build.h"

inline constexpr Colour screenShade{0.03f, 0.035f, 0.05f, 0.74f}; // behind what lies over the picture of the game

void Place(UiRect& rect, Vec2 anchor, Vec2 at, Vec2 size); // pivot = anchor: a corner's own distance from that corner
// Both are placed from the middle of their parent.
Ref<Image> NewIcon(std::string name, Ref<Node> parent, Icon icon, Vec2 at, float size, Colour = looks::text);
Ref<PlainText> NewLabel(std::string name, Ref<Node> parent, std::string_view text, Vec2 at, float size,
                        Colour = looks::text, bool bold = false);
Ref<Button> NewIconButton(std::string name, Ref<Node> parent, Icon icon, float size);

// A page in the middle of the screen that fades in and out, a stack of rows; switched off.
Ref<Node> NewPage(std::string name, Ref<Node> parent, std::string_view title, float width);
