#pragma once
// Small pictures for the screens, worked out once from plain shapes. A shape tells how far a place lies from its edge,
// negative inside. The picture reaches from -1 to 1, y up.
#include "engine/core/Object.h"
#include "engine/math/Numbers.h"
#include <string_view>
#include <vector>

class Sprite;

namespace shape {
inline float Circle(Vec2 p, Vec2 centre, float radius) { return Length(p - centre) - radius; }
inline float Ring(Vec2 p, Vec2 centre, float radius, float width)
{
    return std::fabs(Length(p - centre) - radius) - width / 2;
}
float Line(Vec2 p, Vec2 a, Vec2 b, float width); // with round ends
float Rounded(Vec2 p, Vec2 centre, Vec2 half, float corner = 0);
float Triangle(Vec2 p, Vec2 a, Vec2 b, Vec2 c);
float Text(Vec2 p, std::string_view letters, Vec2 centre, float height, float width); // capitals and digits, in strokes
} // namespace shape

class Drawing {
public:
    explicit Drawing(int size = 96) : size(size), coverage(size_t(size) * size_t(size)) {}

    template<class Shape> Drawing& Add(Shape&& shape, float strength = 1)
    {
        return Each(shape, [=](float& c, float inside) { c = std::max(c, inside * strength); });
    }
    template<class Shape> Drawing& Cut(Shape&& shape)
    {
        return Each(shape, [](float& c, float inside) { c *= 1 - inside; });
    }
    Ref<Sprite> Finish() const; // white, takes the image's colour

private:
    template<class Shape, class Paint> Drawing& Each(Shape&& shape, Paint&& paint)
    {
        const float pixel = 2 / float(size);
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++) {
                const Vec2 p{(float(x) + 0.5f) * pixel - 1, (float(y) + 0.5f) * pixel - 1};
                const float inside = Clamp01(0.5f - shape(p) / pixel);
                if (inside > 0) paint(coverage[size_t(y) * size_t(size) + size_t(x)], inside);
            }
        return *this;
    }

    int size;
    std::vector<float> coverage;
};
