#pragma once
#include "engine/core/Object.h"
#include <vector>

class Node;
class UiRect;

// The numbers around a gauge: even steps up to the first one that reaches the maximum.
struct VOKA_GaugeScale {
    float step = 1000; // RPM from mark to mark
    int divisions = 8;
    float fullScale = 8000; // RPM

    static VOKA_GaugeScale For(float maximum);
};

// The marks of one gauge. Content builds one or more; the others are copies.
struct VOKA_GaugeTicks {
    std::vector<Ref<UiRect>> pool;
    float radius = -1; // of their circle, measured once

    // authored: may be empty; then the marks are the style root's children "Tick_0", "Tick_1" and so on.
    void Layout(const std::vector<Ref<UiRect>>& authored, Ref<Node> styleRoot, Ref<UiRect> pivot,
                const VOKA_GaugeScale& scale);

private:
    void Collect(const std::vector<Ref<UiRect>>& authored, Ref<Node> styleRoot, const UiRect& pivot);
    bool collected = false;
};
