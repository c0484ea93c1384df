#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"

class Sprite;
class VOKA_UI_Theme;

// The colours in which engine speed is shown: from idle over the middle to the red line.
struct GaugeColours {
    const char* name;
    Colour low, middle, high;
};
inline constexpr GaugeColours usualGauge{"Amber", {0.95f, 0.96f, 1, 1}, {1, 0.56f, 0.1f, 1}, {1, 0.16f, 0.12f, 1}};
inline constexpr GaugeColours otherGauges[] = {
    {"Ice", {0.75f, 0.95f, 1, 1}, {0.1f, 0.68f, 1, 1}, {0.72f, 0.35f, 1, 1}},
    {"Lime", {0.62f, 0.95f, 0.5f, 1}, {0.75f, 0.95f, 0.12f, 1}, {1, 0.3f, 0.1f, 1}},
    {"Mono", {0.7f, 0.72f, 0.76f, 1}, {0.92f, 0.94f, 0.97f, 1}, {1, 1, 1, 1}},
};

Ref<Sprite> ArcPicture(const GaugeColours& colours); // 240 degrees around, with a gap at the bottom
Ref<Sprite> BarPicture(const GaugeColours& colours); // twenty cells side by side
Ref<VOKA_UI_Theme> GaugeTheme(const GaugeColours& colours);
