#pragma once
#include "engine/render/Renderer.h"
#include <string>

enum class TextAlign { Left, Centre, Right };

// A line or more of text in the world, read by looking along the node's forward axis.
class Text3D : public Renderer {
public:
    std::string text;
    float height = 0.5f; // m, of a line
    Colour colour;
    TextAlign align = TextAlign::Centre;
    bool bold = false;
    bool onTop = false; // drawn over whatever stands before it

    Box LocalBounds() const override;
    void Paint(Painter&) override;

    FIELDS(Renderer, text, height, colour, align, bold, onTop)
};
