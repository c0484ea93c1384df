#pragma once
// What several screens are made of.
#include "content/screens/Icons.h"
#include "engine/ui/Build.h"
#include "engine/ui/ScreenPart.h"

inline constexpr Colour screenShade{0.03f, 0.035f, 0.05f, 0.74f}; // behind what lies over the picture of the game

void Place(UiRect& rect, Vec2 anchor, Vec2 at, Vec2 size); // pivot = anchor: a corner's own distance from that corner
// Both are placed from the middle of their parent.
Ref<Image> NewIcon(std::string name, Ref<Node> parent, Icon icon, Vec2 at, float size, Colour = looks::text);
Ref<PlainText> NewLabel(std::string name, Ref<Node> parent, std::string_view text, Vec2 at, float size,
                        Colour = looks::text, bool bold = false);
Ref<Button> NewIconButton(std::string name, Ref<Node> parent, Icon icon, float size);

// A canvas for the game's screens; gives its safe area. It shows 1920x1080 units on a large screen and never fewer than
// 1280x720, as in a small window or on a phone: lay out for that.
Ref<Node> NewScreen(std::string name, int order = 0);
// Covers its parent and shows as the role says: put a feature's pieces of the HUD into one.
Ref<Node> NewLayer(std::string name, Ref<Node> parent, ScreenRole);

// A page in the middle of the screen that fades in and out, a stack of rows; switched off. It is a Menu to the owner
// of the screen: bind `Get<ScreenPart>()->back`, or name its way back with LeadsBack.
Ref<Node> NewPage(std::string name, Ref<Node> parent, std::string_view title, float width);
// Escape and the pad's B press this button of the page that it stands on. Of several, the one that shows.
void LeadsBack(Ref<Button>);
