// Bloom: blurs the glow. Reads whole pixels: with many processors that is four times as fast as reading between them.
in vec2 vUv;
uniform sampler2D baseMap;
// object 0: step, last pixel
out vec4 outColour;
vec3 Pair(ivec2 off)
{
    ivec2 at = ivec2(gl_FragCoord.xy), last = ivec2(object[0].zw);
    return texelFetch(baseMap, min(at + off, last), 0).rgb + texelFetch(baseMap, max(at - off, ivec2(0)), 0).rgb;
}
void main()
{
    ivec2 s = ivec2(object[0].xy);
    vec3 sum = texelFetch(baseMap, ivec2(gl_FragCoord.xy), 0).rgb * .2;
    outColour = vec4(sum + Pair(s) * .18 + Pair(s * 3) * .13 + Pair(s * 5) * .09, 1);
}
