// See-through things, far ones first: models, and what renderers paint anew for each picture. Flares, debug lines.
#include "engine/core/Node.h"
#include "engine/math/Matrix.h"
#include "engine/render/DebugLines.h"
#include "engine/render/Drawer.h"
#include "engine/render/Environment.h"
#include "engine/render/Flare.h"
#include "engine/render/Gl.h"
#include "engine/render/GpuStore.h"
#include "engine/render/Light.h"
#include "engine/render/Particles.h"
#include "engine/render/Texture.h"

#include <algorithm>

class Drawer::StreamPainter : public Painter {
public:
    StreamPainter(Drawer& d, const CameraView& e, Colour l) : drawer(d), eye(e), light(l) {}

    Vec3 CameraPosition() const override { return eye.position; }
    Vec3 CameraRight() const override { return eye.right; }
    Vec3 CameraUp() const override { return eye.up; }
    Vec3 CameraForward() const override { return eye.forward; }
    float PixelsPerMetre(float distance) const override
    {
        return float(drawer.now->height) * 0.5f / (eye.halfHeight * (eye.orthographic ? 1 : std::max(distance, 0.01f)));
    }
    Colour SceneLight() const override { return light; }

    void Begin(Ref<Texture> texture, Blend blend) override
    {
        Texture* picture = texture ? texture.Pointer() : drawer.dot.Pointer();
        const uint32_t name = GpuStore::Prepare(*picture);
        if (!drawer.batches.empty()) {
            const StreamBatch& last = drawer.batches.back();
            if (last.texture == name && last.blend == blend && int(drawer.batches.size()) > batchesBefore) return;
        }
        drawer.batches.push_back({name, blend, drawer.indices.size(), 0});
    }
    void Quad(const Corner (&corners)[4]) override
    {
        const uint32_t n = uint32_t(drawer.corners.size());
        drawer.corners.insert(drawer.corners.end(), corners, corners + 4);
        drawer.indices.insert(drawer.indices.end(), {n, n + 1, n + 2, n, n + 2, n + 3});
        drawer.batches.back().count += 6;
    }
    void Draw(const UiMesh& mesh, Ref<Texture> texture, const Node& place) override
    {
        Begin(texture ? texture : Texture::White(), Blend::Alpha);
        const uint32_t n = uint32_t(drawer.corners.size());
        const Matrix pose = place.LocalToWorld();
        for (const UiMesh::Corner& c : mesh.corners)
            drawer.corners.push_back({pose.Point({c.position.x, c.position.y, 0}), c.uv, c.colour});
        for (uint32_t i : mesh.indices) drawer.indices.push_back(n + i);
        drawer.batches.back().count += mesh.indices.size();
    }

    int batchesBefore = 0; // those of earlier renderers are never added to

private:
    Drawer& drawer;
    const CameraView& eye;
    Colour light;
};

void Drawer::Paint(const CameraView& eye, const SkyLook& look, uint32_t layers)
{
    corners.clear();
    indices.clear();
    batches.clear();
    // What a grey cloud of dust or smoke gets from all sides, as it will be seen.
    const auto seen = [&](float sky, float ground, float sunlight) {
        return Clamp01(std::sqrt((sky * 0.6f + ground * 0.4f + sunlight * 0.45f) * look.exposure));
    };
    const Colour light{seen(view.ambientSky.x, view.ambientGround.x, view.sun.x),
                       seen(view.ambientSky.y, view.ambientGround.y, view.sun.y),
                       seen(view.ambientSky.z, view.ambientGround.z, view.sun.z), 1};
    StreamPainter painter(*this, eye, light);
    for (Renderer* renderer : RenderList::painters) {
        if (!(layers & LayerBit(renderer->node->layer))) continue;
        const Box box = renderer->WorldBounds();
        if (box.IsEmpty() || eye.planes.Outside(box)) continue;
        const int first = painter.batchesBefore = int(batches.size());
        renderer->Paint(painter);
        if (int(batches.size()) > first)
            seeThrough.push_back({Distance(eye.position, box.Centre()), -1, first, int(batches.size())});
    }
    if (indices.empty()) return;
    usedArray = 0;
    UseArray(streamArray);
    gl.BindBuffer(GL_ARRAY_BUFFER, streamBuffer);
    gl.Fill(GL_ARRAY_BUFFER, corners);
    gl.BindBuffer(GL_ELEMENT_ARRAY_BUFFER, streamIndices);
    gl.Fill(GL_ELEMENT_ARRAY_BUFFER, indices);
}

void Drawer::DrawSeeThrough()
{
    gl.DepthMask(GL_FALSE);
    for (const SeeThrough& item : seeThrough) {
        if (item.call >= 0) {
            const Call& call = calls[item.call];
            if (call.kind == ShaderKind::LightCone && view.extra.w < 0.03f) continue;
            SetBlend(call.material->blend);
            // Marks and light pools lie a few centimetres above the road: far away that is less than depth can tell.
            const bool lies = call.kind == ShaderKind::SkidMark || call.kind == ShaderKind::LightCone;
            if (call.kind == ShaderKind::LightCone && view.extra.y > 0.5f) {
                NeedDepthCopy();
                UseTexture(2, now->depthCopyTexture);
            }
            if (lies) gl.Enable(GL_POLYGON_OFFSET_FILL), gl.PolygonOffset(-2, -8);
            DrawCall(call);
            if (lies) gl.Disable(GL_POLYGON_OFFSET_FILL);
            continue;
        }
        const Program& program = Shaders::Use(ShaderKind::Stream);
        UseArray(streamArray);
        gl.Disable(GL_CULL_FACE);
        for (int b = item.first; b < item.end; ++b) {
            const StreamBatch& batch = batches[b];
            SetBlend(batch.blend);
            UseTexture(0, batch.texture);
            const Vec4 object{batch.blend == Blend::Additive ? 1.f : 0.f, 0, 0, 0};
            gl.Uniform4fv(program.object, 1, &object.x);
            gl.DrawElements(GL_TRIANGLES, GLsizei(batch.count), GL_UNSIGNED_INT,
                            reinterpret_cast<void*>(batch.first * 4));
            figures.calls++;
            figures.triangles += int(batch.count / 3);
        }
        gl.Enable(GL_CULL_FACE);
    }
    gl.Disable(GL_BLEND);
    gl.DepthMask(GL_TRUE);
}

namespace {
struct FlareCorner {
    Vec3 lamp, sizeAndSide;
    Vec2 uv;
    uint32_t colour;
};
} // namespace

void Drawer::DrawFlares(const CameraView& eye, uint32_t layers)
{
    static std::vector<FlareCorner> list;
    struct Batch {
        uint32_t texture;
        int first, count;
    };
    static std::vector<Batch> flareBatches;
    list.clear();
    flareBatches.clear();
    for (const Flare* flare : RenderList::flares) {
        if (!(flare->intensity > 0)) continue; // also below 0: a lamp seen from behind
        if (!(layers & LayerBit(flare->node->layer))) continue;
        const Vec3 lamp = flare->node->Position(), off = lamp - eye.position;
        const float distance = Length(off);
        if (distance > flare->maxDistance || Dot(off, eye.forward) < eye.near) continue;
        const float growth = 1 + distance * 0.02f; // far lamps keep a visible spot
        if (eye.planes.Outside(Box::Around(lamp, Vec3::One() * (flare->size * growth)))) continue;
        float strength = flare->intensity * Clamp01((flare->maxDistance - distance) / (flare->maxDistance * 0.2f));
        if (flare->attenuateByShape)
            if (const Ref<Light> light = flare->node->Get<Light>(); light && light->shape == LightShape::Spot)
                strength *= Clamp01(Dot(light->node->Forward(), off * (-1 / std::max(distance, 0.01f))) * 1.5f);
        const Colour c = flare->colour * std::min(strength, 1.f);
        const uint32_t texture = GpuStore::Prepare(flare->picture ? *flare->picture : *star);
        if (flareBatches.empty() || flareBatches.back().texture != texture)
            flareBatches.push_back({texture, int(list.size()), 0});
        const float size = flare->size * growth * (0.6f + 0.4f * std::min(strength, 2.f)) * 0.5f;
        const uint32_t colour = UiMesh::Pack({c.r, c.g, c.b, 1});
        const auto corner = [&](float x, float y) {
            list.push_back({lamp, {size, x, y}, {x * 0.5f + 0.5f, y * 0.5f + 0.5f}, colour});
        };
        corner(-1, -1), corner(-1, 1), corner(1, 1), corner(-1, -1), corner(1, 1), corner(1, -1);
        flareBatches.back().count += 6;
    }
    if (list.empty()) return;
    gl.BindFramebuffer(GL_FRAMEBUFFER, now->flat);
    Shaders::Use(ShaderKind::Flare);
    UseTexture(2, now->depth);
    UseArray(flareArray);
    gl.BindBuffer(GL_ARRAY_BUFFER, flareBuffer);
    gl.Fill(GL_ARRAY_BUFFER, list);
    gl.Disable(GL_CULL_FACE);
    gl.Disable(GL_DEPTH_TEST);
    SetBlend(Blend::Additive);
    for (const Batch& batch : flareBatches) {
        UseTexture(0, batch.texture);
        gl.DrawArrays(GL_TRIANGLES, batch.first, batch.count);
        figures.calls++;
    }
    gl.BindFramebuffer(GL_FRAMEBUFFER, now->scene);
    gl.Disable(GL_BLEND);
    gl.Enable(GL_DEPTH_TEST);
    gl.Enable(GL_CULL_FACE);
}

void Drawer::DrawLines()
{
    const std::vector<DebugLines::Corner>& lines = DebugLines::Current();
    if (lines.empty()) return;
    static std::vector<Painter::Corner> list;
    list.clear();
    for (const DebugLines::Corner& c : lines) list.push_back({c.position, {}, c.colour});
    Shaders::Use(ShaderKind::Lines);
    UseArray(streamArray);
    gl.BindBuffer(GL_ARRAY_BUFFER, streamBuffer);
    gl.Fill(GL_ARRAY_BUFFER, list);
    gl.DrawArrays(GL_LINES, 0, GLsizei(list.size()));
    figures.calls++;
}
