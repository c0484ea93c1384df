#pragma once
#include "engine/ui/Button.h"

// The way back from a page is to press one of its buttons: the first of these that shows.
class BackButtons : public Component {
public:
    std::vector<Ref<Button>> buttons;

    static void Add(Ref<Button>); // to those of the nearest ScreenPart above it

    FIELDS(Component, buttons)

private:
    void Press();
};
