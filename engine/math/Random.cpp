#include "engine/math/Random.h"

#include "engine/math/Numbers.h"

#include <random>

namespace {
uint64_t state = [] {
    std::random_device device;
    return (uint64_t{device()} << 32) | device();
}();

float HalfOpen() { return static_cast<float>(Random::Bits() >> 40) * 0x1p-24f; } // 0..1, 1 excluded
} // namespace

void Random::Seed(uint64_t seed) { state = seed; }

uint64_t Random::Bits() // splitmix64
{
    uint64_t x = state += 0x9e3779b97f4a7c15u;
    x = (x ^ (x >> 30)) * 0xbf58476d1ce4e5b9u;
    x = (x ^ (x >> 27)) * 0x94d049bb133111ebu;
    return x ^ (x >> 31);
}

float Random::Range(float low, float high)
{
    const float share = static_cast<float>(Bits() >> 40) / static_cast<float>((1 << 24) - 1);
    return share == 1.f ? high : low + (high - low) * share;
}

int Random::Range(int low, int highExcluded)
{
    if (highExcluded <= low) return low;
    const uint64_t count = static_cast<uint64_t>(int64_t{highExcluded} - low);
    return static_cast<int>(low + static_cast<int64_t>((Bits() >> 32) * count >> 32));
}

Vec3 Random::OnUnitSphere()
{
    const float z = Range(-1.f, 1.f), around = HalfOpen() * 2 * pi, radius = std::sqrt(std::max(0.f, 1 - z * z));
    return {radius * std::cos(around), radius * std::sin(around), z};
}

Vec3 Random::InUnitSphere() { return OnUnitSphere() * std::cbrt(Value()); }

Quat Random::Rotation()
{
    const float u = Value(), a = HalfOpen() * 2 * pi, b = HalfOpen() * 2 * pi;
    const float first = std::sqrt(1 - u), second = std::sqrt(u);
    return Normalized(Quat{first * std::sin(a), first * std::cos(a), second * std::sin(b), second * std::cos(b)});
}

std::string Random::Guid()
{
    std::string text;
    for (int half = 0; half < 2; half++) {
        uint64_t bits = Bits();
        for (int i = 0; i < 16; i++, bits >>= 4) text += "0123456789abcdef"[bits & 15];
    }
    return text;
}
