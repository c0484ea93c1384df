#pragma once
// Rectangles that place their children. Widths run from the top down, then heights from the bottom up.
#include "engine/ui/UiRect.h"

enum class Axis : uint8_t { Vertical, Horizontal };

class Stack : public Component {
public:
    static constexpr int executionOrder = engineOrder;
    static constexpr bool onePerNode = true;
    using NeedsAlso = Needs<UiRect>;

    Axis axis = Axis::Vertical;
    float spacing = 0, margin = 0;                  // canvas units; one margin for all sides
    bool controlWidth = true, controlHeight = true; // sets the children's size
    bool expandWidth = true, expandHeight = false;  // children share the room left over

    void MarkChanged(); // after writing a setting at run time

    Stack();
    void Enabled() override { MarkChanged(); }
    void Disabled() override { MarkChanged(); }

    FIELDS(Component, axis, spacing, margin, controlWidth, controlHeight, expandWidth, expandHeight)
};

class LayoutHint : public Component {
public:
    static constexpr int executionOrder = engineOrder;
    static constexpr bool onePerNode = true;
    using NeedsAlso = Needs<UiRect>;

    float MinWidth() const { return minWidth; }
    float MinHeight() const { return minHeight; }
    float Width() const { return width; }
    float Height() const { return height; }
    void SetMin(float width, float height);
    void SetPreferred(float width, float height); // below 0: what the content wants

    LayoutHint();

private:
    float minWidth = 0, minHeight = 0, width = -1, height = -1;

    FIELDS(Component, minWidth, minHeight, width, height)
};

class FitHeight : public Component { // height = what the content wants
public:
    static constexpr int executionOrder = engineOrder;
    static constexpr bool onePerNode = true;
    using NeedsAlso = Needs<UiRect>;

    FitHeight();
    void Enabled() override;
};
