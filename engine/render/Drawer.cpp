#include "engine/render/Drawer.h"

#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/render/Gl.h"
#include "engine/render/GpuStore.h"
#include "engine/render/Light.h"
#include "engine/render/Model.h"

#include <algorithm>
#include <ctime>

void Drawer::Draw(Camera& camera, uint32_t framebuffer, int fullWidth, int fullHeight, Area tile, float resolution)
{
    resolution = Clamp(resolution, 0.5f, 1.f);
    const int width = std::max(RoundToInt(float(fullWidth) * resolution), 1);
    const int height = std::max(RoundToInt(float(fullHeight) * resolution), 1);
    double start = Clock::Stopwatch();
    const double uploadsBefore = GpuStore::seconds;
    now = &BuffersFor(width, height);
    depthCopied = false;
    usedTextures.fill(0);
    usedArray = 0;

    static const SkyLook noEnvironment;
    const Environment* environment = Environment::Current().Pointer();
    const SkyLook& look = environment ? *environment : noEnvironment;
    const float aspect = camera.target ? camera.Aspect() : float(width) * tile.height / (float(height) * tile.width);
    const CameraView eye = CameraView::Of(camera, aspect);

    sun = RenderList::Sun();
    RenderList::CollectLamps(lamps, sun, &eye.planes);
    SetView(eye, look, width, height, tile);
    FindThings(camera, eye);
    figures.cullSeconds += Clock::Stopwatch() - start;
    start = Clock::Stopwatch();

    shadowsDrawn = false;
    StageDone(Render::stageCount);
    UploadView();
    const bool map = camera.target && camera.orthographic; // flat shapes seen from above
    if (camera.drawShadows && !map && Render::settings.shadows && sun && sun->shadows) {
        DrawShadowMap(eye);
        UploadView();
    }
    StageDone(Render::stageShadowMap);
    seeThrough.clear();
    Paint(eye, look, camera.layers);
    FindCalls(eye);

    gl.BindFramebuffer(GL_FRAMEBUFFER, now->scene);
    gl.Viewport(0, 0, width, height);
    gl.Disable(GL_BLEND);
    gl.Disable(GL_SCISSOR_TEST);
    gl.DepthMask(GL_TRUE);
    gl.ClearColor(camera.background.r, camera.background.g, camera.background.b, 0.5f);
    gl.Clear(camera.drawSky ? GL_DEPTH_BUFFER_BIT : GL_DEPTH_BUFFER_BIT | GL_COLOR_BUFFER_BIT);
    gl.Enable(GL_DEPTH_TEST);
    gl.DepthFunc(GL_LEQUAL);
    gl.Enable(GL_CULL_FACE);
    DrawSolid();
    StageDone(Render::stageSolid);
    if (camera.drawSky) DrawSky();
    StageDone(Render::stageSky);
    DrawDecals(eye, camera.layers);
    StageDone(Render::stageDecals);
    DrawSeeThrough();
    DrawFlares(eye, camera.layers);
    DrawLines();
    StageDone(Render::stageSeeThrough);
    Finish(camera, framebuffer, fullWidth, fullHeight, tile);
    StageDone(Render::stageEffects);
    const double uploads = GpuStore::seconds - uploadsBefore;
    figures.uploadSeconds += uploads;
    figures.drawSeconds += Clock::Stopwatch() - start - uploads;
}

bool Render::measureStages = false;

void Drawer::StageDone(Render::Stage stage)
{
    if (!Render::measureStages) return;
    gl.Finish();
    const double time = double(std::clock()) / CLOCKS_PER_SEC;
    if (stage < Render::stageCount) figures.stageSeconds[stage] += time - stageBegan;
    stageBegan = time;
}

void Drawer::FindThings(const Camera& camera, const CameraView& eye)
{
    visible.clear();
    const Vec4* planes = eye.planes.planes;
    // What is smaller than about a pixel is left out.
    const float least = eye.orthographic ? 0 : eye.halfHeight * 1.2f / float(std::max(now->height, 1));
    for (size_t i = 0; i < RenderList::things.size(); ++i) {
        const Thing& thing = RenderList::things[i];
        bool outside = false;
        for (int p = 0; p < 6 && !outside; ++p) {
            const Vec3 n{planes[p].x, planes[p].y, planes[p].z};
            const float reach =
                std::fabs(n.x) * thing.extents.x + std::fabs(n.y) * thing.extents.y + std::fabs(n.z) * thing.extents.z;
            outside = Dot(n, thing.centre) + planes[p].w < -reach;
        }
        if (outside) continue;
        const Vec3 off = eye.position - thing.centre;
        if (LengthSquared(thing.extents) < LengthSquared(off) * least * least) continue;
        const Model& model = *RenderList::sources[i].model;
        if (model.onlyShadow || !(camera.layers & LayerBit(model.node->layer))) continue;
        const Vec3 gap{std::max(std::fabs(off.x) - thing.extents.x, 0.f),
                       std::max(std::fabs(off.y) - thing.extents.y, 0.f),
                       std::max(std::fabs(off.z) - thing.extents.z, 0.f)};
        visible.push_back({int(i), Length(gap), 0, {}});
    }
    const int most = Render::settings.maxLights;
    for (Visible& v : visible)
        v.lampCount = uint8_t(RenderList::Strongest(lamps, RenderList::things[v.thing], most, v.lamps));
    figures.renderers += int(RenderList::things.size());
    figures.drawn += int(visible.size());
    figures.lights += int(lamps.size());
}

// Its triangles are so small in the picture that light looks the same when it is worked out at their corners.
bool Drawer::IsFine(const Call& call, const CameraView& eye)
{
    if (!CanBeFine(call.kind, call.variant)) return false;
    const Visible& seen = visible[call.visible];
    const GpuMesh& mesh = GpuStore::Prepare(*RenderList::sources[seen.thing].model->mesh.Pointer());
    float scale = 0;
    for (const Vec4& row : RenderList::poses[seen.thing].toWorld)
        scale = std::max(scale, Length(Vec3{row.x, row.y, row.z}));
    const float metres = 2 * eye.halfHeight * (eye.orthographic ? 1 : seen.distance); // of the picture's height
    const float pixels = (HasPlainGloss(call.kind, call.variant) ? 16 : 40) * (Render::QualityLevel() == 0 ? 2 : 1);
    return mesh.parts[call.slot].grain * scale * float(now->height) < pixels * metres;
}

void Drawer::FindCalls(const CameraView& eye)
{
    static const Ref<Material> plain = Material::Create("Lit"); // for models without any material
    calls.clear();
    for (size_t v = 0; v < visible.size(); ++v) {
        const Visible& seen = visible[v];
        const Model& model = *RenderList::sources[seen.thing].model;
        const Mesh* mesh = model.mesh.Pointer();
        if (!mesh) continue;
        const int slots = model.SlotCount();
        for (int slot = 0; slot < std::min(mesh->PartCount(), std::max(slots, 1)); ++slot) {
            const Material* material = slots ? model.Shown(slot).Pointer() : plain.Pointer();
            if (!material || mesh->Indices(slot).empty()) continue;
            const ShaderKind kind = ShaderKind(material->shader);
            if (kind == ShaderKind::Decal) continue;
            const PropertyBlock& own = model.block;
            const auto value = [&](int place) {
                return (own.held >> place & 1 ? own : material->values).values[place].r;
            };
            const auto holds = [&](int place) {
                return bool((own.held >> place & 1 ? own : material->values).textures[place - valueProperties]);
            };
            int variant = holds(propertyBaseMap) ? variantTextured : 0;
            if (material->blend == Blend::Cutout) variant |= variantCutout;
            if (IsLit(kind)) {
                variant |= LampVariant(seen.lampCount);
                if (shadowsDrawn && model.receivesShadows && seen.distance < shadowReach)
                    variant |= variantShadows | (Render::settings.softShadows ? variantSoftShadows : 0);
                if (kind == ShaderKind::Lit && (value(propertySmoothness) > 0.05f || value(propertyMetallic) > 0.05f))
                    variant |= variantGloss;
                if (material->twoSided) variant |= variantTwoSided;
                if (holds(propertyEmissionMap)) variant |= variantEmissionMap; // also while it is off
            }
            const bool clear = material->blend == Blend::Alpha || material->blend == Blend::Additive;
            Call call{0, uint32_t(v), uint16_t(slot), uint16_t(variant), kind, material};
            if (IsFine(call, eye)) call.variant |= variantFine;
            // What hides most comes first: near things, the ground after what stands on it, a car's paint before what
            // lies below. In a few steps; within a step by program, material and mesh.
            const float size = Length(RenderList::things[seen.thing].extents);
            const float rank = kind == ShaderKind::CarPaint ? seen.distance / 2 : seen.distance + size / 2;
            const uint64_t step = uint64_t(Clamp(int(std::log2(rank + 4) * 2.2f) - 4, 0, 15));
            const auto number = [](const void* pointer) { return uint64_t(uintptr_t(pointer) >> 5 & 0x3fffff); };
            call.key = uint64_t(clear) << 63 | step << 59 | uint64_t(kind) << 54 | uint64_t(call.variant) << 44 |
                       number(material) << 22 | number(mesh);
            calls.push_back(call);
        }
    }
    usedArray = 0; // meshes were uploaded
    std::sort(calls.begin(), calls.end(), [](const Call& a, const Call& b) { return a.key < b.key; });
    solidCount = calls.size();
    while (solidCount > 0 && calls[solidCount - 1].key >> 63) --solidCount;
    for (size_t i = solidCount; i < calls.size(); ++i) {
        const Thing& thing = RenderList::things[visible[calls[i].visible].thing];
        seeThrough.push_back({Distance(eye.position, thing.centre), int(i)});
    }
    std::sort(seeThrough.begin(), seeThrough.end(),
              [](const SeeThrough& a, const SeeThrough& b) { return a.distance > b.distance; });
}
