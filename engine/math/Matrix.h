#pragma once
// 4x4 matrices, stored by column as the graphics library reads them; points are columns.
#include "engine/math/Vec.h"

struct Matrix {
    float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}; // m[column][row]

    static Matrix Pose(Vec3 position, Quat rotation, Vec3 scale = Vec3::One());
    // Seen from a camera that looks along +z; depth runs from -1 (near) to 1 (far).
    static Matrix Perspective(float verticalDegrees, float aspect, float near, float far);
    static Matrix Orthographic(float left, float right, float bottom, float top, float near, float far);

    Vec3 Point(Vec3 p) const;     // with translation, no division
    Vec3 Direction(Vec3 v) const; // without translation
    Vec4 Clip(Vec3 p) const;      // the full product with w = 1
    Vec3 Column(int c) const { return {m[c][0], m[c][1], m[c][2]}; }
};

Matrix operator*(const Matrix& a, const Matrix& b); // b first, then a
Matrix Inverse(const Matrix& a);                    // all zero when there is none
