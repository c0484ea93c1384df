#include "engine/render/passes/Sky.h"

#include "engine/math/Numbers.h"
#include "engine/render/Gl.h"
#include "engine/render/GpuStore.h"
#include "engine/render/Shaders.h"
#include "engine/render/Texture.h"
#include "engine/render/passes/Pen.h"

#include <cmath>
#include <vector>

namespace {
// Smooth hills on a grid that repeats after `period` cells.
float Hills(float x, float y, int period, int seed)
{
    const int cx = int(std::floor(x)), cy = int(std::floor(y));
    const auto at = [&](int i, int j) {
        uint32_t h = uint32_t((i % period + period) % period) * 374761393u +
                     uint32_t((j % period + period) % period) * 668265263u + uint32_t(seed) * 2246822519u;
        h = (h ^ h >> 13) * 1274126177u;
        return float((h ^ h >> 16) & 0xffff) / 65535.f;
    };
    const float u = SmoothStep(0, 1, x - float(cx)), v = SmoothStep(0, 1, y - float(cy));
    return Lerp(Lerp(at(cx, cy), at(cx + 1, cy), u), Lerp(at(cx, cy + 1), at(cx + 1, cy + 1), u), v);
}

Ref<Texture> PaintSkyNoise() // red: clouds; green: roofs and trees along a street, out of focus; blue: frayed edges
{
    constexpr int size = 256;
    std::vector<uint8_t> pixels(size * size * 4, 255);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            float clouds = 0, frayed = 0, share = 0.5f;
            for (int octave = 0, cells = 6; octave < 5; ++octave, cells *= 2, share *= 0.5f) {
                const float step = float(cells) / size;
                clouds += share * Hills(float(x) * step, float(y) * step, cells, octave);
                if (octave >= 2) frayed += share * 4 * Hills(float(x) * step, float(y) * step, cells, octave + 10);
            }
            uint8_t* p = &pixels[size_t(y * size + x) * 4];
            p[0] = uint8_t(Clamp01((clouds - 0.2f) * 1.65f) * 255);
            p[1] = uint8_t(Hills(float(x) / 12.8f, float(y) / 12.8f, 20, 33) * 255);
            p[2] = uint8_t(Clamp01(frayed) * 255);
        }
    const Ref<Texture> noise = Texture::Create(size, size, pixels);
    noise->wrap = Texture::Wrap::Repeat;
    noise->mipLevels = true;
    return noise;
}
} // namespace

Sky::Sky(Pen& p) : pen(p), noise(PaintSkyNoise()) {}
Sky::~Sky() { Destroy(noise); }

uint32_t Sky::Noise() const { return GpuStore::Prepare(*noise); }

void Sky::Draw()
{
    Shaders::Use(ShaderKind::Sky);
    pen.UseTexture(unitNoiseMap, Noise());
    gl.DepthMask(GL_FALSE);
    gl.Disable(GL_CULL_FACE);
    pen.DrawWhole();
    gl.Enable(GL_CULL_FACE);
    gl.DepthMask(GL_TRUE);
}
