// The rings of samples.
#include "vehicle/input_camera_hud/hud/VOKA_UIGraph.h"
#include "engine/math/Numbers.h"

float VOKA_UIGraph::GraphSeries::Sample(int i) const
{
    const int slots = int(samples.size());
    return samples[size_t(((head - count + i) % slots + slots) % slots)];
}

void VOKA_UIGraph::Append(GraphSeries& to, float value)
{
    if (int(to.samples.size()) != Slots()) {
        to.samples.assign(size_t(Slots()), 0);
        to.head = to.count = 0;
    }
    to.samples[size_t(to.head)] = value;
    to.head = (to.head + 1) % Slots();
    to.count = std::min(to.count + 1, Slots());
}

void VOKA_UIGraph::PushSample(int seriesIndex, float value)
{
    if (seriesIndex < 0 || seriesIndex >= int(series.size())) return;
    Append(series[size_t(seriesIndex)], value);
    _dirty = true;
}

void VOKA_UIGraph::PushSamples(std::span<const float> values)
{
    for (size_t i = 0; i < std::min(values.size(), series.size()); i++) Append(series[i], values[i]);
    _dirty = true;
}

void VOKA_UIGraph::SetStaticCurve(int seriesIndex, const Curve& curve, float xMin, float xMax, int resolution)
{
    if (seriesIndex < 0 || seriesIndex >= int(series.size()) || curve.keys.empty()) return;
    resolution = std::max(resolution, 2);
    maxSamples = std::max(maxSamples, resolution);
    GraphSeries& line = series[size_t(seriesIndex)];
    line.samples.assign(size_t(maxSamples), 0);
    for (int i = 0; i < resolution; i++)
        line.samples[size_t(i)] = curve.At(Lerp(xMin, xMax, float(i) / float(resolution - 1)));
    line.count = resolution;
    line.head = resolution % maxSamples;
    _dirty = true;
}

void VOKA_UIGraph::Clear()
{
    for (GraphSeries& line : series) {
        line.head = line.count = 0;
        std::fill(line.samples.begin(), line.samples.end(), 0.f);
    }
    _dirty = true;
}

void VOKA_UIGraph::AfterFrame()
{
    if (std::exchange(_dirty, false)) MarkChanged();
}
