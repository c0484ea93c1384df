// Light is added up in linear numbers: colours are squared on the way in, and the root is taken on the way out. The
// alpha channel of solid things holds a half, and in the upper half how much brighter than white they are: the glow
// around lamps is made from it. See-through things lower it: corners behind smoke are not darkened.
// Values.glsl, Colour.glsl, Air.glsl and Light.glsl stand before each of the others, in this order.

// The same members as in ViewBlock.h.
layout(std140) uniform View {
    mat4 viewProjection;
    vec4 shadowX, shadowY, shadowZ;
    vec4 camera;
    vec4 rayRight, rayUp, rayForward;
    vec4 depth;
    vec4 screen;
    vec4 sunDirection;
    vec4 sun;
    vec4 ambientSky, ambientGround;
    vec4 skyTop, skyHorizon, ground;
    vec4 fog;
    vec4 haze;
    vec4 clouds;
    vec4 extra;
    vec4 lampPlace;
    vec4 lampColour;
};

// Of one draw; surfaces: 0-2 rows to the world, 3-5 rows for normals with smoothness, metal and number of lamps,
// 6 colour, 7 emission, 8 rim colour or other special values with cut-off, 9 tiling, 10 see-through.
uniform vec4 object[11];
uniform vec4 lights[24]; // three each: place with 1 / range2, colour with cone factor, direction with offset
