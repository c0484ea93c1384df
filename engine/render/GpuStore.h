#pragma once
// Copies of meshes and pictures on the graphics card. Made when something is first drawn, never on creation.
#include "engine/core/Object.h"
#include <cstddef>
#include <cstdint>
#include <vector>

class Mesh;
class RenderTarget;
class Texture;

struct GpuMesh {
    struct Part {
        uint32_t mode = 0;
        int count = 0;
        size_t offset = 0; // bytes
        float grain = 0;   // length of the triangles that make up most of its surface
    };
    uint32_t vertexArray = 0, shape = 0, look = 0, indices = 0;
    uint32_t indexType = 0;
    std::vector<Part> parts;
    uint64_t lastUsed = 0;
    GpuMesh();
    ~GpuMesh();
};

struct GpuTexture {
    uint32_t name = 0, framebuffer = 0; // the second one for render targets
    int width = 0, height = 0;
    int settings = -1;
    uint64_t lastUsed = 0;
    GpuTexture();
    ~GpuTexture();
};

class GpuStore {
public:
    static uint64_t frame;
    static double seconds; // spent on uploads since the frame began

    static const GpuMesh& Prepare(Mesh&); // uploads what has changed
    static uint32_t Prepare(Texture&);    // the texture's name
    static uint32_t Framebuffer(RenderTarget&);
    static void FreeUnused();
    static void Close(); // the context is about to go
};
