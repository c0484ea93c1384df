#pragma once
// Post-processing, what is done to the finished picture: glow around lamps (bloom), dark corners (ambient occlusion),
// smooth edges (anti-aliasing), colours (grading, vignette), its final size.
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include "engine/render/passes/GlObjects.h"
#include <memory>

class Camera;
class Pen;
class PictureView;
class PostEffects;
class Texture;

class Effects {
public:
    Effects(Pen&, PictureView&);
    ~Effects();
    void Draw(const Camera&, uint32_t framebuffer, int fullWidth, int fullHeight, Area tile);

private:
    struct Pictures { // made when they are needed
        int width, height;
        std::unique_ptr<DrawnPicture> glow[2], corners, veil, edges, edgeShares, finished;
        Pictures(int w, int h) : width(w), height(h) {}
    };
    void FindGlow(Pictures&);
    void FindCorners(Pictures&);
    void FindEdges(Pictures&);
    void MakeVeil(Pictures&, bool glows, bool corners);

    Pen& pen;
    PictureView& view;
    OfEachSize<Pictures> sizes;
    Ref<Texture> lineAreas, lineEnds;
};
