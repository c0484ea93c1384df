#include "engine/render/passes/GlObjects.h"

#include "engine/render/Gl.h"
#include "engine/render/Shaders.h"

DrawnPicture::DrawnPicture(DrawnKind kind, int width, int height)
{
    const bool shadow = kind == DrawnKind::Shadow, depth = shadow || kind == DrawnKind::Depth;
    const GLint filter = shadow || kind == DrawnKind::Smooth ? GL_LINEAR : GL_NEAREST;
    gl.GenTextures(1, &texture);
    gl.ActiveTexture(GL_TEXTURE0 + unitUploads);
    gl.BindTexture(GL_TEXTURE_2D, texture);
    if (depth)
        gl.TexImage2D(GL_TEXTURE_2D, 0, shadow ? GL_DEPTH_COMPONENT16 : GL_DEPTH_COMPONENT24, width, height, 0,
                      GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, nullptr);
    else gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    if (shadow) gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    gl.GenFramebuffers(1, &framebuffer);
    gl.BindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    gl.FramebufferTexture2D(GL_FRAMEBUFFER, depth ? GL_DEPTH_ATTACHMENT : GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture,
                            0);
}

DrawnPicture::~DrawnPicture()
{
    gl.DeleteFramebuffers(1, &framebuffer);
    gl.DeleteTextures(1, &texture);
}

CornerArray::CornerArray(size_t cornerSize, std::initializer_list<CornerPart> parts)
{
    GLuint indexBuffer = 0;
    gl.GenVertexArrays(1, &array);
    gl.GenBuffers(1, &cornerBuffer);
    gl.GenBuffers(1, &indexBuffer);
    gl.BindVertexArray(array);
    gl.BindBuffer(GL_ARRAY_BUFFER, cornerBuffer);
    gl.BindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer); // stays with the array
    for (const CornerPart& part : parts) {
        const bool colour = part.floats == 0;
        gl.EnableVertexAttribArray(GLuint(part.place));
        gl.VertexAttribPointer(GLuint(part.place), colour ? 4 : part.floats, colour ? GL_UNSIGNED_BYTE : GL_FLOAT,
                               colour, GLsizei(cornerSize), reinterpret_cast<void*>(part.offset));
    }
}

void CornerArray::Use() const { gl.BindVertexArray(array); }

void CornerArray::FillBytes(std::span<const std::byte> corners, std::span<const std::byte> indices) const
{
    Use();
    gl.BindBuffer(GL_ARRAY_BUFFER, cornerBuffer);
    gl.Fill(GL_ARRAY_BUFFER, corners);
    if (!indices.empty()) gl.Fill(GL_ELEMENT_ARRAY_BUFFER, indices);
}
