vec3 FogColour(vec3 way) // brighter towards the sun
{
    float s = max(dot(way, sunDirection.xyz), 0.);
    s *= s;
    s *= s;
    return fog.rgb + sun.rgb * (s * s * .12);
}

vec4 FogAt(vec3 place) // colour, and how much of it
{
    vec3 way = place - camera.xyz;
    float distance = length(way);
    float thickness = .5 * (exp2(-max(camera.y, 0.) * haze.x) + exp2(-max(place.y, 0.) * haze.x));
    float d = distance * fog.w * thickness;
    return vec4(FogColour(way / max(distance, .01)), 1. - exp2(-1.44 * d * sqrt(d)));
}

vec3 SkyColour(vec3 way) // without clouds
{
    float up = max(way.y, 0.);
    vec3 c = mix(skyHorizon.rgb, skyTop.rgb, clamp(up * 1.35 / (up + .35), 0., 1.));
    return mix(c, FogColour(way), exp2(-up * 22.));
}

float DepthInMetres(float z)
{
    z = z * 2. - 1.;
    return rayForward.w > .5 ? mix(depth.x, depth.y, z * .5 + .5) : depth.w / (z - depth.z);
}
