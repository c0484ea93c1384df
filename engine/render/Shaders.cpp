#include "engine/render/Shaders.h"

#include "engine/core/Log.h"
#include "engine/render/Gl.h"
#include "engine/render/HandedValues.h"
#include "engine/render/Material.h"
#include "engine/render/ShaderText.h"

#include <array>
#include <string>

namespace {
constexpr uint32_t Bits(std::initializer_list<int> places)
{
    uint32_t bits = 0;
    for (int place : places) bits |= 1u << place;
    return bits;
}
constexpr uint32_t surfaceProperties =
    Bits({propertyBaseColour, propertyBaseMap, propertyTiling, propertySmoothness, propertyMetallic, propertyCutoff,
          propertyEmissionColour, propertyEmissionMap});

struct Shader {
    std::string_view name;
    uint32_t reads;
};
constexpr Shader shaders[] = {
    // in the order of ShaderKind
    {"Lit", surfaceProperties | Bits({propertyLineWidth})},
    {"Car Paint", surfaceProperties | Bits({propertyRimColour})},
    {"Glass", surfaceProperties},
    {"Unlit", Bits({propertyBaseColour, propertyBaseMap, propertyTiling, propertyCutoff})},
    {"Particle", Bits({propertyBaseColour, propertyBaseMap, propertyTiling})},
    {"Wheel Disc", Bits({propertyBaseColour, propertyBaseMap, propertyTiling, propertyBlurIntensity})},
    {"Skid Mark", Bits({propertyBaseColour, propertyBaseMap, propertyTiling})},
    {"Decal", Bits({propertyBaseColour, propertyDecalMap, propertyIntensity})},
    {"Halvane Games/VOKA/Light Cone",
     Bits({propertyTintColour, propertyIntensity, propertyEdgeSoftness, propertyInvFade})},
};

std::array<std::array<Program, shaderVariants>, size_t(ShaderKind::Count)> programs;

GLuint Compile(GLenum stage, const std::string& text)
{
    const GLuint shader = gl.CreateShader(stage);
    const char* source = text.c_str();
    gl.ShaderSource(shader, 1, &source, nullptr);
    gl.CompileShader(shader);
    GLint fine = 0;
    gl.GetShaderiv(shader, GL_COMPILE_STATUS, &fine);
    if (!fine) {
        char message[2000] = "";
        gl.GetShaderInfoLog(shader, sizeof message, nullptr, message);
        LogError("A shader can't be compiled: " + ShaderText::NameFiles(message));
    }
    return shader;
}

bool Link(GLuint program, const std::string& vertexText, const std::string& fragmentText)
{
    const GLuint vertex = Compile(GL_VERTEX_SHADER, vertexText), fragment = Compile(GL_FRAGMENT_SHADER, fragmentText);
    gl.AttachShader(program, vertex);
    gl.AttachShader(program, fragment);
    const char* attributes[] = {"position", "normal", "uv", "colour"};
    for (GLuint i = 0; i < 4; ++i) gl.BindAttribLocation(program, i, attributes[i]);
    gl.LinkProgram(program);
    gl.DeleteShader(vertex);
    gl.DeleteShader(fragment);
    GLint fine = 0;
    gl.GetProgramiv(program, GL_LINK_STATUS, &fine);
    return fine;
}

// Only so many values fit between the two shaders: the lamps get the room that the rest leaves.
int HandedLamps(ShaderKind kind, int variant)
{
    return kind == ShaderKind::Decal || ShinesAtPixels(kind, variant) ? 4 : 7;
}

Program Build(ShaderKind kind, int variant)
{
    const ShaderText text = ShaderText::Of(kind, variant);
    Program program;
    bool fine = false;
    if (gl.inSoftware) {
        const HandedValues handed(text.vertex, text.fragment, HandedLamps(kind, variant));
        program.name = gl.CreateProgram();
        fine = Link(program.name, text.head + handed.vertex, text.head + handed.fragment);
        if (!fine) gl.DeleteProgram(program.name); // this driver has less room
    }
    if (!fine) {
        program.name = gl.CreateProgram();
        fine = Link(program.name, text.head + text.vertex, text.head + text.fragment);
    }
    if (!fine) {
        char message[2000] = "";
        gl.GetProgramInfoLog(program.name, sizeof message, nullptr, message);
        LogError("A shader can't be linked: " + std::string(message));
    }
    program.works = fine;
    gl.UseProgram(program.name);
    const GLuint view = gl.GetUniformBlockIndex(program.name, "View");
    if (view != GL_INVALID_INDEX) gl.UniformBlockBinding(program.name, view, 0);
    program.object = gl.GetUniformLocation(program.name, "object");
    program.lights = gl.GetUniformLocation(program.name, "lights");
    const char* samplers[unitCount] = {"baseMap",      "shadowMap",   "depthMap",  "noiseMap", "emissionMap",
                                       "lampMap",      "glowMap",     "cornerMap", "veilMap",  "edgeMap",
                                       "edgeShareMap", "lineAreaMap", "lineEndMap"};
    for (int i = 0; i < unitCount; ++i)
        if (const int place = gl.GetUniformLocation(program.name, samplers[i]); place >= 0) gl.Uniform1i(place, i);
    return program;
}
} // namespace

int Shaders::Find(std::string_view name)
{
    for (int i = 0; i < int(std::size(shaders)); ++i)
        if (shaders[i].name == name) return i;
    return -1;
}

std::string_view Shaders::Name(int shader) { return shaders[shader].name; }

uint32_t Shaders::Reads(int shader) { return shaders[shader].reads; }

void Shaders::Reset(int shader, Material& material)
{
    material.Set("_BaseColor", Colour{1, 1, 1, 1});
    material.Set("_EmissionColor", Colour{0, 0, 0, 1});
    material.Set("_Tiling", Colour{1, 1, 0, 0});
    material.Set("_Cutoff", 0.5f);
    material.Set("_Intensity", 1.f);
    material.Set("_InvFade", 1.f);
    material.Set("_Smoothness", 0.f); // what is not set would read as 1: a mirror of metal
    material.Set("_Metallic", 0.f);
    material.Set("_LineWidth", 0.f);
    switch (ShaderKind(shader)) {
    case ShaderKind::CarPaint:
        material.Set("_Smoothness", 0.9f);
        material.Set("_RimColor", Colour{0, 0, 0, 1});
        break;
    case ShaderKind::Glass:
        material.blend = Blend::Alpha;
        material.Set("_BaseColor", Colour{0.05f, 0.06f, 0.07f, 0.75f});
        material.Set("_Smoothness", 1.f);
        break;
    case ShaderKind::SkidMark:
        material.blend = Blend::Alpha;
        material.Set("_BaseColor", Colour{0.06f, 0.06f, 0.06f, 0.85f});
        break;
    case ShaderKind::Particle:
    case ShaderKind::WheelDisc:
    case ShaderKind::Decal: material.blend = Blend::Alpha; break;
    case ShaderKind::LightCone:
        material.blend = Blend::Additive;
        material.twoSided = true;
        break;
    default: break;
    }
}

const Program& Shaders::Use(ShaderKind kind, int variant)
{
    Program& program = programs[size_t(kind)][variant];
    if (!program.name) program = Build(kind, variant);
    gl.UseProgram(program.name);
    return program;
}

bool Shaders::Built(ShaderKind kind, int variant) { return programs[size_t(kind)][variant].name != 0; }

bool Shaders::Works(ShaderKind kind) { return Use(kind).works; }

void Shaders::Forget()
{
    for (auto& variants : programs)
        for (Program& program : variants) {
            if (program.name) gl.DeleteProgram(program.name);
            program = {};
        }
}
