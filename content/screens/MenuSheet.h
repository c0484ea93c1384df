#pragma once
#include "content/screens/Pieces.h"

// The look of the options: what the player can do down the left side, settings on tabs to the right.
struct MenuSheet {
    static constexpr Vec2 size{1160, 664};

    MenuSheet(Ref<Node> screen, std::string_view title); // switched off

    Ref<Button> AddAction(std::string name, std::string_view label, ButtonLook = ButtonLook::Plain);
    void PushActionsDown();          // those that follow stand at the bottom
    Ref<Node> Tab(const char* name); // a stack of rows; made when first asked for

    Ref<Node> root;  // darkens the screen; a Menu to the owner of the screen
    Ref<Node> sheet; // below it

private:
    Ref<Node> actions, tabs, pages;
};

// Rows of a tab, each with its name to the left.
struct SliderRow {
    Ref<Slider> slider;
    Ref<TextGraphic> value;
};
Ref<Dropdown> AddChoiceRow(Ref<Node> tab, const char* name, std::vector<std::string> options = {});
Ref<Toggle> AddSwitchRow(Ref<Node> tab, const char* name);
SliderRow AddSliderRow(Ref<Node> tab, const char* name);
Ref<Node> AddButtonsRow(Ref<Node> tab, const char* name); // buttons put into it share its width
