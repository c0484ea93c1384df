#pragma once
#include "engine/render/Renderer.h"
#include <string>

enum class TextAlign { Left, Centre, Right };

struct TextPlace {
    Vec3 middle, right, up; // world
    float height = 0.5f;    // m, of a line
};
void PaintText(Painter&, std::string_view text, const TextPlace&, Colour, TextAlign, bool bold = false);

// A line or more of text in the world, read by looking along the node's forward axis.
class Text3D : public Renderer {
public:
    std::string text;
    float height = 0.5f; // m, of a line
    Colour colour;
    TextAlign align = TextAlign::Centre;
    bool bold = false;

    Box LocalBounds() const override;
    void Paint(Painter&) override;

    FIELDS(Renderer, text, height, colour, align, bold)

private:
    mutable std::string measured; // the text that `width` belongs to
    mutable float width = 0;      // of its widest line, in heights
};
