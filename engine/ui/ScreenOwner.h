#pragma once
// The one place that decides what shows in which state, and who gets Escape. Features take part with a ScreenPart.
#include "engine/ui/ScreenPart.h"

class ScreenOwner {
public:
    static Ref<ScreenPart> Top();                                // the page on top; none while the player just drives
    static bool Shows(ScreenRole);                               // would a part of this role show now?
    static bool Hides(const Node&);                              // it lies in a part that does not show
    static std::vector<Ref<Node>> Reach(const ScreenPart& page); // where its keys lead: itself, and hints beside it
    static bool TakesKeys(); // a menu, a photo or the like is on top: keys that act on the game rest

    // For the interface itself.
    static void Join(ScreenPart&);
    static void Leave(ScreenPart&);
    static void Decide();
    static void HearKeys(); // before the frame's callbacks, which do not see a key that was used here

private:
    static bool GoBack();
    static bool OpenMenu();
    static bool AnswerHint();
};
