#pragma once
#include "engine/math/Box.h"
#include "engine/math/Matrix.h"

class Camera;

// A camera's pose and lens, worked out for one drawing.
struct CameraView {
    Vec3 position, right, up, forward;
    float near = 0.3f, far = 1000;
    float halfWidth = 1, halfHeight = 1; // of the picture: at 1 m, or in metres when orthographic
    bool orthographic = false;
    Matrix projection, whole; // whole = projection and view
    ViewPlanes planes;

    static CameraView Of(const Camera&, float aspect);
};
