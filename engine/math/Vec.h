#pragma once
// Vectors, rotations and colours. Left-handed axes: x right, y up, z forward; positive yaw turns right.
// These types have no == on purpose: write Same (within 1e-5) or Identical (bit for bit).
#include <cmath>
#include <cstdint>
#include <cstring>

inline constexpr float pi = 3.14159265358979323846f;
inline constexpr float degreesToRadians = pi / 180.f;
inline constexpr float radiansToDegrees = 180.f / pi;

struct Vec2 {
    float x = 0, y = 0;
};

struct Vec3 {
    float x = 0, y = 0, z = 0;

    float& operator[](int axis) { return (&x)[axis]; }
    float operator[](int axis) const { return (&x)[axis]; }

    static constexpr Vec3 Right() { return {1, 0, 0}; }
    static constexpr Vec3 Up() { return {0, 1, 0}; }
    static constexpr Vec3 Forward() { return {0, 0, 1}; }
    static constexpr Vec3 One() { return {1, 1, 1}; }
};
static_assert(sizeof(Vec3) == 12);

struct Vec4 {
    float x = 0, y = 0, z = 0, w = 0;
};

struct Quat {
    float x = 0, y = 0, z = 0, w = 1;
};

struct Colour {
    float r = 1, g = 1, b = 1, a = 1; // never clamped in storage
};

struct Area { // a rectangle in two dimensions
    float x = 0, y = 0, width = 0, height = 0;
    bool Contains(Vec2 p) const { return p.x >= x && p.y >= y && p.x < x + width && p.y < y + height; }
    Area Within(Area b) const // what both cover; without width or height when they do not meet
    {
        const float left = x > b.x ? x : b.x, bottom = y > b.y ? y : b.y;
        const float right = x + width < b.x + b.width ? x + width : b.x + b.width;
        const float top = y + height < b.y + b.height ? y + height : b.y + b.height;
        return {left, bottom, right > left ? right - left : 0, top > bottom ? top - bottom : 0};
    }
};

constexpr Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vec2 operator-(Vec2 a) { return {-a.x, -a.y}; }
constexpr Vec2 operator*(Vec2 a, float s) { return {a.x * s, a.y * s}; }
constexpr Vec2 operator*(float s, Vec2 a) { return {a.x * s, a.y * s}; }
constexpr Vec2 operator/(Vec2 a, float s) { return {a.x / s, a.y / s}; }
constexpr Vec2& operator+=(Vec2& a, Vec2 b) { return a = a + b; }
constexpr Vec2& operator-=(Vec2& a, Vec2 b) { return a = a - b; }
constexpr Vec2& operator*=(Vec2& a, float s) { return a = a * s; }
constexpr float Dot(Vec2 a, Vec2 b) { return a.x * b.x + a.y * b.y; }
inline float Length(Vec2 a) { return std::sqrt(Dot(a, a)); }

constexpr Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vec3 operator-(Vec3 a) { return {-a.x, -a.y, -a.z}; }
constexpr Vec3 operator*(Vec3 a, float s) { return {a.x * s, a.y * s, a.z * s}; }
constexpr Vec3 operator*(float s, Vec3 a) { return {a.x * s, a.y * s, a.z * s}; }
constexpr Vec3 operator/(Vec3 a, float s) { return {a.x / s, a.y / s, a.z / s}; }
constexpr Vec3& operator+=(Vec3& a, Vec3 b) { return a = a + b; }
constexpr Vec3& operator-=(Vec3& a, Vec3 b) { return a = a - b; }
constexpr Vec3& operator*=(Vec3& a, float s) { return a = a * s; }
constexpr Vec3& operator/=(Vec3& a, float s) { return a = a / s; }
constexpr Vec3 Scaled(Vec3 a, Vec3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; } // axis by axis
constexpr float Dot(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Vec3 Cross(Vec3 a, Vec3 b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
constexpr float LengthSquared(Vec3 a) { return Dot(a, a); }
inline float Length(Vec3 a) { return std::sqrt(Dot(a, a)); }
inline float Distance(Vec3 a, Vec3 b) { return Length(a - b); }
inline Vec3 Normalized(Vec3 a) // zero when the length is 1e-5 or less
{
    const float length = Length(a);
    return length > 1e-5f ? a / length : Vec3{};
}
constexpr bool IsZero(Vec3 a) { return LengthSquared(a) < 1e-10f; }
constexpr bool Same(Vec3 a, Vec3 b) { return LengthSquared(a - b) < 1e-5f * 1e-5f; }
inline bool Identical(Vec3 a, Vec3 b) { return std::memcmp(&a, &b, sizeof a) == 0; }
inline bool IsFinite(Vec3 a) { return std::isfinite(a.x) && std::isfinite(a.y) && std::isfinite(a.z); }

constexpr Colour operator*(Colour c, float s) { return {c.r * s, c.g * s, c.b * s, c.a * s}; }
constexpr Colour operator*(Colour a, Colour b) { return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a}; }
constexpr Colour operator+(Colour a, Colour b) { return {a.r + b.r, a.g + b.g, a.b + b.b, a.a + b.a}; }
constexpr bool Same(Colour a, Colour b)
{
    const Colour d{a.r - b.r, a.g - b.g, a.b - b.b, a.a - b.a};
    return d.r * d.r + d.g * d.g + d.b * d.b + d.a * d.a < 1e-5f * 1e-5f;
}

// a * b turns by b first, then by a.
constexpr Quat operator*(Quat a, Quat b)
{
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
constexpr Vec3 operator*(Quat q, Vec3 v)
{
    const Vec3 u{q.x, q.y, q.z};
    const Vec3 t = Cross(u, v) * 2.f;
    return v + t * q.w + Cross(u, t);
}
constexpr float Dot(Quat a, Quat b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
constexpr Quat Conjugate(Quat q) { return {-q.x, -q.y, -q.z, q.w}; } // the inverse of a unit rotation
constexpr bool IsIdentity(Quat q) { return q.w > 0.999999f; }
inline bool Identical(Quat a, Quat b) { return std::memcmp(&a, &b, sizeof a) == 0; }
inline bool IsFinite(Quat a)
{
    return std::isfinite(a.x) && std::isfinite(a.y) && std::isfinite(a.z) && std::isfinite(a.w);
}
inline Quat Normalized(Quat q)
{
    const float length = std::sqrt(Dot(q, q));
    return length > 0 && std::isfinite(length) ? Quat{q.x / length, q.y / length, q.z / length, q.w / length} : Quat{};
}
