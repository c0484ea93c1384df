#pragma once
// Draws what one camera sees. Lives as long as the graphics context.
#include "engine/render/CameraView.h"
#include "engine/render/Painter.h"
#include "engine/render/RenderList.h"
#include "engine/render/Shaders.h"
#include "engine/render/TriangleSieve.h"
#include "engine/render/ViewBlock.h"
#include <array>
#include <vector>

struct GpuMesh;
struct SkyLook;

struct Buffers { // pictures of one size that a camera draws into before effects
    int width = 0, height = 0;
    uint32_t scene = 0, colour = 0, depth = 0;
    uint32_t flat = 0; // the same picture without depth, for those who read the depth
    uint32_t depthCopy = 0, depthCopyTexture = 0;
    uint32_t glow[2] = {}, glowTexture[2] = {};
    uint32_t occlusion = 0, occlusionTexture = 0;
    uint32_t veil = 0, veilTexture = 0; // glow and occlusion together
    uint32_t finished = 0, finishedTexture = 0; // before it is drawn larger
    uint64_t lastUsed = 0;
};

class Drawer {
public:
    bool Open(); // false when the driver can't do it
    void Close();

    // Draws into a framebuffer that holds the part `tile` (0 to 1) of the camera's whole picture, with `resolution` of
    // its pixels each way.
    void Draw(Camera&, uint32_t framebuffer, int width, int height, Area tile = {0, 0, 1, 1}, float resolution = 1);

    // Interface triangles over a finished picture; `scale` pixels for each of the screen, `offset` in such pixels.
    void BeginOverlay(uint32_t framebuffer, int width, int height, float scale, Vec2 offset);
    void DrawOverlay(const UiMesh&, uint32_t texture, Area clip);

    Render::FrameFigures figures;

private:
    struct Visible {
        int thing;
        float distance; // to the nearest point of its box
        uint8_t lampCount;
        uint16_t lamps[8];
    };
    struct Call {     // one part of a mesh with its material
        uint64_t key; // order of drawing
        uint32_t visible;
        uint16_t slot;
        uint16_t variant;
        ShaderKind kind;
        const Material* material;
    };
    struct StreamBatch { // quads and triangles made for this picture
        uint32_t texture;
        Blend blend;
        size_t first, count;
    };
    struct SeeThrough {
        float distance;
        int call = -1; // else stream batches
        int first = 0, end = 0;
    };
    class StreamPainter;

    void SetView(const CameraView&, const SkyLook&, int width, int height, Area tile);
    void UploadView();
    void FindThings(const Camera&, const CameraView&);
    void FindCalls(const CameraView&);
    bool IsFine(const Call&, const CameraView&);
    void DrawShadowMap(const CameraView&);
    void DrawSolid();
    void DrawSky();
    void FindCorners();
    void FindGlow();
    void MakeVeil(bool glows, bool corners);
    void DrawDecals(const CameraView&, uint32_t layers);
    void Paint(const CameraView&, const SkyLook&, uint32_t layers);
    void DrawSeeThrough();
    void DrawFlares(const CameraView&, uint32_t layers);
    void DrawLines();
    void Finish(const Camera&, uint32_t framebuffer, int fullWidth, int fullHeight, Area tile);
    void StageDone(Render::Stage);

    struct Piece { // of a mesh, about to be drawn
        const GpuMesh& mesh;
        int slot;
        bool sifted = false; // then only these triangles of it
        std::span<const uint16_t> indices;
        bool Empty() const { return sifted && indices.empty(); }
    };
    Piece Sift(Mesh&, int slot, const ThingPose&, const TriangleSieve::Lens& ofWorld, bool twoSided);
    void DrawPiece(const Piece&);
    void DrawCall(const Call&);
    void WarmUp(ShaderKind, int variant, uint32_t indexType, size_t offset);
    void SetLamps(const Program&, const uint16_t* chosen, int count, int places);
    void UseTexture(int unit, uint32_t texture);
    void UseArray(uint32_t array);
    void SetBlend(Blend);
    void NeedDepthCopy();
    uint32_t Finished(); // a framebuffer of the present size
    void DrawWhole(); // one triangle over the picture
    Buffers& BuffersFor(int width, int height);
    void Free(Buffers&);
    void MakeNoise();

    ViewBlock view;
    TriangleSieve sieve;
    TriangleSieve::Lens lens; // of the camera
    Light* sun = nullptr;
    bool shadowsDrawn = false;
    float shadowReach = 0; // m

    std::vector<Lamp> lamps;
    std::vector<Visible> visible;
    std::vector<Call> calls; // solid ones first
    size_t solidCount = 0;
    std::vector<SeeThrough> seeThrough;
    std::vector<StreamBatch> batches;
    std::vector<Painter::Corner> corners;
    std::vector<uint32_t> indices;

    std::vector<Buffers> buffers;
    Buffers* now = nullptr;
    uint32_t viewBuffer = 0, shadowMap = 0, shadowTexture = 0, noise = 0;
    int shadowSize = 0;
    uint32_t wholeArray = 0, wholeBuffer = 0, boxArray = 0, boxBuffer = 0, boxIndices = 0;
    uint32_t streamArray = 0, streamBuffer = 0, streamIndices = 0;
    uint32_t overlayArray = 0, overlayBuffer = 0, overlayIndices = 0;
    uint32_t flareArray = 0, flareBuffer = 0, siftedIndices = 0;
    Ref<Texture> dot, star;
    std::array<uint32_t, 5> usedTextures{};
    uint32_t usedArray = 0;
    int overlayWidth = 0, overlayHeight = 0;
    float overlayScale = 1;
    Vec2 overlayOffset;
    bool depthCopied = false;
    double stageBegan = 0;
};
