#pragma once
#include "engine/render/Shaders.h"

struct ShaderText {
    const char *vertex, *fragment;
};
extern const char* const viewText; // stands before both
ShaderText TextOf(ShaderKind);
