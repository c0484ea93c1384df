#include "engine/render/passes/Drawer.h"

#include "engine/core/Clock.h"
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/render/Gl.h"
#include "engine/render/GpuStore.h"
#include "engine/render/Light.h"

#include <algorithm>
#include <ctime>

bool Render::measureStages = false;

Drawer::~Drawer() { Shaders::Forget(); }

bool Drawer::Works()
{
    gl.BindFramebuffer(GL_FRAMEBUFFER, buffers.For(64, 64).framebuffer);
    return gl.CheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
}

void Drawer::Draw(Camera& camera, uint32_t framebuffer, int fullWidth, int fullHeight, Area tile, float resolution)
{
    const double start = Clock::Stopwatch(), uploadsBefore = GpuStore::seconds;
    resolution = Clamp(resolution, 0.5f, 1.f);
    const int width = std::max(RoundToInt(float(fullWidth) * resolution), 1);
    const int height = std::max(RoundToInt(float(fullHeight) * resolution), 1);
    const float aspect = camera.target ? camera.Aspect() : float(width) * tile.height / (float(height) * tile.width);
    static const SkyLook noEnvironment;
    const Environment* environment = Environment::Current().Pointer();
    const SkyLook& look = environment ? *environment : noEnvironment;

    pen.Forget();
    view.buffers = &buffers.For(width, height);
    view.buffers->Begin();
    view.Take(camera, aspect, look, width, height, tile);
    fixedLamps.Prepare();
    surfaces.FindThings();
    const double found = Clock::Stopwatch();
    pen.figures.cullSeconds += found - start;

    StageDone(Render::stageCount);
    DrawScene(camera, look);
    effects.Draw(camera, framebuffer, fullWidth, fullHeight, tile);
    StageDone(Render::stageEffects);
    const double uploads = GpuStore::seconds - uploadsBefore;
    pen.figures.uploadSeconds += uploads;
    pen.figures.drawSeconds += Clock::Stopwatch() - found - uploads;
}

void Drawer::DrawScene(const Camera& camera, const SkyLook& look)
{
    DrawShadows(camera);
    StageDone(Render::stageShadowMap);
    seeThrough.clear();
    stream.Paint(look, seeThrough);
    surfaces.FindCalls(seeThrough);
    Clear(camera);
    surfaces.DrawSolid();
    StageDone(Render::stageSolid);
    if (camera.drawSky) sky.Draw();
    StageDone(Render::stageSky);
    decals.Draw();
    StageDone(Render::stageDecals);
    DrawSeeThrough();
    flares.Draw();
    StageDone(Render::stageSeeThrough);
}

void Drawer::DrawShadows(const Camera& camera)
{
    const bool map = camera.target && camera.orthographic; // flat shapes seen from above
    if (camera.drawShadows && !map && Render::settings.shadows && view.sun && view.sun->shadows)
        return shadowMap.Draw();
    shadowMap.Leave();
    view.Upload();
}

void Drawer::Clear(const Camera& camera)
{
    gl.BindFramebuffer(GL_FRAMEBUFFER, view.buffers->framebuffer);
    gl.Viewport(0, 0, view.width, view.height);
    gl.Disable(GL_BLEND);
    gl.Disable(GL_SCISSOR_TEST);
    gl.DepthMask(GL_TRUE);
    gl.ClearColor(camera.background.r, camera.background.g, camera.background.b, 0.5f);
    gl.Clear(camera.drawSky ? GL_DEPTH_BUFFER_BIT : GL_DEPTH_BUFFER_BIT | GL_COLOR_BUFFER_BIT);
    gl.Enable(GL_DEPTH_TEST);
    gl.DepthFunc(GL_LEQUAL);
    gl.Enable(GL_CULL_FACE);
}

void Drawer::DrawSeeThrough()
{
    std::sort(seeThrough.begin(), seeThrough.end(),
              [](const SeeThrough& a, const SeeThrough& b) { return a.distance > b.distance; });
    gl.DepthMask(GL_FALSE);
    for (const SeeThrough& item : seeThrough)
        if (item.call >= 0) surfaces.DrawSeeThrough(item.call);
        else stream.Draw(item.first, item.end);
    gl.Disable(GL_BLEND);
    gl.DepthMask(GL_TRUE);
}

void Drawer::StageDone(Render::Stage stage)
{
    if (!Render::measureStages) return;
    gl.Finish();
    const double time = double(std::clock()) / CLOCKS_PER_SEC;
    if (stage < Render::stageCount) pen.figures.stageSeconds[stage] += time - stageBegan;
    stageBegan = time;
}
