#include "engine/math/Numbers.h"

static int Saturate(double x)
{
    if (std::isnan(x)) return 0;
    return static_cast<int>(std::clamp(x, -2147483648.0, 2147483647.0));
}

int RoundToInt(double x) { return Saturate(std::nearbyint(x)); }

int TruncToInt(double x) { return Saturate(x); }

int AddSaturated(int a, int b)
{
    const int64_t sum = int64_t{a} + b;
    return static_cast<int>(std::clamp<int64_t>(sum, INT32_MIN, INT32_MAX));
}

template<class V> static V StepTowards(V x, V target, float step)
{
    const V way = target - x;
    const float distance = Length(way);
    return distance <= step || distance == 0 ? target : x + way / distance * step;
}

Vec2 MoveTowards(Vec2 x, Vec2 target, float step) { return StepTowards(x, target, step); }

Vec3 MoveTowards(Vec3 x, Vec3 target, float step) { return StepTowards(x, target, step); }

static float Dot(float a, float b) { return a * b; }

template<class V> static V Damp(V current, V target, V& velocity, float smoothTime, float dt)
{
    if (dt == 0) return current;
    const float w = 2.f / std::max(smoothTime, 0.0001f);
    const float x = w * dt;
    const float decay = 1.f / (1.f + x + 0.48f * x * x + 0.235f * x * x * x);
    const V d = current - target;
    const V t = (velocity + d * w) * dt;
    velocity = (velocity - t * w) * decay;
    const V result = target + (d + t) * decay;
    if (Dot(target - current, result - target) <= 0) return result;
    velocity = V{};
    return target;
}

float SmoothDamp(float current, float target, float& velocity, float smoothTime, float dt)
{
    return Damp(current, target, velocity, smoothTime, dt);
}

float SmoothDampAngle(float current, float target, float& velocity, float smoothTime, float dt)
{
    return Damp(current, current + AngleBetween(current, target), velocity, smoothTime, dt);
}

Vec2 SmoothDamp(Vec2 current, Vec2 target, Vec2& velocity, float smoothTime, float dt)
{
    return Damp(current, target, velocity, smoothTime, dt);
}

Vec3 SmoothDamp(Vec3 current, Vec3 target, Vec3& velocity, float smoothTime, float dt)
{
    return Damp(current, target, velocity, smoothTime, dt);
}
