#pragma once
#include "engine/math/Vec.h"
#include <cstdint>
#include <vector>

// Triangles of the interface: pixels from the bottom left, y up; on a world canvas units of its node.
class UiMesh {
public:
    struct Corner {
        Vec2 position;
        Vec2 uv;
        uint32_t colour = ~0u; // Pack()
    };
    std::vector<Corner> corners;
    std::vector<uint32_t> indices;

    static uint32_t Pack(Colour); // 8 bits a channel, clamped

    void Clear(); // keeps the memory
    bool Empty() const { return indices.empty(); }
    void Quad(Area place, Area uv, uint32_t colour);
    void Quad(const Corner& a, const Corner& b, const Corner& c, const Corner& d); // in turn, either way round
};
