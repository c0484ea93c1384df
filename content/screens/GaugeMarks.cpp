#include "content/screens/GaugeMarks.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Looks.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_ModernDashboard.h"

void GaugeMarks::AfterFrame()
{
    if (dashboard && dashboard->resolvedFromMaxRPM != builtFor) MarkChanged();
}

void GaugeMarks::Line(UiMesh& mesh, Vec2 from, Vec2 to, float lineWidth, Colour c) const
{
    const Ref<Canvas> canvas = Rect().GetCanvas();
    const float density = canvas ? canvas->Scale() * Rect().node->Scale().x : 1;
    const float pixel = 1 / std::max(density, 0.1f); // an edge fades over one
    const Vec2 way = (to - from) / std::max(Length(to - from), 1e-6f), side{-way.y, way.x};
    const uint32_t full = UiMesh::Pack(c), clear = full & 0xffffff;
    const float in = std::max(lineWidth / 2 - pixel / 2, 0.f), out = lineWidth / 2 + pixel / 2;
    const float across[] = {-out, -in, in, out};
    const uint32_t colours[] = {clear, full, full, clear};
    for (int i = 0; i < 3; i++)
        mesh.Quad({from + side * across[i], {}, colours[i]}, {to + side * across[i], {}, colours[i]},
                  {to + side * across[i + 1], {}, colours[i + 1]}, {from + side * across[i + 1], {}, colours[i + 1]});
}

void GaugeMarks::Build(UiMesh& mesh)
{
    if (!dashboard || dashboard->resolvedFromMaxRPM <= 0) return;
    constexpr float redFrom = 0.88f; // of the highest engine speed
    builtFor = dashboard->resolvedFromMaxRPM;
    const VOKA_GaugeScale scale = VOKA_GaugeScale::For(builtFor);
    const float red = builtFor * redFrom / scale.fullScale;
    const auto direction = [](float share) {
        const float angle = (210 - 240 * share) * degreesToRadians;
        return Vec2{std::cos(angle), std::sin(angle)};
    };
    const int between = scale.divisions > 8 ? 2 : 5, count = scale.divisions * between;
    for (int i = 0; i <= count; i++) {
        const float share = float(i) / float(count);
        const Vec2 out = direction(share);
        const bool numbered = i % between == 0;
        Line(mesh, out * (radius - (numbered ? longLine : shortLine)), out * radius, numbered ? width : width * 0.6f,
             share >= red ? looks::bad
             : numbered   ? colour
                          : colour * Colour{1, 1, 1, 0.6f});
    }
    if (redWidth <= 0) return;
    constexpr int steps = 16;
    const float middle = radius + redWidth * 1.4f;
    for (int i = 0; i < steps; i++)
        Line(mesh, direction(red + (1 - red) * float(i) / steps) * middle,
             direction(red + (1 - red) * float(i + 1) / steps) * middle, redWidth, looks::bad);
}
