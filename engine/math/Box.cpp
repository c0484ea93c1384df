#include "engine/math/Box.h"

#include "engine/math/Matrix.h"

void Box::Grow(float margin)
{
    if (IsEmpty()) return;
    min -= Vec3::One() * margin;
    max += Vec3::One() * margin;
}

bool Box::Contains(Vec3 p) const
{
    return p.x >= min.x && p.y >= min.y && p.z >= min.z && p.x <= max.x && p.y <= max.y && p.z <= max.z;
}

bool Box::Touches(const Box& other) const
{
    return min.x <= other.max.x && max.x >= other.min.x && min.y <= other.max.y && max.y >= other.min.y &&
           min.z <= other.max.z && max.z >= other.min.z;
}

static Vec3 Absolute(Vec3 v) { return {std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)}; }

Box Box::Moved(const Matrix& pose) const
{
    if (IsEmpty()) return *this;
    const Vec3 extents = Extents();
    const Vec3 reach = Absolute(pose.Column(0)) * extents.x + Absolute(pose.Column(1)) * extents.y +
                       Absolute(pose.Column(2)) * extents.z;
    const Vec3 centre = pose.Point(Centre());
    return {centre - reach, centre + reach};
}

ViewPlanes ViewPlanes::Of(const Matrix& clip)
{
    const auto row = [&](int r) { return Vec4{clip.m[0][r], clip.m[1][r], clip.m[2][r], clip.m[3][r]}; };
    const Vec4 w = row(3);
    ViewPlanes view;
    for (int axis = 0; axis < 3; axis++) {
        const Vec4 a = row(axis);
        view.planes[axis * 2] = {w.x + a.x, w.y + a.y, w.z + a.z, w.w + a.w};
        view.planes[axis * 2 + 1] = {w.x - a.x, w.y - a.y, w.z - a.z, w.w - a.w};
    }
    return view;
}

bool ViewPlanes::Outside(const Box& box) const
{
    if (box.IsEmpty()) return true;
    for (const Vec4& p : planes) {
        const Vec3 foremost{p.x > 0 ? box.max.x : box.min.x, p.y > 0 ? box.max.y : box.min.y,
                            p.z > 0 ? box.max.z : box.min.z};
        if (Dot(foremost, Vec3{p.x, p.y, p.z}) + p.w < 0) return true;
    }
    return false;
}
