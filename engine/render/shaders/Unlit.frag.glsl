in vec3 vPlace;
in vec3 vNormal;
in vec4 vColour;
in vec4 vFog;
#if TEXTURED || EMISSION_MAP
in vec2 vUv;
#endif
uniform sampler2D baseMap;
out vec4 outColour;
void main()
{
    vec4 c = vec4(sqrt(vColour.rgb), vColour.a);
#if TEXTURED
    c *= texture(baseMap, vUv);
#endif
#if CUTOUT
    if (c.a < object[8].w) discard;
#endif
    float glow = clamp(max(c.r, max(c.g, c.b)) - 1., 0., 1.);
    c.rgb = mix(c.rgb, Tone(vFog.rgb * haze.y), vFog.a);
    outColour = object[10].x > .5 ? vec4(c.rgb * c.a, c.a) : vec4(c.rgb, .5 + .5 * glow);
}
