#pragma once
// OpenGL ES 3, found at run time: the game also starts where no graphics library is installed. Only the .cpp files
// that draw include this.
#include <GLES3/gl3.h>
#include <cstddef>

#define GL_FUNCTIONS(X)                                                                                                \
    X(ActiveTexture)                                                                                                   \
    X(AttachShader)                                                                                                    \
    X(BindAttribLocation)                                                                                              \
    X(BindBuffer)                                                                                                      \
    X(BindBufferBase)                                                                                                  \
    X(BindFramebuffer)                                                                                                 \
    X(BindTexture)                                                                                                     \
    X(BindVertexArray)                                                                                                 \
    X(BlendFunc)                                                                                                       \
    X(BlendFuncSeparate)                                                                                               \
    X(BlitFramebuffer)                                                                                                 \
    X(BufferData)                                                                                                      \
    X(BufferSubData)                                                                                                   \
    X(CheckFramebufferStatus)                                                                                          \
    X(Clear)                                                                                                           \
    X(ClearColor)                                                                                                      \
    X(CompileShader)                                                                                                   \
    X(CreateProgram)                                                                                                   \
    X(CreateShader)                                                                                                    \
    X(CullFace)                                                                                                        \
    X(DeleteBuffers)                                                                                                   \
    X(DeleteFramebuffers)                                                                                              \
    X(DeleteProgram)                                                                                                   \
    X(DeleteShader)                                                                                                    \
    X(DeleteTextures)                                                                                                  \
    X(DeleteVertexArrays)                                                                                              \
    X(DepthFunc)                                                                                                       \
    X(DepthMask)                                                                                                       \
    X(Disable)                                                                                                         \
    X(DrawArrays)                                                                                                      \
    X(DrawElements)                                                                                                    \
    X(Enable)                                                                                                          \
    X(EnableVertexAttribArray)                                                                                         \
    X(Finish)                                                                                                          \
    X(Flush)                                                                                                           \
    X(FramebufferTexture2D)                                                                                            \
    X(FrontFace)                                                                                                       \
    X(GenBuffers)                                                                                                      \
    X(GenFramebuffers)                                                                                                 \
    X(GenTextures)                                                                                                     \
    X(GenVertexArrays)                                                                                                 \
    X(GenerateMipmap)                                                                                                  \
    X(GetIntegerv)                                                                                                     \
    X(GetProgramInfoLog)                                                                                               \
    X(GetProgramiv)                                                                                                    \
    X(GetShaderInfoLog)                                                                                                \
    X(GetShaderiv)                                                                                                     \
    X(GetString)                                                                                                       \
    X(GetUniformBlockIndex)                                                                                            \
    X(GetUniformLocation)                                                                                              \
    X(LinkProgram)                                                                                                     \
    X(PixelStorei)                                                                                                     \
    X(PolygonOffset)                                                                                                   \
    X(ReadPixels)                                                                                                      \
    X(Scissor)                                                                                                         \
    X(ShaderSource)                                                                                                    \
    X(TexImage2D)                                                                                                      \
    X(TexParameterf)                                                                                                   \
    X(TexParameteri)                                                                                                   \
    X(TexSubImage2D)                                                                                                   \
    X(Uniform1i)                                                                                                       \
    X(Uniform4fv)                                                                                                      \
    X(UniformBlockBinding)                                                                                             \
    X(UseProgram)                                                                                                      \
    X(VertexAttribPointer)                                                                                             \
    X(Viewport)

struct Gl { // gl.Clear(...) is glClear(...)
#define GL_MEMBER(name) decltype(&::gl##name) name = nullptr;
    GL_FUNCTIONS(GL_MEMBER)
#undef GL_MEMBER

    static inline const char* library = "libGLESv2.so.2"; // tests name one that is missing
    bool inSoftware = false;                              // the processor draws
    bool Load();                                          // false when the library or one of the functions is missing
    bool OpenOffScreen();                                 // makes a context without a surface current
    void CloseOffScreen();
    // Software drivers take and free megabytes in each frame. Giving them back to the system costs a sixth of the time.
    void KeepMemory();

    // New contents for the buffer that is bound to `target`, in pieces that the driver's own thread takes over at once.
    void Fill(GLenum target, const void* data, std::size_t size, GLenum usage = GL_STREAM_DRAW);
    template<class List> void Fill(GLenum target, const List& list)
    {
        Fill(target, list.data(), list.size() * sizeof list[0]);
    }

private:
    void* display = nullptr;
    void* context = nullptr;
};
extern Gl gl;
