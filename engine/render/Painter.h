#pragma once
#include "engine/math/Vec.h"
#include "engine/render/Material.h"
#include "engine/render/UiMesh.h"

class Camera;
class Node;
class Texture;

// Takes the triangles of one see-through thing while a camera draws.
class Painter {
public:
    virtual ~Painter() = default;
    virtual Vec3 CameraPosition() const = 0;
    virtual Vec3 CameraRight() const = 0;
    virtual Vec3 CameraUp() const = 0;
    virtual Vec3 CameraForward() const = 0;
    virtual float PixelsPerMetre(float distance) const = 0;
    virtual Colour SceneLight() const = 0; // what lights smoke and dust, 0 to 1

    struct Corner {
        Vec3 position; // world
        Vec2 uv;
        uint32_t colour = ~0u;
    };
    // Four corners in turn; call as often as needed between Begin calls.
    virtual void Begin(Ref<Texture>, Blend) = 0;
    virtual void Quad(const Corner (&corners)[4]) = 0;
    // Interface triangles in the node's plane, x right and y up: world canvases.
    virtual void Draw(const UiMesh&, Ref<Texture>, const Node& place) = 0;
};
