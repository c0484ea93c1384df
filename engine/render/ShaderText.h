#pragma once
// The texts of the programs, from the files of shaders/. They are built in, so nothing is looked for at run time.
#include "engine/render/Shaders.h"
#include <span>
#include <string>
#include <string_view>

struct ShaderFile {
    std::string_view name, text;
};
extern const std::span<const ShaderFile> shaderFiles; // written by cmake/shaders.cmake

struct ShaderText {
    std::string head; // of both: version, switches, uniforms
    std::string vertex, fragment;

    static ShaderText Of(ShaderKind, int variant);
    static std::string File(std::string_view name);              // numbered, so that a driver's message can be read:
    static std::string NameFiles(const std::string& fromDriver); // "0:7012 ..." becomes "shaders/Sky.frag.glsl:12 ..."
};
