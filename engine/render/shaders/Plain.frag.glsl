in vec4 vShaded, vSun;
in vec3 vAdded;
in vec2 vUv;
in vec3 vShadow, vEmission;
in vec3 vPlace, vNormal, vColour;
uniform sampler2D baseMap, emissionMap;
out vec4 outColour;
void main()
{
    vec4 picture = vec4(1);
#if TEXTURED
    picture = texture(baseMap, vUv);
#endif
    float alpha = vShaded.a * picture.a;
#if CUTOUT
    if (alpha < object[8].w) discard;
#endif
#if WHEEL_DISC
    alpha *= object[8].x;
#endif
    float sunlit = max(vSun.w, 0.);
#if SHADOWS
    sunlit *= Lit(vShadow);
#endif
    vec3 c = vShaded.rgb + vSun.rgb * sunlit;
#if (LIGHTS || FIXED_LAMPS) && !FINE
    vec3 n = normalize(vNormal), shine = vec3(0), lamps = Lamps(vPlace, n, n, 0., shine);
#if FIXED_LAMPS
    lamps += FixedLamps(vPlace, n);
#endif
    c += vColour * lamps;
#endif
    c = c * picture.rgb * picture.rgb + vAdded;
#if EMISSION_MAP
    vec3 lamp = texture(emissionMap, vUv).rgb;
    c += lamp * lamp * vEmission;
#endif
    outColour = Surface(c, alpha);
}
