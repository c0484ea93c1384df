#pragma once
#include "engine/math/Curve.h"
#include "engine/ui/Graphic.h"
#include <span>
#include <string>
#include <vector>

// Line graphs that scroll: each series is a ring of samples, drawn across the whole width.
class VOKA_UIGraph : public Graphic {
public:
    struct GraphSeries {
        std::string label = "Series";
        Colour color{0, 1, 0, 1};
        float lineWidth = 1.5f; // units

        std::vector<float> samples;
        int head = 0, count = 0; // slot of the next sample; how many are valid

        float Sample(int i) const; // 0 the oldest

        FIELDS(void, label, color, lineWidth)
    };

    int maxSamples = 256;
    bool autoRange = true;
    Vec2 fixedRange{0, 1}; // lowest, highest; without autoRange
    bool showGrid = true;
    Colour gridColor{1, 1, 1, 0.1f};
    int gridLinesX = 4, gridLinesY = 4;
    Colour backgroundColor{0, 0, 0, 0.5f};
    std::vector<GraphSeries> series;
    bool _dirty = false;

    void PushSample(int seriesIndex, float value);
    void PushSamples(std::span<const float> values); // one for each series
    void SetStaticCurve(int seriesIndex, const Curve& curve, float xMin, float xMax, int resolution);
    void Clear();

    void AfterFrame() override;
    void Build(UiMesh& mesh) override;

    FIELDS(Graphic, maxSamples, autoRange, fixedRange, showGrid, gridColor, gridLinesX, gridLinesY, backgroundColor,
           series)

private:
    int Slots() const { return maxSamples < 1 ? 1 : maxSamples; }
    void Append(GraphSeries& to, float value);
    Vec2 Range() const; // lowest, highest
    void BuildGrid(UiMesh& mesh, Area area) const;
    void BuildSeries(UiMesh& mesh, Area area, const GraphSeries& line, Vec2 range) const;
};
