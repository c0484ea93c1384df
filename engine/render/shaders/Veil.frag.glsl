// GLOW (bloom) and dark CORNERS (ambient occlusion) in one picture of half the size, so that the last pass reads them
// at once.
in vec2 vUv;
uniform sampler2D glowMap, cornerMap;
// object 0: half a pixel
out vec4 outColour;
void main()
{
    outColour = vec4(0, 0, 0, 1);
#if GLOW
    outColour.rgb = texture(glowMap, vUv).rgb;
#endif
#if CORNERS
    outColour.a = texture(cornerMap, vUv + object[0].xy).r; // between four of its pixels: their pattern evens out
#endif
}
