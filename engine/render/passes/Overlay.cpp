#include "engine/render/passes/Overlay.h"

#include "engine/math/Numbers.h"
#include "engine/render/Gl.h"
#include "engine/render/Shaders.h"
#include "engine/render/UiMesh.h"
#include "engine/render/passes/Pen.h"

Overlay::Overlay(Pen& p) : pen(p), array(sizeof(UiMesh::Corner), {{0, 2, 0}, {2, 2, 8}, {3, 0, 16}}) {}

void Overlay::Begin(uint32_t framebuffer, int w, int h, float s, Vec2 o)
{
    gl.BindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    gl.Viewport(0, 0, w, h);
    gl.Disable(GL_DEPTH_TEST);
    gl.Disable(GL_CULL_FACE);
    gl.Enable(GL_BLEND);
    gl.BlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    width = float(w), height = float(h), scale = s, offset = o;
}

void Overlay::Draw(const UiMesh& mesh, uint32_t texture, Area clip)
{
    if (mesh.Empty()) return;
    Clip(clip);
    const Program& program = Shaders::Use(ShaderKind::Interface);
    pen.Forget(); // the interface makes and drops pictures while it draws
    pen.UseTexture(unitBaseMap, texture);
    const Vec4 toPicture{2 * scale / width, 2 * scale / height, -2 * offset.x / width - 1, -2 * offset.y / height - 1};
    gl.Uniform4fv(program.object, 1, &toPicture.x);
    array.Fill(mesh.corners, mesh.indices);
    gl.DrawElements(GL_TRIANGLES, GLsizei(mesh.indices.size()), GL_UNSIGNED_INT, nullptr);
    pen.Count(int(mesh.indices.size()));
    gl.Disable(GL_SCISSOR_TEST);
}

void Overlay::Clip(Area clip) // an empty one clips nothing
{
    if (clip.width <= 0 && clip.height <= 0) return gl.Disable(GL_SCISSOR_TEST);
    const auto pixel = [&](float x, float from) { return RoundToInt(x * scale - from); };
    const int x = pixel(clip.x, offset.x), y = pixel(clip.y, offset.y);
    const int right = pixel(clip.x + clip.width, offset.x), top = pixel(clip.y + clip.height, offset.y);
    gl.Enable(GL_SCISSOR_TEST);
    gl.Scissor(x, y, std::max(right - x, 0), std::max(top - y, 0));
}
