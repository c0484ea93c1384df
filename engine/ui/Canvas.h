#pragma once
// The root of a tree of rectangles: over the whole screen, or in the world at its node.
#include "engine/ui/UiRect.h"

class Camera;

enum class CanvasKind : uint8_t { Overlay, World };

class Canvas : public Component {
public:
    CanvasKind kind = CanvasKind::Overlay;
    int order = 0;                      // higher ones on top, equal ones in tree order
    bool scaleWithScreen = true;        // else one unit is one pixel
    Vec2 referenceSize{1920, 1080};     // units that the screen shows at scale 1
    float match = 0.5f;                 // 0 follows the width, 1 the height

    float Scale() const;                // pixels per unit of an overlay
};

// In pixels of the screen. On an overlay, world positions are pixels already: hand in no camera.
Vec2 ScreenPoint(Vec3 world, Ref<Camera> camera);
// The point in the rectangle's own space; false when the camera looks past its plane.
bool PointIn(const UiRect&, Vec2 screenPoint, Ref<Camera> camera, Vec2& out);
