// The pictures that a camera draws into, effects on the finished one, and the interface over it.
#include "engine/core/Log.h"
#include "engine/core/Node.h"
#include "engine/render/Camera.h"
#include "engine/render/Drawer.h"
#include "engine/render/Gl.h"
#include "engine/render/GpuStore.h"
#include "engine/render/PostEffects.h"
#include "engine/render/Texture.h"

#include <algorithm>
#include <vector>

namespace {
// Makes and keeps the pictures a camera needs and turns the drawn scene into the finished one.
// Open sets up vertex layouts, noise and spots; the passes below it draw one big triangle into
// sets of framebuffers that BuffersFor keeps by size. Finish calls MakeVeil, which calls FindGlow
// and FindCorners, and then mixes veil and scene colour into the caller's framebuffer. The passes
// work on the set that `now` points to, so it must be set before them. New textures are bound
// behind the back of UseTexture, so its memory is cleared after one is made. BeginOverlay must
// come before DrawOverlay, which uses its size, scale and offset.
uint32_t NewTexture(GLint format, GLenum layout, GLenum type, int width, int height, GLint filter)
{
    GLuint name = 0;
    gl.GenTextures(1, &name);
    gl.ActiveTexture(GL_TEXTURE0);
    gl.BindTexture(GL_TEXTURE_2D, name);
    gl.TexImage2D(GL_TEXTURE_2D, 0, format, width, height, 0, layout, type, nullptr);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    return name;
}

// A zero for either texture leaves that attachment out: `flat` has no depth and the depth copy has
// no colour. The new framebuffer stays bound, so callers bind the one they want afterwards.
uint32_t NewFramebuffer(uint32_t colour, uint32_t depth)
{
    GLuint name = 0;
    gl.GenFramebuffers(1, &name);
    gl.BindFramebuffer(GL_FRAMEBUFFER, name);
    if (colour) gl.FramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, colour, 0);
    if (depth) gl.FramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth, 0);
    return name;
}

uint32_t NewDepth(int width, int height)
{
    // The scene's depth and its copy both come from here, so their formats agree, which copying
    // depth with a blit requires.
    return NewTexture(GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, width, height, GL_NEAREST);
}

struct Attribute {
    int place, count;
    GLenum type;
    size_t offset;
};
// Records in `array` how a vertex is laid out. Both buffers stay bound on return, and Open relies
// on that to fill them straight afterwards.
void Describe(uint32_t array, uint32_t buffer, uint32_t indices, int stride,
              std::initializer_list<Attribute> attributes)
{
    gl.BindVertexArray(array);
    gl.BindBuffer(GL_ARRAY_BUFFER, buffer);
    // The index buffer belongs to the state of the vertex array, so it has to be bound while that
    // array is.
    if (indices) gl.BindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
    for (const Attribute& a : attributes) {
        gl.EnableVertexAttribArray(GLuint(a.place));
        // Bytes are normalised, so 255 reaches the shader as 1; floats go through unchanged.
        gl.VertexAttribPointer(GLuint(a.place), a.count, a.type, a.type == GL_UNSIGNED_BYTE, stride,
                               reinterpret_cast<void*>(a.offset));
    }
}

// Smooth hills on a grid that repeats after `period` cells.
float Hills(float x, float y, int period, int seed)
{
    const int cx = int(std::floor(x)), cy = int(std::floor(y));
    const auto at = [&](int i, int j) {
        // The double remainder also wraps negative cells: with a period of 6, cell 6 becomes 0 and
        // cell -1 becomes 5. So the last column of hills runs into the first without a seam.
        uint32_t h = uint32_t((i % period + period) % period) * 374761393u +
                     uint32_t((j % period + period) % period) * 668265263u + uint32_t(seed) * 2246822519u;
        h = (h ^ h >> 13) * 1274126177u;
        // The low 16 bits of the hash become a height from 0 to 1, the same for a given cell and
        // seed on each run.
        return float((h ^ h >> 16) & 0xffff) / 65535.f;
    };
    // The smoothed fractions level out at the grid points, so no creases show where two cells
    // meet.
    const float u = SmoothStep(0, 1, x - float(cx)), v = SmoothStep(0, 1, y - float(cy));
    return Lerp(Lerp(at(cx, cy), at(cx + 1, cy), u), Lerp(at(cx, cy + 1), at(cx + 1, cy + 1), u), v);
}
} // namespace

void Drawer::MakeNoise() // red: clouds; green: roofs and trees along a street, out of focus; blue: frayed edges
{
    constexpr int size = 256;
    std::vector<uint8_t> pixels(size * size * 4, 255);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            float clouds = 0, frayed = 0, share = 0.5f;
            // The grids have 6, 12, 24, 48 and 96 cells, each with half the weight of the one
            // before, from 0.5 down to 0.03125. Whole numbers of cells over the picture, passed as
            // the period too, let it repeat.
            for (int octave = 0, cells = 6; octave < 5; ++octave, cells *= 2, share *= 0.5f) {
                const float step = float(cells) / size;
                clouds += share * Hills(float(x) * step, float(y) * step, cells, octave);
                // Only the three finest grids count here; times 4 their weights are 0.5, 0.25 and
                // 0.125, so the sum stays below 0.875.
                if (octave >= 2) frayed += share * 4 * Hills(float(x) * step, float(y) * step, cells, octave + 10);
            }
            uint8_t* p = &pixels[size_t(y * size + x) * 4];
            // Stretches the middle of the range: a sum of 0.2 or less gives 0, and about 0.81 or
            // more gives full red.
            p[0] = uint8_t(Clamp01((clouds - 0.2f) * 1.65f) * 255);
            // 256 pixels at 12.8 for each cell make 20 cells, which must equal the period or a
            // seam would show.
            p[1] = uint8_t(Hills(float(x) / 12.8f, float(y) / 12.8f, 20, 33) * 255);
            p[2] = uint8_t(Clamp01(frayed) * 255);
        }
    noise = NewTexture(GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, size, size, GL_LINEAR);
    // The texture is still bound from NewTexture, which gave it no contents. The pixels must be
    // there before the smaller levels are made from them.
    gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, size, size, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    gl.GenerateMipmap(GL_TEXTURE_2D);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
    // Replaces the clamping that NewTexture set, since this picture is made to repeat.
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_REPEAT);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_REPEAT);
}

namespace {
// The shape is in alpha alone; the colour stays white, so whoever draws it can tint it freely.
Ref<Texture> Spot(bool rays) // a soft dot; with rays: the star of a lamp
{
    constexpr int size = 64;
    std::vector<uint8_t> pixels(size * size * 4, 255);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Takes the middle of the pixel and maps it to -1 to 1: pixel 0 lies at about -0.98
            // and pixel 31 at about -0.016, so the spot is symmetrical.
            const float u = (float(x) + 0.5f) / size * 2 - 1, v = (float(y) + 0.5f) / size * 2 - 1;
            // `rim` falls from 1 in the middle to 0 at the circle that touches the edges. In the
            // corners r exceeds 1, and the clamp keeps them empty.
            const float r = std::sqrt(u * u + v * v), rim = Clamp01(1 - r);
            float a = SmoothStep(0, 1, rim);
            if (rays) {
                // A level streak that ends where |v| reaches 1/14, which leaves four of the 64
                // rows, and that fades towards both sides.
                const float streak = std::max(0.f, 1 - std::fabs(v) * 14) * Clamp01(1 - std::fabs(u)) * 0.35f;
                // A wide faint halo, a bright core within a quarter of the radius, and the streak.
                // In the middle they add up to more than 1, hence the clamp below.
                a = 0.55f * rim * rim * rim + 0.45f * Clamp01(1 - r * 4) + streak * rim;
            }
            pixels[size_t(y * size + x) * 4 + 3] = uint8_t(Clamp01(a) * 255);
        }
    return Texture::Create(size, size, pixels);
}
} // namespace

// Needs a current graphics context. The answer comes from a real set of buffers: if the driver
// can't draw into this pair of colour and depth formats, the framebuffer is incomplete and the
// result is false.
bool Drawer::Open()
{
    GLuint arrays[5], names[10];
    gl.GenVertexArrays(5, arrays);
    gl.GenBuffers(10, names);
    wholeArray = arrays[0], boxArray = arrays[1], streamArray = arrays[2], overlayArray = arrays[3],
    flareArray = arrays[4];
    wholeBuffer = names[0], boxBuffer = names[1], boxIndices = names[2], streamBuffer = names[3],
    streamIndices = names[4];
    overlayBuffer = names[5], overlayIndices = names[6], flareBuffer = names[7], viewBuffer = names[8];
    siftedIndices = names[9];

    // One triangle reaching out to 3 covers the whole square from -1 to 1; what sticks out is
    // clipped, and there is no diagonal where two triangles would meet.
    const float whole[] = {-1, -1, 0, 3, -1, 0, -1, 3, 0};
    Describe(wholeArray, wholeBuffer, 0, 12, {{0, 3, GL_FLOAT, 0}});
    gl.BufferData(GL_ARRAY_BUFFER, sizeof whole, whole, GL_STATIC_DRAW);

    Vec3 box[8];
    // The bits of i choose the sides: 1 for x, 2 for y, 4 for z. Corner 5 is thus (.5, -.5, .5).
    // The box has size 1 around its middle, which DrawDecals counts on.
    for (int i = 0; i < 8; ++i) box[i] = {i & 1 ? .5f : -.5f, i & 2 ? .5f : -.5f, i & 4 ? .5f : -.5f};
    // Each side goes clockwise seen from outside, to match the GL_CW front that DrawDecals sets
    // for sizes that aren't mirrored.
    const uint16_t sides[] = {0, 2, 3, 0, 3, 1, 5, 7, 6, 5, 6, 4, 1, 3, 7, 1, 7, 5,  // front, back, right
                              4, 6, 2, 4, 2, 0, 2, 6, 7, 2, 7, 3, 4, 0, 1, 4, 1, 5}; // left, top, bottom
    Describe(boxArray, boxBuffer, boxIndices, 12, {{0, 3, GL_FLOAT, 0}});
    gl.BufferData(GL_ARRAY_BUFFER, sizeof box, box, GL_STATIC_DRAW);
    gl.BufferData(GL_ELEMENT_ARRAY_BUFFER, sizeof sides, sides, GL_STATIC_DRAW);

    // The offsets are written by hand and must follow the fields of Painter::Corner, as those
    // below must follow UiMesh::Corner.
    Describe(streamArray, streamBuffer, streamIndices, sizeof(Painter::Corner),
             {{0, 3, GL_FLOAT, 0}, {2, 2, GL_FLOAT, 12}, {3, 4, GL_UNSIGNED_BYTE, 20}});
    Describe(overlayArray, overlayBuffer, overlayIndices, sizeof(UiMesh::Corner),
             {{0, 2, GL_FLOAT, 0}, {2, 2, GL_FLOAT, 8}, {3, 4, GL_UNSIGNED_BYTE, 16}});
    // Place 1 is used here alone; 32 bytes of floats and 4 of colour give the stride of 36.
    Describe(flareArray, flareBuffer, 0, 36,
             {{0, 3, GL_FLOAT, 0}, {1, 3, GL_FLOAT, 12}, {2, 2, GL_FLOAT, 24}, {3, 4, GL_UNSIGNED_BYTE, 32}});
    // Otherwise a later binding of an index buffer would change the array described last.
    gl.BindVertexArray(0);
    MakeNoise();
    if (!dot) dot = Spot(false), star = Spot(true);

    // This small set stays in the list like any other, until a request for a new size finds it
    // unused for long enough.
    Buffers& test = BuffersFor(64, 64);
    gl.BindFramebuffer(GL_FRAMEBUFFER, test.scene);
    return gl.CheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
}

void Drawer::Close()
{
    // The list holds bare names, so the driver's objects must be deleted before it is cleared.
    for (Buffers& b : buffers) Free(b);
    buffers.clear();
    Shaders::Forget();
    Destroy(dot);
    Destroy(star);
}

// Pictures that were never needed have the name 0, which OpenGL ignores when deleting. The fields
// keep their old names, so the caller has to drop the entry.
void Drawer::Free(Buffers& b)
{
    const GLuint framebuffers[] = {b.scene, b.flat, b.depthCopy, b.glow[0], b.glow[1], b.occlusion, b.veil, b.finished};
    const GLuint textures[] = {b.colour,         b.depth,          b.depthCopyTexture,
                               b.glowTexture[0], b.glowTexture[1], b.occlusionTexture,
                               b.veilTexture,    b.finishedTexture};
    gl.DeleteFramebuffers(8, framebuffers);
    gl.DeleteTextures(8, textures);
}

// Finds the set of exactly this size or makes one with just the scene's parts; the passes add the
// others when they first need them. The reference holds until a call with a new size, which may
// move the list.
Buffers& Drawer::BuffersFor(int width, int height)
{
    for (Buffers& b : buffers)
        if (b.width == width && b.height == height) {
            b.lastUsed = GpuStore::frame;
            return b;
        }
    std::erase_if(buffers, [&](Buffers& b) { // a window that is dragged larger leaves many sizes behind
        // A set last used in frame 100 goes at the first request for a new size from frame 131 on.
        const bool old = b.lastUsed + 30 < GpuStore::frame;
        if (old) Free(b);
        return old;
    });
    Buffers b;
    b.width = width, b.height = height;
    b.colour = NewTexture(GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, width, height, GL_LINEAR);
    b.depth = NewDepth(width, height);
    b.scene = NewFramebuffer(b.colour, b.depth);
    // Shares the colour texture with `scene`, so drawing into either changes the same picture.
    // Without depth attached, a shader may read the depth texture meanwhile.
    b.flat = NewFramebuffer(b.colour, 0);
    b.lastUsed = GpuStore::frame;
    buffers.push_back(b);
    // Zero stands for nothing known, so the next UseTexture binds again. Names of deleted textures
    // may also come back for new ones.
    usedTextures.fill(0);
    return buffers.back();
}

// Copies the depth as it is at the first call; later calls return at once while depthCopied is
// set. What is drawn into the scene after that is missing from the copy.
void Drawer::NeedDepthCopy()
{
    if (depthCopied) return;
    depthCopied = true;
    if (!now->depthCopy) {
        now->depthCopyTexture = NewDepth(now->width, now->height);
        usedTextures.fill(0);
        now->depthCopy = NewFramebuffer(0, now->depthCopyTexture);
    }
    gl.BindFramebuffer(GL_READ_FRAMEBUFFER, now->scene);
    gl.BindFramebuffer(GL_DRAW_FRAMEBUFFER, now->depthCopy);
    // Depth can be copied with GL_NEAREST only, and both sides have the same size.
    gl.BlitFramebuffer(0, 0, now->width, now->height, 0, 0, now->width, now->height, GL_DEPTH_BUFFER_BIT, GL_NEAREST);
    // Callers go on drawing into the scene, so it is bound again for both reading and drawing.
    gl.BindFramebuffer(GL_FRAMEBUFFER, now->scene);
}

uint32_t Drawer::Finished()
{
    if (!now->finished) {
        // Filtered linearly because Finish enlarges it in a second pass.
        now->finishedTexture = NewTexture(GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, now->width, now->height, GL_LINEAR);
        now->finished = NewFramebuffer(now->finishedTexture, 0);
        usedTextures.fill(0);
    }
    return now->finished;
}

void Drawer::FindCorners() // they get less light from all around
{
    // Half the size each way means a quarter of the pixels to work out; the minimum of 1 keeps a
    // tiny picture valid.
    const int w = std::max(now->width / 2, 1), h = std::max(now->height / 2, 1);
    if (!now->occlusion) {
        now->occlusionTexture = NewTexture(GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, w, h, GL_LINEAR);
        now->occlusion = NewFramebuffer(now->occlusionTexture, 0);
        usedTextures.fill(0);
    }
    gl.BindFramebuffer(GL_FRAMEBUFFER, now->occlusion);
    gl.Viewport(0, 0, w, h);
    Shaders::Use(ShaderKind::Corners);
    // The depth texture can be read here because the framebuffer bound above has no depth
    // attached.
    UseTexture(2, now->depth);
    DrawWhole();
}

// Shrinks the scene to a quarter each way and blurs it there, going back and forth between two
// pictures because a pass can't read the one it draws into.
void Drawer::FindGlow()
{
    const int width = now->width, height = now->height;
    const int w = std::max(width / 4, 1), h = std::max(height / 4, 1);
    if (!now->glow[0])
        for (int i = 0; i < 2; ++i) {
            now->glowTexture[i] = NewTexture(GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, w, h, GL_LINEAR);
            now->glow[i] = NewFramebuffer(now->glowTexture[i], 0);
            usedTextures.fill(0);
        }
    gl.Viewport(0, 0, w, h);
    const auto pass = [&](ShaderKind kind, uint32_t from, uint32_t to, Vec4 step) {
        gl.BindFramebuffer(GL_FRAMEBUFFER, to);
        const Program& program = Shaders::Use(kind);
        UseTexture(0, from);
        gl.Uniform4fv(program.object, 1, &step.x);
        DrawWhole();
    };
    // The step is one pixel of the large picture. At 1920 by 1080 the small one is 480 by 270.
    pass(ShaderKind::GlowDown, now->colour, now->glow[0], {1 / float(width), 1 / float(height), 0, 0});
    // Two rounds, the second with a doubled step, each first sideways and then upwards. A round
    // ends in glow[0], which is where MakeVeil looks for the result.
    for (float step : {1.f, 2.f}) {
        pass(ShaderKind::GlowBlur, now->glowTexture[0], now->glow[1], {step, 0, float(w - 1), float(h - 1)});
        pass(ShaderKind::GlowBlur, now->glowTexture[1], now->glow[0], {0, step, float(w - 1), float(h - 1)});
    }
}

void Drawer::MakeVeil(bool glows, bool corners)
{
    // These two change framebuffer, viewport and program, so they must run before this pass sets
    // its own.
    if (glows) FindGlow();
    if (corners) FindCorners();
    const int w = std::max(now->width / 2, 1), h = std::max(now->height / 2, 1);
    if (!now->veil) {
        now->veilTexture = NewTexture(GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, w, h, GL_NEAREST);
        now->veil = NewFramebuffer(now->veilTexture, 0);
        usedTextures.fill(0);
    }
    gl.BindFramebuffer(GL_FRAMEBUFFER, now->veil);
    gl.Viewport(0, 0, w, h);
    const Program& program =
        Shaders::Use(ShaderKind::Veil, (glows ? variantGloss : 0) | (corners ? variantShadows : 0));
    if (glows) UseTexture(4, now->glowTexture[0]);
    if (corners) UseTexture(3, now->occlusionTexture);
    const Vec4 halfPixel{0.5f / float(w), 0.5f / float(h), 0, 0};
    if (program.object >= 0) gl.Uniform4fv(program.object, 1, &halfPixel.x);
    DrawWhole();
}

// Brings the camera's picture into `framebuffer`, in one pass or two. Depth test, culling and
// blending are left off, so whoever draws next must set them.
void Drawer::Finish(const Camera& camera, uint32_t framebuffer, int fullWidth, int fullHeight, Area tile)
{
    const Ref<PostEffects> effects = camera.node->Get<PostEffects>();
    // Without the component `graded` is false, and the tests that follow then never touch
    // `effects`.
    const bool graded = effects && effects->IsActiveAndEnabled();
    const bool glows = graded && effects->glow > 0;
    const bool smooth = camera.antiAliasing != AntiAliasing::None;
    if (camera.antiAliasing == AntiAliasing::Smaa) {
        static bool told = false;
        if (!told) Notice("SMAA runs as FXAA.");
        told = true;
    }

    gl.Disable(GL_DEPTH_TEST);
    gl.Disable(GL_CULL_FACE);
    gl.Disable(GL_BLEND);
    gl.DepthMask(GL_FALSE);
    Vec4 object[3];
    const int width = now->width, height = now->height;
    // Corners are darkened just for cameras with perspective that have no target of their own.
    const bool corners = Render::settings.ambientOcclusion && !camera.target && !camera.orthographic;
    const bool veiled = glows || corners;
    if (veiled) MakeVeil(glows, corners);

    const int variant = (smooth ? variantTextured : 0) | (graded ? variantGloss : 0) | (veiled ? variantShadows : 0);
    // A smaller picture is finished first and then drawn larger; one without effects needs only the second.
    const bool twice = variant != 0 && (width != fullWidth || height != fullHeight);
    gl.BindFramebuffer(GL_FRAMEBUFFER, twice ? Finished() : framebuffer);
    gl.Viewport(0, 0, twice ? width : fullWidth, twice ? height : fullHeight);
    const Program& program = Shaders::Use(ShaderKind::Finish, variant);
    UseTexture(0, now->colour);
    if (veiled) UseTexture(3, now->veilTexture);
    object[0] = {1 / float(width), 1 / float(height), 0, 0};
    if (graded) {
        object[0].z = glows ? effects->glow : 0;
        object[0].w = tile.width < 1 || tile.height < 1 ? 0 : effects->vignette; // each tile would get corners
        object[1] = {effects->tint.r, effects->tint.g, effects->tint.b, effects->contrast};
        object[2].x = effects->saturation;
    }
    if (program.object >= 0) gl.Uniform4fv(program.object, 3, &object[0].x);
    DrawWhole();
    if (twice) {
        gl.BindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        gl.Viewport(0, 0, fullWidth, fullHeight);
        Shaders::Use(ShaderKind::Finish);
        UseTexture(0, now->finishedTexture);
        DrawWhole();
    }
    // Clearing depth obeys this mask, so the next picture would keep old depth if it stayed off.
    gl.DepthMask(GL_TRUE);
}

void Drawer::BeginOverlay(uint32_t framebuffer, int width, int height, float scale, Vec2 offset)
{
    gl.BindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    gl.Viewport(0, 0, width, height);
    gl.Disable(GL_DEPTH_TEST);
    gl.Disable(GL_CULL_FACE);
    gl.Enable(GL_BLEND);
    // Colours aren't multiplied by alpha here, unlike in SetBlend. Alpha has factors of its own so
    // that cover adds up: 0.5 over 0.5 gives 0.75.
    gl.BlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    overlayWidth = width, overlayHeight = height, overlayScale = scale, overlayOffset = offset;
    usedTextures.fill(0);
    usedArray = 0;
}

void Drawer::DrawOverlay(const UiMesh& mesh, uint32_t texture, Area clip)
{
    if (mesh.Empty()) return;
    // An area with neither width nor height means no clipping; with just one of them zero, nothing
    // is drawn.
    if (clip.width > 0 || clip.height > 0) {
        // Edges are rounded, not sizes, so neighbours meet exactly. At scale 1.25 an area from 1
        // to 3 covers pixels 1 to 4, and one that begins at 3 begins at pixel 4.
        const auto pixel = [&](float x, float offset) { return RoundToInt(x * overlayScale - offset); };
        const int x = pixel(clip.x, overlayOffset.x), y = pixel(clip.y, overlayOffset.y);
        const int right = pixel(clip.x + clip.width, overlayOffset.x),
                  top = pixel(clip.y + clip.height, overlayOffset.y);
        gl.Enable(GL_SCISSOR_TEST);
        // A negative size would be an error in OpenGL, which would then keep the old rectangle.
        gl.Scissor(x, y, std::max(right - x, 0), std::max(top - y, 0));
    } else
        gl.Disable(GL_SCISSOR_TEST);
    const Program& program = Shaders::Use(ShaderKind::Interface);
    usedTextures.fill(0);
    UseTexture(0, texture);
    const float w = float(overlayWidth), h = float(overlayHeight);
    // Turns interface units into -1 to 1. With scale 2, width 800 and no offset, x = 200 lands at
    // 0 and x = 400 at the right edge.
    const Vec4 toPicture{2 * overlayScale / w, 2 * overlayScale / h, -2 * overlayOffset.x / w - 1,
                         -2 * overlayOffset.y / h - 1};
    gl.Uniform4fv(program.object, 1, &toPicture.x);
    usedArray = 0;
    UseArray(overlayArray);
    gl.BindBuffer(GL_ARRAY_BUFFER, overlayBuffer);
    gl.Fill(GL_ARRAY_BUFFER, mesh.corners);
    gl.BindBuffer(GL_ELEMENT_ARRAY_BUFFER, overlayIndices);
    gl.Fill(GL_ELEMENT_ARRAY_BUFFER, mesh.indices);
    gl.DrawElements(GL_TRIANGLES, GLsizei(mesh.indices.size()), GL_UNSIGNED_INT, nullptr);
    figures.calls++;
    figures.triangles += int(mesh.indices.size() / 3);
    // Clearing obeys the scissor too, so it mustn't stay on for the next picture.
    gl.Disable(GL_SCISSOR_TEST);
}
