#include "probes/vehicle/benches/ESPGraphs.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/render/Texture.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

void ESPGraphs::MakeRing(int graphCapacity)
{
    graphBuffer.assign(static_cast<size_t>(std::max(100, graphCapacity)), {});
    graphHead = graphCount = 0;
}

void ESPGraphs::PushGraphSample(const ESPSample& s)
{
    if (graphBuffer.empty()) return;
    const int length = static_cast<int>(graphBuffer.size());
    graphBuffer[static_cast<size_t>(graphHead)] = s;
    graphHead = (graphHead + 1) % length;
    graphCount = std::min(graphCount + 1, length);
}

ESPSample ESPGraphs::GetGraphSample(int indexFromOldest) const
{
    if (graphCount == 0) return {.activeWheelIndex = 0};
    const int length = static_cast<int>(graphBuffer.size());
    return graphBuffer[static_cast<size_t>((graphHead + length - graphCount + indexFromOldest) % length)];
}

void ESPGraphs::InitGraphTextures()
{
    for (Ref<Texture>* texture : {&graphYawTex, &graphSideslipTex, &graphEngagementTex, &graphBrakeTex}) {
        *texture = Texture::Create(GraphW, GraphH);
        (*texture)->filter = Texture::Filter::Point;
    }
}

void ESPGraphs::DestroyGraphTextures()
{
    for (const Ref<Texture>& texture : {graphYawTex, graphSideslipTex, graphEngagementTex, graphBrakeTex})
        if (texture) Destroy(texture);
}

void ESPGraphs::UpdateGraphTextures()
{
    if (!graphYawTex || graphCount == 0) return;
    constexpr Pixel background{15, 15, 20, 230}, zero{51, 51, 64, 255};
    for (Pixels* pixels : {&yaw, &side, &engagement, &brake})
        pixels->assign(static_cast<size_t>(GraphW) * GraphH, background);
    for (Pixels* pixels : {&yaw, &side}) DrawLine(*pixels, 0, GraphH / 2, GraphW - 1, GraphH / 2, zero);

    const int steps = graphCount - 1;
    for (int i = 0; i < steps; i++)
        PaintStep(GetGraphSample(i), GetGraphSample(i + 1), i * (GraphW - 1) / steps, (i + 1) * (GraphW - 1) / steps);

    const auto upload = [](const Ref<Texture>& texture, const Pixels& pixels) {
        if (texture) texture->SetPixels({pixels.data()->data(), pixels.size() * sizeof(Pixel)});
    };
    upload(graphYawTex, yaw);
    upload(graphSideslipTex, side);
    upload(graphEngagementTex, engagement);
    upload(graphBrakeTex, brake);
}

void ESPGraphs::PaintStep(const ESPSample& a, const ESPSample& b, int x0, int x1)
{
    const auto curve = [&](Pixels& pixels, float ESPSample::*value, float scale, Pixel colour) {
        DrawLine(pixels, x0, SignedToY(a.*value, scale), x1, SignedToY(b.*value, scale), colour);
    };
    curve(yaw, &ESPSample::yawActualDegS, 80, {255, 242, 51, 255});     // yellow
    curve(yaw, &ESPSample::yawRefDegS, 80, {255, 128, 26, 255});        // orange
    curve(yaw, &ESPSample::yawErrorDegS, 80, {255, 51, 51, 255});       // red
    curve(side, &ESPSample::sideslipDeg, 30, {51, 230, 242, 255});      // cyan
    curve(side, &ESPSample::sideslipRateDegS, 60, {242, 51, 242, 255}); // magenta

    if (b.espEngaged) FillColumn(engagement, x1, 5, 13, {77, 255, 77, 255});                     // green
    if (b.espIndicator) FillColumn(engagement, x1, 23, 31, {255, 153, 26, 255});                 // orange
    if (b.espEngaged && b.isOversteer) FillColumn(engagement, x1, 41, 49, {102, 128, 255, 255}); // blue

    DrawLine(brake, x0, UnsignedToY(a.maxBrakeNm, 4000), x1, UnsignedToY(b.maxBrakeNm, 4000),
             {255, 77, 77, 255}); // red
}

int ESPGraphs::SignedToY(float v, float scale)
{
    const float r = Clamp(v / scale, -1.f, 1.f);
    return Clamp(FloorToInt(r * GraphH * 0.45f + GraphH * 0.5f), 0, GraphH - 1);
}

int ESPGraphs::UnsignedToY(float v, float scale) { return FloorToInt(Clamp01(v / scale) * (GraphH - 1)); }

void ESPGraphs::DrawLine(Pixels& pixels, int x0, int y0, int x1, int y1, Pixel colour)
{
    const int dx = std::abs(x1 - x0), dy = std::abs(y1 - y0);
    const int sx = x1 > x0 ? 1 : -1, sy = y1 > y0 ? 1 : -1;
    for (int error = dx - dy;;) {
        if (x0 >= 0 && x0 < GraphW && y0 >= 0 && y0 < GraphH) pixels[static_cast<size_t>(y0 * GraphW + x0)] = colour;
        if (x0 == x1 && y0 == y1) return;
        const int twice = 2 * error;
        if (twice >= -dy) error -= dy, x0 += sx;
        if (twice <= dx) error += dx, y0 += sy;
    }
}

void ESPGraphs::FillColumn(Pixels& pixels, int x, int y0, int y1, Pixel colour)
{
    if (x < 0 || x >= GraphW) return;
    const int top = Clamp(std::max(y0, y1), 0, GraphH - 1);
    for (int y = Clamp(std::min(y0, y1), 0, GraphH - 1); y <= top; y++)
        pixels[static_cast<size_t>(y * GraphW + x)] = colour;
}
