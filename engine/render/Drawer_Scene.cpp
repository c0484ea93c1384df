// Shadow map, solid things, sky, decals.
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/render/Decal.h"
#include "engine/render/Drawer.h"
#include "engine/render/Environment.h"
#include "engine/render/Gl.h"
#include "engine/render/GpuStore.h"
#include "engine/render/Light.h"
#include "engine/render/Model.h"
#include "engine/render/Texture.h"

#include <algorithm>

namespace {
// Fills the block of values that the shaders share for a view, then draws the shadow map, solid
// meshes, sky and decals. SetView must come before DrawShadowMap, which reads the sun's direction
// from the block, adds the shadow rows and uploads it again. Meshes for the map and for the
// picture both go through Sift, which may drop triangles, and DrawPiece, which sends the rest and
// counts them. UseTexture and UseArray remember what is bound, so code that binds something
// directly has to reset that memory.
Vec4 Linear(Colour c, float w) // colours are mixed squared, see shaders/Values.glsl
{
    // 0.5 becomes 0.25. Negative parts become 0, as squaring would make them bright.
    const auto square = [](float x) { return x > 0 ? x * x : 0; };
    return {square(c.r), square(c.g), square(c.b), w};
}
// Packs a direction or point with a fourth number, which often carries an unrelated value to the
// shader.
Vec4 Row(Vec3 v, float w = 0) { return {v.x, v.y, v.z, w}; }
// What the light adds to a white wall that faces it, against the ambient light.
constexpr float sunFactor = 1.35f, lampFactor = 1.7f;
} // namespace

// Expects `sun` to be chosen already. The w parts of sun and sunDirection stay 0 here;
// DrawShadowMap fills them in.
void Drawer::SetView(const CameraView& eye, const SkyLook& look, int width, int height, Area tile)
{
    // A tile is a part of the picture: the same lens, cut out and enlarged.
    Matrix cut;
    // The middle of the tile in the whole picture, from -1 to 1. For the right half, {0.5, 0, 0.5,
    // 1}, it is 0.5 across: the cut doubles x and shifts it by -1, so 0 to 1 becomes -1 to 1.
    const Vec2 middle{tile.x * 2 + tile.width - 1, tile.y * 2 + tile.height - 1};
    cut.m[0][0] = 1 / tile.width, cut.m[3][0] = -middle.x / tile.width;
    cut.m[1][1] = 1 / tile.height, cut.m[3][1] = -middle.y / tile.height;
    view.viewProjection = cut * eye.whole;
    // The matrix is stored by columns, so a row is gathered across them. The sieve gets the same
    // cut lens as the shaders.
    const auto row = [&m = view.viewProjection.m](int i) { return Vec4{m[0][i], m[1][i], m[2][i], m[3][i]}; };
    lens = {row(0), row(1), row(2), row(3), width, height};

    const Vec3 right = eye.right * eye.halfWidth, up = eye.up * eye.halfHeight;
    view.rayRight = Row(right * tile.width);
    view.rayUp = Row(up * tile.height);
    // The middle ray moves to the middle of the tile, while the two above shrink with its size, so
    // neighbouring tiles join. The fourth number tells the shader of an orthographic camera.
    view.rayForward = Row(eye.forward + right * middle.x + up * middle.y, eye.orthographic ? 1.f : 0.f);
    const float depth = eye.far - eye.near;
    // Kept below an hour, so that as a float it still has steps of about a quarter of a
    // millisecond.
    view.camera = Row(eye.position, float(std::fmod(Clock::time, 3600.0)));
    // The last two turn distance d into depth as z + w / d. With near 1 and far 3 they are 2 and
    // -3, so distance 1 gives -1 and distance 3 gives 1.
    view.depth = {eye.near, eye.far, (eye.far + eye.near) / depth, -2 * eye.far * eye.near / depth};
    view.screen = {float(width), float(height), 1 / float(width), 1 / float(height)};

    // Without a sun the direction is still a unit vector and the light is black, so shaders need
    // no special case.
    view.sunDirection = {0, 1, 0, 0};
    view.sun = {};
    if (sun) {
        // Points towards the sun, against the way its light travels.
        view.sunDirection = Row(-sun->node->Forward());
        view.sun = Linear(sun->colour, 0);
        view.sun = {view.sun.x * sun->intensity * sunFactor, view.sun.y * sun->intensity * sunFactor,
                    view.sun.z * sun->intensity * sunFactor, 0};
    }
    const auto scaled = [](Vec4 v, float s) { return Vec4{v.x * s, v.y * s, v.z * s, v.w}; };
    view.ambientSky = scaled(Linear(look.ambientSky, 0), look.ambient);
    view.ambientGround = scaled(Linear(look.ambientGround, 0), look.ambient);
    view.skyTop = Linear(look.skyTop, 0);
    view.skyHorizon = Linear(look.skyHorizon, 0);
    view.ground = Linear(look.ground, 0);
    // The fourth number is one over the distance, and 0 stands for no fog, which also avoids
    // dividing by zero.
    view.fog = Linear(look.fog, look.fogDistance > 0 ? 1 / look.fogDistance : 0);
    view.haze = {1 / std::max(look.fogHeight, 0.1f), look.exposure, look.reflections, look.sunSize};
    view.clouds = Linear(look.cloudColour, Clamp01(look.clouds));
    const float daylight = (view.sun.y + view.ambientSky.y) * look.exposure; // outshines beams in the air
    // Daylight of 0.3 leaves about 0.94 of a beam, 0.6 leaves half and 1.2 about 0.06. DrawCall
    // multiplies light cones by this.
    const float beams = 1 / (1 + std::pow(daylight / 0.6f, 4.f));
    view.extra = {look.stars, Render::KeywordOn("_SOFTFADE_ON") ? 1.f : 0.f, 0, beams};
}

// Sends the block whole, so it must be called again after a change to `view`. Giving the buffer
// new storage spares waiting for draws that still read the old contents.
void Drawer::UploadView()
{
    gl.BindBuffer(GL_UNIFORM_BUFFER, viewBuffer);
    gl.BufferData(GL_UNIFORM_BUFFER, sizeof view, &view, GL_STREAM_DRAW);
    gl.BindBufferBase(GL_UNIFORM_BUFFER, 0, viewBuffer);
}

// Needs the sun's direction in `view`. Leaves the map's framebuffer and viewport set, so the
// caller must bind its own afterwards.
void Drawer::DrawShadowMap(const CameraView& eye)
{
    const int size = Clamp(Render::settings.shadowMapSize, 256, 2048);
    // Storage is made anew just when the setting changes; shadowSize starts at 0, so the first
    // call gets here too.
    if (size != shadowSize) {
        shadowSize = size;
        if (!shadowTexture) gl.GenTextures(1, &shadowTexture), gl.GenFramebuffers(1, &shadowMap);
        gl.ActiveTexture(GL_TEXTURE1);
        gl.BindTexture(GL_TEXTURE_2D, shadowTexture);
        gl.TexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT16, size, size, 0, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT,
                      nullptr);
        gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        // Reading the texture then compares depths and yields how much is lit; with linear
        // filtering neighbouring answers are blended, which softens the edge.
        gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
        gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
        gl.BindFramebuffer(GL_FRAMEBUFFER, shadowMap);
        gl.FramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, shadowTexture, 0);
        // The framebuffer has depth alone, so drawing of colours is switched off.
        const GLenum none = GL_NONE;
        gl.DrawBuffers(1, &none);
    }

    // A square on the ground ahead of the camera, seen from the sun. Its place moves by whole pixels of the map, so
    // that edges of shadows stand still while the camera moves.
    const float reach = Clamp(Render::settings.shadowDistance, 5.f, 500.f), half = reach * 0.58f;
    const Vec3 toSun{view.sunDirection.x, view.sunDirection.y, view.sunDirection.z};
    // With the sun almost overhead, the cross product with up would be close to zero and have no
    // usable direction, so forward takes its place.
    const Vec3 right = Normalized(Cross(std::fabs(toSun.y) < 0.99f ? Vec3::Up() : Vec3::Forward(), toSun));
    const Vec3 up = Cross(toSun, right);
    // Looking upwards counts as looking level, so the square doesn't leave the ground.
    const Vec3 ahead = Normalized(Vec3{eye.forward.x, std::min(eye.forward.y, 0.f), eye.forward.z});
    // With a half side of 58 the middle lies about 47.6 m ahead. The camera thus stays inside the
    // square with some 10 m behind it.
    Vec3 centre = eye.position + ahead * (eye.orthographic ? eye.near : half * 0.82f);
    const float pixel = 2 * half / float(size);
    const float x = std::floor(Dot(centre, right) / pixel) * pixel, y = std::floor(Dot(centre, up) / pixel) * pixel;
    // Depth isn't moved by whole pixels. The extra 30 m take in things that stand between the sun
    // and the square.
    const float z = Dot(centre, toSun), deep = half + 30;
    // These rows give 0 to 1 across the map: the middle lands at 0.5 and a point `half` to the
    // right at 1.
    view.shadowX = Row(right / (2 * half), 0.5f - x / (2 * half));
    view.shadowY = Row(up / (2 * half), 0.5f - y / (2 * half));
    // The minus makes depth grow away from the sun: z + deep gives 0 and z - deep gives 1.
    view.shadowZ = Row(toSun / (-2 * deep), 0.5f + z / (2 * deep));
    view.sunDirection.w = pixel * 1.4f; // points are looked up this far out of the surface
    view.sun.w = 1 / float(size);
    shadowReach = half * 2.2f;
    shadowsDrawn = true;
    // Has to follow the rows above and come before the first draw that uses them.
    UploadView();

    gl.BindFramebuffer(GL_FRAMEBUFFER, shadowMap);
    gl.Viewport(0, 0, size, size);
    gl.Disable(GL_BLEND);
    // Clearing obeys both the scissor and the depth mask, so they are set before it.
    gl.Disable(GL_SCISSOR_TEST);
    gl.Enable(GL_DEPTH_TEST);
    gl.DepthFunc(GL_LEQUAL);
    gl.DepthMask(GL_TRUE);
    gl.Clear(GL_DEPTH_BUFFER_BIT);
    // Both sides of a surface cast shadows, which is why Sift is told below to keep both.
    gl.Disable(GL_CULL_FACE);
    gl.Enable(GL_POLYGON_OFFSET_FILL);
    // Pushes the stored depth a little away from the sun, more on slopes, so that surfaces don't
    // shade themselves in stripes.
    gl.PolygonOffset(1.5f, 2);
    // Lookup needs 0 to 1 but the sieve -1 to 1, so 0.5 becomes 0. The last row below is constant
    // because the sun's rays are parallel.
    const auto centred = [](Vec4 row) { return Vec4{row.x * 2, row.y * 2, row.z * 2, row.w * 2 - 1}; };
    const TriangleSieve::Lens fromSun{
        centred(view.shadowX), centred(view.shadowY), centred(view.shadowZ), {0, 0, 0, 1}, size, size};
    for (size_t i = 0; i < RenderList::things.size(); ++i) {
        const Thing& thing = RenderList::things[i];
        // How far the box reaches from its middle along an axis: extents (1, 2, 1) along (0.6,
        // 0.8, 0) give 0.6 + 1.6 = 2.2.
        const auto extent = [&](Vec3 axis) {
            return std::fabs(axis.x) * thing.extents.x + std::fabs(axis.y) * thing.extents.y +
                   std::fabs(axis.z) * thing.extents.z;
        };
        const float wide = extent(right), high = extent(up);
        if (std::fabs(Dot(thing.centre, right) - x) > half + wide || std::fabs(Dot(thing.centre, up) - y) > half + high)
            continue;
        // Drops what lies wholly beyond the far end, and what is under 2.4 pixels across both
        // ways, since extents are half sizes.
        if (Dot(thing.centre, toSun) + extent(toSun) < z - deep || std::max(wide, high) < pixel * 1.2f) continue;
        const Model& model = *RenderList::sources[i].model;
        Mesh* mesh = model.mesh.Pointer();
        if (!model.castsShadows || !mesh) continue;

        Vec4 object[11];
        std::copy_n(RenderList::poses[i].toWorld, 3, object);
        // A mesh of three parts with two materials draws two; one with no materials at all still
        // draws its first part as solid.
        for (int slot = 0; slot < std::min(mesh->PartCount(), std::max(model.SlotCount(), 1)); ++slot) {
            const Material* material = model.Shown(slot).Pointer();
            if (model.SlotCount() && !material) continue;
            const Blend blend = material ? material->blend : Blend::Solid;
            // Glass and glowing things cast no shadow in this map.
            if (blend == Blend::Alpha || blend == Blend::Additive) continue;
            if (mesh->PartTopology(slot) != Topology::Triangles) continue;
            const Piece piece = Sift(*mesh, slot, RenderList::poses[i], fromSun, true);
            if (piece.Empty()) continue;
            // A cutout without a picture falls back to the plain depth program and casts the
            // shadow of its full shape.
            Texture* picture = blend == Blend::Cutout ? material->values.textures[0].Pointer() : nullptr;
            const Program& program = Shaders::Use(picture ? ShaderKind::DepthCutout : ShaderKind::Depth);
            if (picture) {
                object[6].w = 1, object[8].w = material->values.values[propertyCutoff].r;
                const Colour t = material->values.values[propertyTiling];
                object[9] = {t.r, t.g, t.b, t.a};
                UseTexture(0, GpuStore::Prepare(*picture));
            }
            // The plain program takes the three rows of the pose; the cutout one also reads the
            // cutoff and tiling further on.
            gl.Uniform4fv(program.object, picture ? 11 : 3, &object[0].x);
            DrawPiece(piece);
        }
    }
    gl.Disable(GL_POLYGON_OFFSET_FILL);
    UseTexture(1, shadowTexture);
}

// Skips the driver when the unit already holds this texture. There are five units, 0 to 4.
void Drawer::UseTexture(int unit, uint32_t texture)
{
    if (usedTextures[unit] == texture) return;
    usedTextures[unit] = texture;
    gl.ActiveTexture(GL_TEXTURE0 + unit);
    gl.BindTexture(GL_TEXTURE_2D, texture);
}

void Drawer::UseArray(uint32_t array)
{
    if (usedArray == array) return;
    usedArray = array;
    gl.BindVertexArray(array);
}

// Leaves blending on; the caller switches it off. With alpha 0.25, glow of 0.6 behind drops to
// 0.45 and the thing adds none itself.
void Drawer::SetBlend(Blend blend)
{
    // Colours come multiplied by their alpha. The picture's own alpha is glow: things in front hide it, lights add to
    // it.
    gl.Enable(GL_BLEND);
    if (blend == Blend::Additive)
        gl.BlendFunc(GL_ONE, GL_ONE);
    else
        gl.BlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
}

// `places` is the size of the array in the chosen variant and at most 8, since a lamp takes three
// of the 24 values. Three lamps in four places send twelve values, the last three zero.
void Drawer::SetLamps(const Program& program, const uint16_t* chosen, int count, int places)
{
    if (places == 0 || program.lights < 0) return;
    Vec4 values[24]; // those that are left over stay dark
    for (int i = 0; i < count; ++i) {
        const Lamp& lamp = lamps[chosen[i]];
        values[i * 3] = Row(lamp.position, lamp.perRange2);
        values[i * 3 + 1] = Row(lamp.colour * lampFactor, lamp.cone);
        values[i * 3 + 2] = Row(lamp.aim, lamp.coneOffset);
    }
    gl.Uniform4fv(program.lights, places * 3, &values[0].x);
}

// Builds the programs for other lamps and distances too, and has the driver finish them by drawing a triangle nowhere.
// Else the picture would stand still when the first car brakes.
void Drawer::WarmUp(ShaderKind kind, int variant, uint32_t indexType, size_t offset)
{
    // The caller's vertex array must be bound, with at least three indices at `offset`.
    if (Render::onlyCaptures) return; // nobody plays
    gl.Enable(GL_SCISSOR_TEST);
    // An empty scissor lets the driver go through a full draw while no pixel changes.
    gl.Scissor(0, 0, 0, 0);
    for (const int lamps : {0, 4, 8})
        for (const int fine : {0, int(variantFine)}) {
            // The remainder strips the fine bit and what lies above it, then the wanted distance
            // and lamp count are added back.
            const int other = variant % variantFine + fine + LampVariant(lamps);
            // Variants already built are skipped, except the caller's own: all its triangles may
            // have been sifted out, so it may not have drawn yet.
            if ((other != variant && Shaders::Built(kind, other)) || (fine && !CanBeFine(kind, other))) continue;
            Shaders::Use(kind, other);
            gl.DrawElements(GL_TRIANGLES, 3, indexType, reinterpret_cast<void*>(offset));
        }
    gl.Disable(GL_SCISSOR_TEST);
}

// With a software driver, drops triangles that the lens doesn't need before they are sent;
// otherwise returns the whole part. The piece holds a view of the indices, and both callers draw
// it before they sift another.
Drawer::Piece Drawer::Sift(Mesh& mesh, int slot, const ThingPose& pose, const TriangleSieve::Lens& ofWorld,
                           bool twoSided)
{
    const GpuMesh& gpu = GpuStore::Prepare(mesh);
    usedArray = 0; // it may have been uploaded
    // Lines, very large meshes and real graphics hardware take the plain way, with the mesh's own
    // index buffer.
    if (!gl.inSoftware || mesh.PartTopology(slot) != Topology::Triangles ||
        mesh.Vertices().size() > TriangleSieve::mostPoints)
        return {gpu, slot, false, {}};
    // Multiplies a row of the lens by the pose, so the sieve can test the mesh's own points
    // without moving them first. The pose's missing fourth row is 0, 0, 0, 1, hence the plain
    // row.w at the end.
    const auto ofMesh = [&to = pose.toWorld](Vec4 row) {
        const auto mixed = [&](float Vec4::*part) {
            return row.x * to[0].*part + row.y * to[1].*part + row.z * to[2].*part;
        };
        return Vec4{mixed(&Vec4::x), mixed(&Vec4::y), mixed(&Vec4::z), mixed(&Vec4::w) + row.w};
    };
    const TriangleSieve::Lens rows{ofMesh(ofWorld.x), ofMesh(ofWorld.y), ofMesh(ofWorld.z),
                                   ofMesh(ofWorld.w), ofWorld.width,     ofWorld.height};
    using Side = TriangleSieve::Side;
    // Mirroring turns the winding round, so the visible side is the other one; DrawCall chooses
    // its front face to match.
    const Side seen = twoSided ? Side::Both : pose.mirrored ? Side::Anticlockwise : Side::Clockwise;
    return {gpu, slot, true, sieve.Sift(mesh.Vertices(), mesh.Indices(slot), rows, seen)};
}

// Also keeps the figures, which DrawSolid reads to decide when to flush.
void Drawer::DrawPiece(const Piece& piece)
{
    const GpuMesh::Part& part = piece.mesh.parts[piece.slot];
    const int count = piece.sifted ? int(piece.indices.size()) : part.count;
    UseArray(piece.mesh.vertexArray);
    if (piece.sifted) {
        gl.BindBuffer(GL_ELEMENT_ARRAY_BUFFER, siftedIndices);
        gl.Fill(GL_ELEMENT_ARRAY_BUFFER, piece.indices);
        gl.DrawElements(GL_TRIANGLES, count, GL_UNSIGNED_SHORT, nullptr);
        // The vertex array remembers its index buffer, so the mesh's own is put back; otherwise
        // the next whole draw, or WarmUp, would read the sifted ones.
        gl.BindBuffer(GL_ELEMENT_ARRAY_BUFFER, piece.mesh.indices);
    } else
        gl.DrawElements(part.mode, count, piece.mesh.indexType, reinterpret_cast<void*>(part.offset));
    figures.calls++;
    // The mode can be something other than triangles, and then dividing by three would mean
    // nothing.
    if (part.mode == GL_TRIANGLES) figures.triangles += count / 3;
}

// Joins a thing's pose, its own property values and its material into eleven vectors, and draws
// one part. Relies on culling being on and leaves it on.
void Drawer::DrawCall(const Call& call)
{
    const Visible& seen = visible[call.visible];
    const Model& model = *RenderList::sources[seen.thing].model;
    const ThingPose& pose = RenderList::poses[seen.thing];
    const Piece piece = Sift(*model.mesh.Pointer(), call.slot, pose, lens, call.material->twoSided);
    // Must be asked before Shaders::Use, which builds the program.
    const bool isNew = !Shaders::Built(call.kind, call.variant);
    if (piece.Empty() && !isNew) return; // a program is better built now than when its thing comes into sight
    const PropertyBlock &own = model.block, &shared = call.material->values;
    // A bit in `held` says that the model overrides this property. With bit 2 set, place 2 comes
    // from the model and the others from the material.
    const auto colour = [&](int place) { return (own.held >> place & 1 ? own : shared).values[place]; };
    const auto texture = [&](int place) {
        // Textures follow the values in the numbering, so their index starts again at 0, while the
        // bit in `held` uses the full number.
        return (own.held >> place & 1 ? own : shared).textures[place - valueProperties].Pointer();
    };

    // The variant bit promises that there is a picture, as the pointer is followed without a test.
    if (call.variant & variantTextured) UseTexture(0, GpuStore::Prepare(*texture(propertyBaseMap)));
    if (call.variant & variantEmissionMap) UseTexture(4, GpuStore::Prepare(*texture(propertyEmissionMap)));
    UseTexture(3, noise);

    const Program& program = Shaders::Use(call.kind, call.variant);
    Vec4 object[11];
    std::copy_n(pose.toWorld, 3, object);
    // Depends on the order of ShaderKind: the kinds up to Glass have smoothness and metal.
    const bool polished = call.kind <= ShaderKind::Glass;
    object[3] = Row(pose.normals[0], polished ? colour(propertySmoothness).r : 0);
    object[4] = Row(pose.normals[1], polished ? colour(propertyMetallic).r : 0);
    object[5] = Row(pose.normals[2], float(seen.lampCount));
    const Colour base = colour(propertyBaseColour);
    // The colour is squared but its alpha isn't, because it is a share and not a light.
    object[6] = Linear(base, base.a);
    if (call.material->keywords & keywordEmission) object[7] = Linear(colour(propertyEmissionColour), 0);
    const float cutoff = colour(propertyCutoff).r;
    if (call.kind == ShaderKind::CarPaint)
        object[8] = Linear(colour(propertyRimColour), cutoff);
    else if (call.kind == ShaderKind::WheelDisc)
        object[8] = {colour(propertyBlurIntensity).r, 0, 0, cutoff};
    else if (call.kind == ShaderKind::LightCone) {
        // Light cones use their tint in place of the base colour, and their strength falls by the
        // share for daylight that SetView worked out.
        const Colour tint = colour(propertyTintColour);
        object[6] = Linear(tint, tint.a);
        object[8] = {colour(propertyIntensity).r * view.extra.w, colour(propertyEdgeSoftness).r,
                     colour(propertyInvFade).r, 0};
    } else
        object[8].w = cutoff;
    const Colour tiling = colour(propertyTiling);
    object[9] = {tiling.r, tiling.g, tiling.b, tiling.a};
    object[10].x = call.material->blend == Blend::Alpha || call.material->blend == Blend::Additive;
    gl.Uniform4fv(program.object, 11, &object[0].x);
    SetLamps(program, seen.lamps, seen.lampCount, LampPlaces(call.variant));

    if (call.material->twoSided) gl.Disable(GL_CULL_FACE);
    // Clockwise is the usual front; a mirrored pose reverses it on the screen.
    gl.FrontFace(pose.mirrored ? GL_CCW : GL_CW);
    DrawPiece(piece);
    const GpuMesh::Part& part = piece.mesh.parts[call.slot];
    // Comes after DrawPiece because it draws with the vertex array that is still bound from there.
    if (isNew && part.mode == GL_TRIANGLES && IsLit(call.kind))
        WarmUp(call.kind, call.variant, piece.mesh.indexType, part.offset);
    if (call.material->twoSided) gl.Enable(GL_CULL_FACE);
}

void Drawer::DrawSolid()
{
    constexpr int portion = 6000; // triangles; a software driver fills in their pixels while it sorts the next
    int sent = figures.triangles;
    for (size_t i = 0; i < solidCount; ++i) {
        DrawCall(calls[i]);
        // With parts of 2500 triangles, the third brings the sum to 7500 and causes a flush.
        // Graphics hardware gets none here.
        if (!gl.inSoftware || figures.triangles - sent < portion) continue;
        sent = figures.triangles;
        gl.Flush();
    }
}

// The caller sets program, textures, framebuffer and viewport, and must have culling off.
void Drawer::DrawWhole()
{
    UseArray(wholeArray);
    gl.DrawArrays(GL_TRIANGLES, 0, 3);
}

void Drawer::DrawSky()
{
    Shaders::Use(ShaderKind::Sky);
    UseTexture(3, noise);
    // The sky must leave no depth behind, since later passes read depth to find surfaces.
    gl.DepthMask(GL_FALSE);
    // The big triangle runs anticlockwise, so with a clockwise front it would be culled.
    gl.Disable(GL_CULL_FACE);
    DrawWhole();
    gl.Enable(GL_CULL_FACE);
    gl.DepthMask(GL_TRUE);
}

// Draws a box around each decal, and the shader finds the surface inside it from the depth. Works
// on the solid picture, so the scene's depth must be complete by then.
void Drawer::DrawDecals(const CameraView& eye, uint32_t layers)
{
    bool any = false;
    for (const Decal* decal : RenderList::decals) {
        const Material* material = decal->material.Pointer();
        // Written as a negation so that a fade that isn't a number is skipped as well.
        if (!material || ShaderKind(material->shader) != ShaderKind::Decal || !(decal->fade > 0)) continue;
        if (!(layers & LayerBit(decal->node->layer))) continue;
        Texture* picture = material->values.textures[propertyDecalMap - valueProperties].Pointer();
        const Node& node = *decal->node;
        const Vec3 scale = decal->scaleWithNode ? node.Scale() : Vec3::One();
        const Vec3 size = Scaled(decal->size, scale),
                   middle = node.Position() + node.Rotation() * Scaled(decal->pivot, scale);
        const float distance = Distance(middle, eye.position);
        // A box without volume is skipped because the rows below divide by its sizes. Negative
        // sizes are allowed and mirror it.
        if (!picture || distance > decal->drawDistance || size.x * size.y * size.z == 0) continue;
        const Vec3 axes[] = {node.Right(), node.Up(), node.Forward()};
        // An upright box around the turned one, for the view test and the choice of lamps. A side
        // of 2 turned by 45 degrees against two axes reaches 0.71 along each.
        Thing place{middle, {}};
        for (int a = 0; a < 3; ++a)
            place.extents +=
                Vec3{std::fabs(axes[a].x), std::fabs(axes[a].y), std::fabs(axes[a].z)} * (std::fabs(size[a]) / 2);
        if (eye.planes.Outside(Box::Around(middle, place.extents * 2))) continue;

        // The shader reads the scene's depth, so that texture mustn't be attached while it draws.
        // Binding waits for the first decal that passes the tests.
        if (!any) gl.BindFramebuffer(GL_FRAMEBUFFER, now->flat);
        any = true;
        Vec4 object[11];
        // The way back from box to world takes places 3, 4 and 7, because 6 and 8 hold colour and
        // blending.
        Vec4* const toWorld[] = {&object[3], &object[4], &object[7]};
        for (int a = 0; a < 3; ++a) {
            // Turns a point in the world into box coordinates: the middle gives 0 and the sides
            // -0.5 and 0.5, the same as in the box made by Open.
            object[a] = Row(axes[a] / size[a], -Dot(axes[a], middle) / size[a]);
            *toWorld[a] = {axes[0][a] * size.x, axes[1][a] * size.y, axes[2][a] * size.z, middle[a]};
        }
        // Eight is also the most that SetLamps can carry.
        uint16_t chosen[8];
        const int count = RenderList::Strongest(lamps, place, Render::settings.maxLights, chosen);
        // Fades out over the last tenth of the distance: with 50 m, a decal at 47 m keeps 3 / 5 =
        // 0.6. The minimum avoids dividing by zero.
        const float late = Clamp01((decal->drawDistance - distance) / std::max(decal->drawDistance * 0.1f, 0.01f));
        object[6] = Linear(material->values.values[propertyBaseColour],
                           Clamp01(decal->fade) * material->values.values[propertyIntensity].r * late);
        object[8].x = material->blend == Blend::Additive;
        const bool isNew = !Shaders::Built(ShaderKind::Decal, LampVariant(count));
        const Program& program = Shaders::Use(ShaderKind::Decal, LampVariant(count));
        UseTexture(0, GpuStore::Prepare(*picture));
        UseTexture(2, now->depth);
        gl.Uniform4fv(program.object, 11, &object[0].x);
        SetLamps(program, chosen, count, LampPlaces(LampVariant(count)));
        SetBlend(material->blend);
        // Replaces the factors from SetBlend so that the picture's alpha, its glow, stays as it
        // was under the decal.
        if (material->blend == Blend::Alpha) gl.BlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
        // The far sides are drawn, whatever stands before them: so it works from inside the box as well.
        gl.DepthMask(GL_FALSE);
        gl.Disable(GL_DEPTH_TEST);
        gl.CullFace(GL_FRONT);
        // An odd number of negative sizes turns the box inside out, so the winding is swapped to
        // keep culling the near sides.
        gl.FrontFace(size.x * size.y * size.z < 0 ? GL_CCW : GL_CW);
        UseArray(boxArray);
        gl.DrawElements(GL_TRIANGLES, 36, GL_UNSIGNED_SHORT, nullptr);
        if (isNew) WarmUp(ShaderKind::Decal, LampVariant(count), GL_UNSIGNED_SHORT, 0);
        // The state goes back after each decal, as the code that follows expects ordinary culling
        // and depth.
        gl.CullFace(GL_BACK);
        gl.Enable(GL_DEPTH_TEST);
        gl.DepthMask(GL_TRUE);
        gl.Disable(GL_BLEND);
        figures.calls++;
    }
    // The framebuffer was changed just if a decal was drawn; later passes need the one with depth.
    if (any) gl.BindFramebuffer(GL_FRAMEBUFFER, now->scene);
}
