#include "engine/render/Camera.h"

#include "engine/math/Matrix.h"
#include "engine/render/CameraView.h"
#include "engine/render/Render.h"
#include "engine/render/RenderList.h"
#include "engine/render/Texture.h"

#include <algorithm>

void Camera::Enabled() { RenderList::cameras.push_back(this); }
void Camera::Disabled() { std::erase(RenderList::cameras, this); }

Ref<Camera> Camera::Main()
{
    Camera* first = nullptr;
    for (Camera* camera : RenderList::cameras)
        if (camera->node->tag == "MainCamera" && (!first || camera->CreationNumber() < first->CreationNumber()))
            first = camera;
    return first;
}

void Camera::CopySettings(const Camera& other) { CopyFields(this, &other, Class().Fields(other)); }

Vec2 Camera::TargetSize() const
{
    if (target) return {float(target->Width()), float(target->Height())};
    return {float(std::max(Render::Width(), 1)), float(std::max(Render::Height(), 1))};
}

float Camera::Aspect() const
{
    const Vec2 size = TargetSize();
    return size.x / size.y;
}

CameraView CameraView::Of(const Camera& camera, float aspect)
{
    CameraView view;
    const Quat turn = camera.node->Rotation();
    view.position = camera.node->Position();
    view.right = turn * Vec3::Right(), view.up = turn * Vec3::Up(), view.forward = turn * Vec3::Forward();
    view.near = std::max(camera.nearPlane, 0.001f);
    view.far = std::max(camera.farPlane, view.near * 1.01f);
    view.orthographic = camera.orthographic;
    const float fieldOfView = Clamp(camera.fieldOfView, 5.f, 179.f);
    if (camera.orthographic) {
        const float h = std::max(camera.orthographicSize, 0.001f), w = h * aspect;
        view.halfWidth = w, view.halfHeight = h;
        view.projection = Matrix::Orthographic(-w, w, -h, h, view.near, view.far);
    } else {
        view.halfHeight = std::tan(fieldOfView * 0.5f * degreesToRadians);
        view.halfWidth = view.halfHeight * aspect;
        view.projection = Matrix::Perspective(fieldOfView, aspect, view.near, view.far);
    }
    Matrix toCamera;
    const Vec3 axes[] = {view.right, view.up, view.forward};
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) toCamera.m[column][row] = axes[row][column];
        toCamera.m[3][row] = -Dot(axes[row], view.position);
    }
    view.whole = view.projection * toCamera;
    view.planes = ViewPlanes::Of(view.whole);
    return view;
}

Vec3 Camera::WorldToScreen(Vec3 point) const
{
    const Vec2 size = TargetSize();
    const CameraView view = CameraView::Of(*this, size.x / size.y);
    const float depth = Dot(point - view.position, view.forward);
    const Vec4 clip = view.whole.Clip(point);
    const float w = std::fabs(clip.w) > 1e-6f ? clip.w : 1e-6f;
    return {(clip.x / w * 0.5f + 0.5f) * size.x, (clip.y / w * 0.5f + 0.5f) * size.y, depth};
}

Vec3 Camera::ScreenToWorld(Vec3 pixel) const
{
    const Vec2 size = TargetSize();
    const CameraView view = CameraView::Of(*this, size.x / size.y);
    const float x = (pixel.x / size.x * 2 - 1) * view.halfWidth, y = (pixel.y / size.y * 2 - 1) * view.halfHeight;
    const float spread = orthographic ? 1 : pixel.z;
    return view.position + view.forward * pixel.z + (view.right * x + view.up * y) * spread;
}

ViewPlanes Camera::Planes() const { return CameraView::Of(*this, Aspect()).planes; }
