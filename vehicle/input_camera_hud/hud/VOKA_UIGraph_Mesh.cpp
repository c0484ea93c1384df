// What a graph draws: background, grid, one band of quads for each series.
#include "engine/math/Numbers.h"
#include "vehicle/input_camera_hud/hud/VOKA_UIGraph.h"

void VOKA_UIGraph::Build(UiMesh& mesh)
{
    const Area area = Rect().Rect();
    if (area.width <= 0 || area.height <= 0) return;
    if (backgroundColor.a > 0) mesh.Quad(area, {}, UiMesh::Pack(backgroundColor));
    if (showGrid) BuildGrid(mesh, area);
    const Vec2 range = Range();
    for (const GraphSeries& line : series)
        if (line.count >= 2) BuildSeries(mesh, area, line, range);
}

void VOKA_UIGraph::BuildGrid(UiMesh& mesh, Area area) const
{
    const uint32_t colour = UiMesh::Pack(gridColor);
    for (int i = 0; gridLinesY > 0 && i <= gridLinesY; i++)
        mesh.Quad({area.x, area.y + area.height * float(i) / float(gridLinesY) - 0.5f, area.width, 1}, {}, colour);
    for (int i = 0; gridLinesX > 0 && i <= gridLinesX; i++)
        mesh.Quad({area.x + area.width * float(i) / float(gridLinesX) - 0.5f, area.y, 1, area.height}, {}, colour);
}

Vec2 VOKA_UIGraph::Range() const
{
    if (!autoRange) return fixedRange;
    float low = infinity, high = -infinity;
    for (const GraphSeries& line : series)
        for (int i = 0; i < line.count; i++) {
            low = std::min(low, line.Sample(i));
            high = std::max(high, line.Sample(i));
        }
    if (low > high) low = high = 0; // no samples at all
    const float edge = high > low ? 0.05f * (high - low) : 0.5f;
    return {low - edge, high + edge};
}

void VOKA_UIGraph::BuildSeries(UiMesh& mesh, Area area, const GraphSeries& line, Vec2 range) const
{
    const uint32_t colour = UiMesh::Pack(line.color);
    const float height = range.y - range.x;
    Vec2 before;
    for (int i = 0; i < line.count; i++) {
        const float share = height != 0 ? Clamp01((line.Sample(i) - range.x) / height) : 0.5f;
        const Vec2 point{area.x + area.width * float(i) / float(line.count - 1), area.y + area.height * share};
        const Vec2 way = point - before;
        if (const float length = Length(way); i > 0 && length > 0.001f) {
            const Vec2 side = Vec2{-way.y, way.x} * (line.lineWidth * 0.5f / length);
            mesh.Quad({before - side, {}, colour}, {before + side, {}, colour}, {point + side, {}, colour},
                      {point - side, {}, colour});
        }
        before = point;
    }
}
