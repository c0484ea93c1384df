in vec3 position;
in vec3 normal;
in vec2 uv;
in vec4 colour;
out vec3 vPlace;
out vec3 vNormal;
out vec4 vColour;
out vec4 vFog;
#if TEXTURED || EMISSION_MAP
out vec2 vUv;
#endif
#if SHADOWS
out vec3 vShadow;
#endif
#if LIGHTS && FINE
out vec3 vLamps, vShine;
#endif

void main()
{
    vec4 p = vec4(position, 1);
    vPlace = vec3(dot(object[0], p), dot(object[1], p), dot(object[2], p));
    vNormal = vec3(dot(object[3].xyz, normal), dot(object[4].xyz, normal), dot(object[5].xyz, normal));
#if SKID_MARK
    vColour = object[6] * vec4(1, 1, 1, colour.a);
#else
    vColour = object[6] * vec4(colour.rgb * colour.rgb, colour.a);
#endif
    vFog = FogAt(vPlace);
#if TEXTURED || EMISSION_MAP
    vUv = uv * object[9].xy + object[9].zw;
#endif
#if SHADOWS
    vShadow = InShadowMap(vPlace, normalize(vNormal));
#endif
#if LIGHTS && FINE
    vec3 n = normalize(vNormal), sight = normalize(vPlace - camera.xyz), shine = vec3(0);
#if TWO_SIDED
    if (dot(n, sight) > .3) n = -n; // clearly its back, not just the outline of something round
#endif
    vLamps = Lamps(vPlace, n, reflect(sight, n), object[3].w, shine);
    vShine = shine;
#endif
    gl_Position = viewProjection * vec4(vPlace, 1);
}
