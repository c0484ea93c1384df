#pragma once
#include <cstddef>

// The same for all manifolds between two bodies, or between a body and a static collider.
struct TouchKey {
    const void *a, *b; // BodyCore or ColliderCore, a < b
    bool operator==(const TouchKey&) const = default;
};
inline TouchKey KeyOf(const void* a, const void* b) { return a < b ? TouchKey{a, b} : TouchKey{b, a}; }

struct TouchHash {
    size_t operator()(const TouchKey& k) const
    {
        return (size_t(k.a) * 0x9E3779B97F4A7C15ull ^ size_t(k.b) * 0xC2B2AE3D27D4EB4Full) >> 12;
    }
};
