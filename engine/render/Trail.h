#pragma once
#include "engine/render/Renderer.h"

// A ribbon behind a moving node. Bounds of cars leave it out by its exact class.
class Trail : public Renderer {
public:
    float time = 1;           // s, how long the ribbon stays
    float width = 0.1f;       // m
    float minDistance = 0.1f; // m between two points
    Colour colour;

    Box LocalBounds() const override;
    Box WorldBounds() const override;
    void Paint(Painter&) override;
    void AfterFrame() override;
    void Disabled() override;

    FIELDS(Renderer, time, width, minDistance, colour)

private:
    struct Point {
        Vec3 position;
        double born = 0;
    };
    std::vector<Point> points;
};
