#pragma once
#include "engine/render/Shaders.h"

struct ShaderText {
    const char *vertex, *fragment;
};
extern const char* const valuesText; // the uniforms of all shaders
extern const char* const sharedText; // functions for all of them
ShaderText TextOf(ShaderKind, int variant);
