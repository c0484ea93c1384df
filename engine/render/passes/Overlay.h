#pragma once
// The interface, drawn over a finished picture.
#include "engine/math/Vec.h"
#include "engine/render/passes/GlObjects.h"

class Pen;
class UiMesh;

class Overlay {
public:
    explicit Overlay(Pen&);
    // `scale` pixels of the picture for each of the screen, `offset` in such pixels.
    void Begin(uint32_t framebuffer, int width, int height, float scale, Vec2 offset);
    void Draw(const UiMesh&, uint32_t texture, Area clip);

private:
    void Clip(Area);

    Pen& pen;
    CornerArray array;
    float width = 1, height = 1, scale = 1;
    Vec2 offset;
};
