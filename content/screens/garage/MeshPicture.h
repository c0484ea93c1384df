#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <vector>

class Mesh;
class Sprite;

// A small shaded picture of meshes on a clear ground, for the buttons of the shop. Needs no graphics card.
class MeshPicture {
public:
    // Looks with `view` at `centre` and shows `height` metres from its lower to its upper edge.
    MeshPicture(Vec3 centre, Quat view, float height);

    MeshPicture& Add(const Mesh&, Colour tint = {}); // in its vertex colours
    Ref<Sprite> Finish() const;                      // fades out towards the left and right edge

    static constexpr int columns = 192, rows = 144;

private:
    struct Corner {
        Vec3 at; // samples from the lower left; depth
        Colour colour;
    };
    void Fill(const Corner& a, const Corner& b, const Corner& c);

    static constexpr int fine = 2; // samples for a pixel, each way
    Vec3 centre;
    Quat toView;
    float samplesPerMetre;
    std::vector<Colour> colours;
    std::vector<float> depths;
};
