#include "engine/render/Trail.h"

#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/render/Painter.h"
#include "engine/render/Texture.h"

Box Trail::WorldBounds() const
{
    Box box = Box::Around(node->Position(), {});
    for (const Point& p : points) box.Include(p.position);
    box.Grow(width / 2);
    return box;
}

Box Trail::LocalBounds() const
{
    Box box = Box::Around({}, {});
    for (const Point& p : points) box.Include(node->PointToLocal(p.position));
    return box;
}

void Trail::AfterFrame()
{
    size_t old = 0;
    while (old < points.size() && points[old].born + time < Clock::time) ++old;
    points.erase(points.begin(), points.begin() + ptrdiff_t(old));
    const Vec3 here = node->Position();
    if (points.empty() || Distance(points.back().position, here) >= minDistance) points.push_back({here, Clock::time});
}

void Trail::Disabled()
{
    points.clear();
    Renderer::Disabled();
}

void Trail::Paint(Painter& painter)
{
    if (points.size() < 2) return;
    painter.Begin(Texture::White(), Blend::Alpha);
    Vec3 side, before;
    uint32_t colourBefore = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vec3 at = points[i].position,
                   way = i + 1 < points.size() ? points[i + 1].position - at : at - points[i - 1].position;
        const Vec3 across = Normalized(Cross(way, at - painter.CameraPosition())) * (width / 2);
        const float age = time > 0 ? float(Clock::time - points[i].born) / time : 1;
        const uint32_t packed = UiMesh::Pack({colour.r, colour.g, colour.b, colour.a * (1 - age)});
        if (i > 0)
            painter.Quad({{before - side, {0, 0}, colourBefore},
                          {before + side, {0, 1}, colourBefore},
                          {at + across, {1, 1}, packed},
                          {at - across, {1, 0}, packed}});
        before = at, side = across, colourBefore = packed;
    }
}
