#pragma once
#include <string>

// A pair of shaders, rewritten so that the vertex shader hands the uniforms to the fragment shader as flat values.
// The software driver fetches every number of a uniform for each pixel apart, which takes longer than all the shading;
// a flat value costs it one instruction. Graphics cards are better off with the texts as they were.
struct HandedValues {
    // The texts follow those of shaders/Values.glsl. Of the lamps only the first so many are handed.
    HandedValues(const std::string& vertexText, const std::string& fragmentText, int lamps);

    std::string vertex, fragment;
};
