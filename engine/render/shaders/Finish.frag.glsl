// The last pass. Anti-aliasing: FAST_EDGES (FXAA) or FINE_EDGES (the third pass of SMAA). VEIL: bloom and ambient
// occlusion. COLOURS: colour grading and vignette.
in vec2 vUv;
uniform sampler2D baseMap, veilMap, edgeShareMap;
// object 0: one pixel, glow, vignette; 1: tint, contrast; 2: saturation
out vec4 outColour;
void main()
{
#if FAST_EDGES
    const vec3 luma = vec3(.3, .59, .11);
    ivec2 at = ivec2(gl_FragCoord.xy), last = ivec2(screen.xy) - 1;
    vec4 here = texelFetch(baseMap, at, 0);
    vec3 c = here.rgb;
    vec3 left = texelFetch(baseMap, ivec2(max(at.x - 1, 0), at.y), 0).rgb;
    vec3 right = texelFetch(baseMap, ivec2(min(at.x + 1, last.x), at.y), 0).rgb;
    vec3 below = texelFetch(baseMap, ivec2(at.x, max(at.y - 1, 0)), 0).rgb;
    vec3 above = texelFetch(baseMap, ivec2(at.x, min(at.y + 1, last.y)), 0).rgb;
    float m = dot(c, luma);
    vec4 around = vec4(dot(left, luma), dot(right, luma), dot(below, luma), dot(above, luma));
    float least = min(m, min(min(around.x, around.y), min(around.z, around.w)));
    float most = max(m, max(max(around.x, around.y), max(around.z, around.w)));
    if (most - least > max(.06, most * .14)) {
        vec2 along = vec2(around.w - around.z, around.x - around.y);
        along *= 1. / (min(abs(along.x), abs(along.y)) + max(dot(around, vec4(.03)), .008));
        along = clamp(along, -6., 6.);
        // Near taps are a mean of the neighbours that are known; only the far ones are read.
        vec2 share = min(abs(along) * .1667, 1.);
        share /= max(share.x + share.y, 1.);
        vec3 near = c * (1. - share.x - share.y) + (left + right) * (share.x * .5) + (below + above) * (share.y * .5);
        along *= object[0].xy * .5;
        vec3 wide = near * .5 + .25 * (texture(baseMap, vUv - along).rgb + texture(baseMap, vUv + along).rgb);
        float w = dot(wide, luma);
        c = w < least || w > most ? near : wide;
    }
#elif FINE_EDGES
    ivec2 at = ivec2(gl_FragCoord.xy), last = ivec2(screen.xy) - 1;
    vec4 here = texelFetch(baseMap, at, 0);
    vec3 c = here.rgb;
    vec4 own = texelFetch(edgeShareMap, at, 0);
    vec2 upright = vec2(own.r, at.y < last.y ? texelFetch(edgeShareMap, at + ivec2(0, 1), 0).g : 0.);
    vec2 level = vec2(own.b, at.x < last.x ? texelFetch(edgeShareMap, at + ivec2(1, 0), 0).a : 0.);
    if (upright.x + upright.y + level.x + level.y > 0.) { // along the stronger way only
        bool wide = max(level.x, level.y) > max(upright.x, upright.y);
        ivec2 way = wide ? ivec2(1, 0) : ivec2(0, 1);
        vec2 part = wide ? level : upright;
        vec3 before = texelFetch(baseMap, max(at - way, ivec2(0)), 0).rgb;
        vec3 after = texelFetch(baseMap, min(at + way, last), 0).rgb;
        c = sqrt(c * c * (1. - part.x - part.y) + before * before * part.x + after * after * part.y);
    }
#else
    vec4 here = texture(baseMap, vUv);
    vec3 c = here.rgb;
#endif
#if VEIL
    vec4 veil = texture(veilMap, vUv);
    c = c * (1. - (1. - veil.a) * min(here.a * 2., 1.)) + veil.rgb * object[0].z;
#endif
#if COLOURS
    vec2 off = vUv - .5;
    c *= 1. - dot(off, off) * object[0].w * 2.;
    c = mix(vec3(dot(c, vec3(.3, .59, .11))), c, object[2].x);
    c = ((c - .5) * object[1].w + .5) * object[1].rgb;
#endif
    outColour = vec4(c, 1);
}
