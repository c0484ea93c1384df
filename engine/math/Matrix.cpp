#include "engine/math/Matrix.h"

Matrix Matrix::Pose(Vec3 position, Quat rotation, Vec3 scale)
{
    const Vec3 r = rotation * Vec3{scale.x, 0, 0}, u = rotation * Vec3{0, scale.y, 0},
               f = rotation * Vec3{0, 0, scale.z};
    return {{{r.x, r.y, r.z, 0}, {u.x, u.y, u.z, 0}, {f.x, f.y, f.z, 0}, {position.x, position.y, position.z, 1}}};
}

Matrix Matrix::Perspective(float verticalDegrees, float aspect, float near, float far)
{
    const float focal = 1.f / std::tan(verticalDegrees * degreesToRadians * 0.5f);
    const float depth = far - near;
    return {{{focal / aspect, 0, 0, 0},
             {0, focal, 0, 0},
             {0, 0, (far + near) / depth, 1},
             {0, 0, -2.f * far * near / depth, 0}}};
}

Matrix Matrix::Orthographic(float left, float right, float bottom, float top, float near, float far)
{
    return {{{2.f / (right - left), 0, 0, 0},
             {0, 2.f / (top - bottom), 0, 0},
             {0, 0, 2.f / (far - near), 0},
             {-(right + left) / (right - left), -(top + bottom) / (top - bottom), -(far + near) / (far - near), 1}}};
}

Vec3 Matrix::Direction(Vec3 v) const { return Column(0) * v.x + Column(1) * v.y + Column(2) * v.z; }

Vec3 Matrix::Point(Vec3 p) const { return Direction(p) + Column(3); }

Vec4 Matrix::Clip(Vec3 p) const
{
    const Vec3 xyz = Point(p);
    return {xyz.x, xyz.y, xyz.z, m[0][3] * p.x + m[1][3] * p.y + m[2][3] * p.z + m[3][3]};
}

Matrix operator*(const Matrix& a, const Matrix& b)
{
    Matrix result;
    for (int column = 0; column < 4; column++) {
        for (int row = 0; row < 4; row++) {
            float sum = 0;
            for (int i = 0; i < 4; i++) sum += a.m[i][row] * b.m[column][i];
            result.m[column][row] = sum;
        }
    }
    return result;
}

Matrix Inverse(const Matrix& a)
{
    // Gauss-Jordan with the largest pivot, in double: poses kilometres away keep their millimetres.
    double left[4][4], right[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    for (int row = 0; row < 4; row++)
        for (int column = 0; column < 4; column++) left[row][column] = a.m[column][row];
    for (int step = 0; step < 4; step++) {
        int best = step;
        for (int row = step + 1; row < 4; row++)
            if (std::fabs(left[row][step]) > std::fabs(left[best][step])) best = row;
        const double pivot = left[best][step];
        if (pivot == 0) return {{{0}, {0}, {0}, {0}}};
        for (int i = 0; i < 4; i++) {
            std::swap(left[step][i], left[best][i]);
            std::swap(right[step][i], right[best][i]);
            left[step][i] /= pivot;
            right[step][i] /= pivot;
        }
        for (int row = 0; row < 4; row++) {
            const double factor = left[row][step];
            if (row == step || factor == 0) continue;
            for (int i = 0; i < 4; i++) {
                left[row][i] -= factor * left[step][i];
                right[row][i] -= factor * right[step][i];
            }
        }
    }
    Matrix result;
    for (int row = 0; row < 4; row++)
        for (int column = 0; column < 4; column++) result.m[column][row] = static_cast<float>(right[row][column]);
    return result;
}
