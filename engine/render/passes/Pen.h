#pragma once
// What all passes draw with: it binds a picture only where it is not bound yet, and counts what is drawn.
#include "engine/render/Material.h"
#include "engine/render/Render.h"
#include "engine/render/Shaders.h"
#include "engine/render/passes/GlObjects.h"
#include <array>

class Pen {
public:
    Pen();
    void Forget(); // others have bound theirs since
    void UseTexture(int unit, uint32_t texture);
    void SetBlend(Blend);
    void DrawWhole(); // one triangle over the picture
    void Count(int corners);
    void WarmUp(ShaderKind, int variant, uint32_t indexType, size_t offset); // after its first triangles were drawn

    Render::FrameFigures figures;

private:
    std::array<uint32_t, unitCount> textures{};
    CornerArray whole;
};
