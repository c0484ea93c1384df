#include "engine/render/ShaderText.h"

// Light is added up in linear numbers: colours are squared on the way in, and the root is taken on the way out. The
// alpha channel of solid things holds a half, and in the upper half how much brighter than white they are: the glow
// around lamps is made from it. See-through things lower it: corners behind smoke are not darkened.
const char* const valuesText = R"(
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
};
// Of one draw; surfaces: 0-2 rows to the world, 3-5 rows for normals with smoothness, metal and number of lamps,
// 6 colour, 7 emission, 8 rim colour or other special values with cut-off, 9 tiling, 10 see-through.
uniform vec4 object[11];
uniform vec4 lights[24]; // three each: place with 1 / range2, colour with cone factor, direction with offset
)";

const char* const sharedText = R"(
vec3 Tone(vec3 c) // a filmic curve, then the root
{
    c = max(mix(c, vec3(dot(c, vec3(.3, .5, .2))), .07), 0.); // strong colours bleach a little
    return sqrt(clamp(c * (2.51 * c + .03) / (c * (2.43 * c + .59) + .14), 0., 1.));
}

vec4 Shown(vec3 c) // a solid colour, already exposed, with its glow
{
    float glow = clamp(max(c.r, max(c.g, c.b)) - 1.15, 0., 1.);
    return vec4(Tone(c + glow * .06), .5 + .5 * glow);
}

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

// Written out for each lamp: software drivers read an array with a running index one pixel at a time.
vec3 Lamp(vec4 lamp, vec4 colour, vec4 aim, vec3 place, vec3 n, vec3 mirrored, float polish, inout vec3 shine)
{
    vec3 way = lamp.xyz - place;
    float d = dot(way, way);
    way *= inversesqrt(d);
    float part = d * lamp.w;
    float fall = max(1. - part, 0.);
    float cone = clamp(dot(way, aim.xyz) * colour.w + aim.w, 0., 1.);
    fall *= fall;
    fall *= fall * fall * cone * cone;
    if (polish > 0.) {
        float s = max(1. + (dot(mirrored, way) - 1.) * 16. * polish, 0.);
        s *= s;
        shine += colour.rgb * (fall * s * s * polish * 1.5);
    }
    return colour.rgb * (fall * max(dot(n, way) * .85 + .15, 0.));
}
#define LAMP(lamp, colour, aim) sum += Lamp(lamp, colour, aim, place, n, mirrored, polish, shine);
vec3 Lamps(vec3 place, vec3 n, vec3 mirrored, float polish, inout vec3 shine)
{
    vec3 sum = vec3(0);
#if LIGHTS >= 4
    LAMP(lights[0], lights[1], lights[2]) LAMP(lights[3], lights[4], lights[5])
    LAMP(lights[6], lights[7], lights[8]) LAMP(lights[9], lights[10], lights[11])
#endif
#if LIGHTS >= 8
    LAMP(lights[12], lights[13], lights[14]) LAMP(lights[15], lights[16], lights[17])
    LAMP(lights[18], lights[19], lights[20]) LAMP(lights[21], lights[22], lights[23])
#endif
    return sum;
}

vec3 Ambient(vec3 n) { return mix(ambientGround.rgb, ambientSky.rgb, n.y * .5 + .5); }

vec3 SkyAndGround(vec3 way) { return mix(SkyColour(way), ground.rgb * ambientSky.rgb, clamp(.5 - way.y * 5., 0., 1.)); }

vec3 ShineTint(vec3 base, float polish, float metal, float rim5) // more is mirrored at a flat angle
{
    return mix(vec3(mix(.03 + .07 * polish, 1., rim5)), mix(base, vec3(1), rim5), metal);
}

float SunSpot(vec3 mirrored, float polish)
{
    float sharp = exp2(polish * 9.);
    return exp2((dot(mirrored, sunDirection.xyz) - 1.) * sharp * 1.44) * (sharp * .02 + .1) * polish;
}

vec3 InShadowMap(vec3 place, vec3 n)
{
    vec4 q = vec4(place + n * sunDirection.w, 1);
    return vec3(dot(shadowX, q), dot(shadowY, q), dot(shadowZ, q));
}

#if SHADOWS
uniform sampler2DShadow shadowMap;
float Lit(vec3 at)
{
    float edge = max(abs(at.x - .5), abs(at.y - .5));
#if SOFT_SHADOWS
    vec2 a = vec2(sun.w * .9, sun.w * .35), b = vec2(-a.y, a.x);
    float open = .25 * (texture(shadowMap, at + vec3(a, 0)) + texture(shadowMap, at - vec3(a, 0)) +
                        texture(shadowMap, at + vec3(b, 0)) + texture(shadowMap, at - vec3(b, 0)));
#else
    float open = texture(shadowMap, at);
#endif
    return max(open, clamp(edge * 20. - 9., 0., 1.)); // fades out before the map ends
}
#endif

vec4 Surface(vec3 c, float alpha) // what is written for a colour that is already exposed
{
#if WHEEL_DISC || SKID_MARK
    alpha = clamp(alpha, 0., 1.);
    return vec4(Tone(c) * alpha, alpha);
#else
    vec4 shown = Shown(c);
    return object[10].x > .5 ? vec4(shown.rgb * alpha, alpha) : shown; // see-through
#endif
}
)";

namespace {
const char* const surfaceVertex = R"(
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
)";

const char* const surfaceFragment = R"(
in vec3 vPlace;
in vec3 vNormal;
in vec4 vColour;
in vec4 vFog;
#if TEXTURED || EMISSION_MAP
in vec2 vUv;
#endif
#if SHADOWS
in vec3 vShadow;
#endif
#if LIGHTS && FINE
in vec3 vLamps, vShine;
#endif
uniform sampler2D baseMap, noiseMap, emissionMap;
out vec4 outColour;

// What shines on paint and glass: the sky, its clouds and a row of houses; it slides by as the car drives.
vec3 Mirrored(vec3 way)
{
#if PAINT || GLASS
    vec3 c = SkyColour(way);
    vec2 slide = vPlace.xz * .004;
    vec2 flat_ = way.xz / (max(way.y, 0.) + .25);
    float cloud = texture(noiseMap, flat_ * .11).r;
    c = mix(c, clouds.rgb, smoothstep(1. - clouds.w, 1.3 - clouds.w, cloud) * .8 * clamp(way.y * 4., 0., 1.));
    float roof = texture(noiseMap, normalize(way.xz + vec2(.0001)) * .22 + slide).g * .22 + .02;
    vec3 walls = ambientGround.rgb * .55 + skyHorizon.rgb * .08;
    c = mix(c, walls, smoothstep(0., .2, roof - way.y + .08));
    return mix(c, ground.rgb * (ambientSky.rgb + sun.rgb * .5) * .7, clamp(.3 - way.y * 9., 0., 1.));
#else
    return SkyAndGround(way);
#endif
}

void main()
{
    vec4 base = vColour;
#if TEXTURED
    vec4 picture = texture(baseMap, vUv);
    base *= vec4(picture.rgb * picture.rgb, picture.a);
#endif
#if CUTOUT
    if (base.a < object[8].w) discard;
#endif
#if WHEEL_DISC
    base.a *= object[8].x;
#endif
    vec3 n = normalize(vNormal);
#if TWO_SIDED
    if (!gl_FrontFacing) n = -n;
#endif
    float sunlit = max(dot(n, sunDirection.xyz), 0.);
#if SHADOWS
    sunlit *= Lit(vShadow);
#endif
    vec3 light = Ambient(n) + sun.rgb * sunlit, shine = vec3(0);
    float polish = object[3].w;
#if TEXTURED && GLOSS && !CUTOUT
    if (object[10].x < .5) polish *= picture.a; // the picture says where a solid surface is polished
#endif
    float metal = object[4].w;
    vec3 view = normalize(camera.xyz - vPlace);
    float facing = clamp(dot(n, view), 0., 1.);
    vec3 mirrored = n * (2. * dot(n, view)) - view;
    float rim = 1. - facing, rim5 = rim * rim;
    rim5 *= rim5 * rim;
#if LIGHTS && FINE
    light += vLamps, shine = vShine * (polish / max(object[3].w, .001));
#elif LIGHTS
    light += Lamps(vPlace, n, mirrored, polish, shine);
#endif
    vec3 tint = ShineTint(base.rgb, polish, metal, rim5);
#if PAINT
    // Flakes below a clear coat: the colour deepens where one looks straight at it and takes the rim colour aside.
    base.rgb = min(base.rgb * (.72 + .4 * facing) + object[8].rgb * (rim * rim * .6), vec3(1)); // it does not glow
#endif
    vec3 seen = Mirrored(mirrored) * haze.z;
    shine += seen * polish + sun.rgb * (SunSpot(mirrored, polish) * min(sunlit * 8., 1.));
    shine *= tint;
    light *= 1. - metal * .85;
    vec3 c = base.rgb * light + shine;
#if EMISSION_MAP
    vec3 lamp = texture(emissionMap, vUv).rgb;
    c += lamp * lamp * object[7].rgb;
#else
    c += object[7].rgb;
#endif
    c = mix(c, vFog.rgb, vFog.a);
#if GLASS
    float a = clamp(base.a + rim5 + max(shine.r, max(shine.g, shine.b)) * .5, 0., 1.);
    outColour = vec4(Tone(c * haze.y) * a, a);
#else
    outColour = Surface(c * haze.y, base.a);
#endif
}
)";

// Dull surfaces, and polished ones whose triangles are only a few pixels wide (FINE): all that changes slowly is worked
// out at the corners. Fog and exposure are part of each colour that the pixels get.
const char* const plainVertex = R"(
in vec3 position;
in vec3 normal;
in vec2 uv;
in vec4 colour;
out vec4 vShaded; // the colour without the sun; alpha
out vec4 vSun;    // what the sun adds from straight above; how straight it stands
out vec3 vAdded;  // what no picture darkens
out vec2 vUv;
out vec3 vShadow, vEmission;
out vec3 vPlace, vNormal, vColour; // for lamps
void main()
{
    vec4 p = vec4(position, 1);
    vec3 place = vec3(dot(object[0], p), dot(object[1], p), dot(object[2], p));
    vec3 n = normalize(vec3(dot(object[3].xyz, normal), dot(object[4].xyz, normal), dot(object[5].xyz, normal)));
#if SKID_MARK
    vec4 base = object[6] * vec4(1, 1, 1, colour.a); // marks bring their strength alone
#else
    vec4 base = object[6] * vec4(colour.rgb * colour.rgb, colour.a);
#endif
    vec4 mist = FogAt(place);
    float kept = (1. - mist.a) * haze.y, sunlit = dot(n, sunDirection.xyz), polish = 0.;
    vec3 light = Ambient(n), shine = vec3(0), spot = vec3(0), mirrored = n;
#if GLOSS
    vec3 view = normalize(camera.xyz - place);
    mirrored = reflect(-view, n);
    polish = object[3].w;
#endif
#if FINE
    light += Lamps(place, n, mirrored, polish, shine);
#endif
#if GLOSS
    float rim = 1. - clamp(dot(n, view), 0., 1.), rim2 = rim * rim;
    vec3 tint = ShineTint(base.rgb, polish, object[4].w, rim2 * rim2 * rim);
    shine = (shine + SkyAndGround(mirrored) * (haze.z * polish)) * tint;
    spot = tint * (SunSpot(mirrored, polish) / max(sunlit, .125));
    base.rgb *= 1. - object[4].w * .85;
#endif
    vShaded = vec4(base.rgb * light * kept, base.a);
    vSun = vec4((base.rgb + spot) * sun.rgb * kept, sunlit);
#if EMISSION_MAP
    vEmission = object[7].rgb * kept;
#else
    shine += object[7].rgb;
#endif
    vAdded = shine * kept + mist.rgb * (mist.a * haze.y);
    vUv = uv * object[9].xy + object[9].zw;
    vShadow = InShadowMap(place, n);
    vPlace = place, vNormal = n, vColour = base.rgb * kept;
    gl_Position = viewProjection * vec4(place, 1);
}
)";

const char* const plainFragment = R"(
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
#if LIGHTS && !FINE
    vec3 n = normalize(vNormal), shine = vec3(0);
    c += vColour * Lamps(vPlace, n, n, 0., shine);
#endif
    c = c * picture.rgb * picture.rgb + vAdded;
#if EMISSION_MAP
    vec3 lamp = texture(emissionMap, vUv).rgb;
    c += lamp * lamp * vEmission;
#endif
    outColour = Surface(c, alpha);
}
)";

const char* const unlitFragment = R"(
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
)";

const char* const coneFragment = R"(
in vec3 vPlace;
in vec3 vNormal;
in vec4 vColour;
in vec4 vFog;
uniform sampler2D depthMap;
// object 8: intensity, edge softness, soft fade
out vec4 outColour;
void main()
{
    vec3 view = normalize(camera.xyz - vPlace);
    float a = vColour.a * object[8].x;
    if (object[8].y > 0.) a *= pow(max(abs(dot(normalize(vNormal), view)), .001), object[8].y * .5);
    if (extra.y > .5 && object[8].y > 0.) { // the beam fades where it meets a wall
        float there = DepthInMetres(texture(depthMap, gl_FragCoord.xy * screen.zw).r);
        float here = dot(vPlace - camera.xyz, normalize(rayForward.xyz));
        a *= clamp((there - here) * object[8].z, 0., 1.);
    }
    a *= 1. - vFog.a;
    outColour = vec4(sqrt(vColour.rgb) * a, a * .15);
}
)";

const char* const decalVertex = R"(
in vec3 position;
// object 0-2 rows from the world into the box (-0.5 to 0.5), 3-5 back, 6 colour with fade
void main()
{
    vec4 p = vec4(position, 1);
    gl_Position = viewProjection * vec4(dot(object[3], p), dot(object[4], p), dot(object[7], p), 1);
}
)";
const char* const decalFragment = R"(
uniform sampler2D baseMap, depthMap;
out vec4 outColour;
void main()
{
    vec2 at = gl_FragCoord.xy * screen.zw;
    float far = DepthInMetres(texture(depthMap, at).r);
    vec2 ray = at * 2. - 1.;
    vec3 offset = rayRight.xyz * ray.x + rayUp.xyz * ray.y;
    vec3 place = camera.xyz + (rayForward.w > .5 ? offset + rayForward.xyz * far : (offset + rayForward.xyz) * far);
    vec4 p = vec4(place, 1);
    vec3 inside = vec3(dot(object[0], p), dot(object[1], p), dot(object[2], p));
    vec3 n = normalize(cross(dFdx(place), dFdy(place)));
    if (dot(n, camera.xyz - place) < 0.) n = -n;
    vec3 edge = abs(inside);
    if (max(edge.x, max(edge.y, edge.z)) > .5) discard;
    vec4 c = texture(baseMap, inside.xy + .5);
    c.a *= object[6].a;
    vec3 back = normalize(object[2].xyz);
    c.a *= clamp(-dot(n, back) * 4., 0., 1.); // not on walls that it only grazes
    if (object[8].x > .5) { // light thrown onto the ground
        outColour = vec4(c.rgb * sqrt(object[6].rgb) * c.a, 0);
        return;
    }
    vec3 shine = vec3(0);
    vec3 light = Ambient(n) + sun.rgb * max(dot(n, sunDirection.xyz), 0.);
    light += Lamps(place, n, n, 0., shine);
    vec4 f = FogAt(place);
    c.rgb = Tone(mix(c.rgb * c.rgb * object[6].rgb * light, f.rgb, f.a) * haze.y);
    outColour = vec4(c.rgb * c.a, c.a);
}
)";

const char* const depthVertex = R"(
in vec3 position;
in vec2 uv;
out vec2 vUv;
void main()
{
    vec4 p = vec4(position, 1);
    vec4 q = vec4(dot(object[0], p), dot(object[1], p), dot(object[2], p), 1);
    vUv = uv * object[9].xy + object[9].zw;
    gl_Position = vec4(vec3(dot(shadowX, q), dot(shadowY, q), dot(shadowZ, q)) * 2. - 1., 1);
}
)";
const char* const depthFragment = R"(
void main() {}
)";
const char* const depthCutoutFragment = R"(
in vec2 vUv;
uniform sampler2D baseMap;
void main()
{
    if (texture(baseMap, vUv).a * object[6].a < object[8].w) discard;
}
)";

const char* const skyVertex = R"(
in vec3 position;
out vec3 vWay;
void main()
{
    vWay = rayForward.xyz + rayRight.xyz * position.x + rayUp.xyz * position.y;
    gl_Position = vec4(position.xy, 1, 1);
}
)";
const char* const skyFragment = R"(
in vec3 vWay;
uniform sampler2D noiseMap;
out vec4 outColour;

float Hash(vec3 p)
{
    p = fract(p * .1031);
    p += dot(p, p.zyx + 31.32);
    return fract((p.x + p.y) * p.z);
}

void main()
{
    vec3 way = normalize(vWay);
    vec3 c = SkyColour(way);
    float s = max(dot(way, sunDirection.xyz), 0.);
    float disc = 0.;
    if (haze.w > 0.) {
        float off = (1. - s) / haze.w; // half the squared angle
        disc = smoothstep(.00022, .00012, off);
        c += sun.rgb * (.045 / (1. + off * 60.) + .10 / (1. + off * 900.));
    }
    float cover = 0.;
    if (clouds.w > 0.) {
        float up = max(way.y, 0.) + .09;
        vec2 at = way.xz / up * .15 + camera.w * .0012 + camera.xz * .00005;
        vec2 n = texture(noiseMap, at).rb;
        float thick = n.x + (n.y - .5) * .22;
        cover = smoothstep(1. - clouds.w, 1.28 - clouds.w, thick) * smoothstep(.0, .16, way.y);
        float side = texture(noiseMap, at + normalize(sunDirection.xz + .0001) * .02).r;
        float lit = clamp(.62 + (thick - side) * 2.2 - cover * .12, 0., 1.);
        vec3 cloud = clouds.rgb * mix(ambientSky.rgb * .55 + .04, ambientSky.rgb * .5 + sun.rgb * .72, lit);
        cloud += sun.rgb * (.25 / (1. + (1. - s) * 60.)) * (1. - cover * .6);
        c = mix(c, cloud, cover * .92);
    }
    if (extra.x > 0.) {
        vec3 p = way * 140., cell = floor(p);
        float h = Hash(cell);
        float d = length(fract(p) - .5);
        float star = step(.985, h) * (h - .98) * 60. * max(1. - d * 3.5, 0.);
        c += extra.x * star * (1. - cover) * clamp(way.y * 5., 0., 1.);
    }
    c += sun.rgb * disc * (1. - cover) * 9.;
    outColour = Shown(c * haze.y);
}
)";

const char* const streamVertex = R"(
in vec3 position;
in vec2 uv;
in vec4 colour;
out vec2 vUv;
out vec4 vColour;
out vec4 vFog;
void main()
{
    vUv = uv;
    vColour = colour;
    vFog = FogAt(position);
    vFog.rgb = Tone(vFog.rgb * haze.y);
    gl_Position = viewProjection * vec4(position, 1);
}
)";
const char* const streamFragment = R"(
in vec2 vUv;
in vec4 vColour;
in vec4 vFog;
uniform sampler2D baseMap;
// object 0: 1 = additive
out vec4 outColour;
void main()
{
    vec4 c = texture(baseMap, vUv) * vColour;
    if (object[0].x > .5) {
        c.a *= 1. - vFog.a;
        outColour = vec4(c.rgb * c.a, c.a * .25);
    } else outColour = vec4(mix(c.rgb, vFog.rgb, vFog.a) * c.a, c.a);
}
)";

const char* const flareVertex = R"(
in vec3 position; // of the lamp
in vec3 normal;   // size, then direction of its corner from the middle
in vec2 uv;
in vec4 colour;
uniform sampler2D depthMap;
out vec2 vUv;
out vec4 vColour;
void main()
{
    vec4 p = viewProjection * vec4(position, 1);
    vec2 middle = p.xy / p.w * .5 + .5;
    float seen = 0.;
    vec2 step_ = screen.zw * 3.;
    for (int i = 0; i < 5; ++i) { // part of the lamp that nothing hides
        vec2 at = middle + step_ * vec2(i == 1 ? 1 : i == 2 ? -1 : 0, i == 3 ? 1 : i == 4 ? -1 : 0);
        float there = DepthInMetres(textureLod(depthMap, at, 0.).r);
        seen += there > p.w - .35 ? .2 : 0.;
    }
    vUv = uv;
    vColour = colour * seen * (1. - FogAt(position).a * .7);
    vec3 right = normalize(rayRight.xyz), up = normalize(rayUp.xyz);
    vec3 corner = position + (right * normal.y + up * normal.z) * normal.x;
    gl_Position = viewProjection * vec4(corner, 1);
    if (seen <= 0.) gl_Position = vec4(0, 0, 2, 1);
}
)";
const char* const flareFragment = R"(
in vec2 vUv;
in vec4 vColour;
uniform sampler2D baseMap;
out vec4 outColour;
void main()
{
    vec4 c = texture(baseMap, vUv);
    outColour = vec4(c.rgb * vColour.rgb * (c.a * vColour.a), 0);
}
)";

const char* const interfaceVertex = R"(
in vec2 position;
in vec2 uv;
in vec4 colour;
// object 0: factor and offset from pixels to -1 .. 1
out vec2 vUv;
out vec4 vColour;
void main()
{
    vUv = uv;
    vColour = colour;
    gl_Position = vec4(position * object[0].xy + object[0].zw, 0, 1);
}
)";
const char* const interfaceFragment = R"(
in vec2 vUv;
in vec4 vColour;
uniform sampler2D baseMap;
out vec4 outColour;
void main()
{
    outColour = texture(baseMap, vUv) * vColour;
}
)";

const char* const linesVertex = R"(
in vec3 position;
in vec4 colour;
out vec4 vColour;
void main()
{
    vColour = colour;
    gl_Position = viewProjection * vec4(position, 1);
    gl_PointSize = 4.;
}
)";
const char* const linesFragment = R"(
in vec4 vColour;
out vec4 outColour;
void main()
{
    outColour = vec4(vColour.rgb, .5);
}
)";

const char* const wholeVertex = R"(
in vec3 position;
out vec2 vUv;
void main()
{
    vUv = position.xy * .5 + .5;
    gl_Position = vec4(position.xy, 0, 1);
}
)";
const char* const glowDownFragment = R"(
in vec2 vUv;
uniform sampler2D baseMap;
// object 0: one pixel of the source
out vec4 outColour;
void main()
{
    vec3 sum = vec3(0);
    for (int i = 0; i < 4; ++i) {
        vec4 c = texture(baseMap, vUv + object[0].xy * vec2(float(i & 1) * 2. - 1., float(i >> 1) * 2. - 1.));
        sum += c.rgb * max(c.a * 2. - 1.02, 0.);
    }
    outColour = vec4(sum * .25, 1);
}
)";
// Whole pixels: with many processors one reads four times as fast as between them.
const char* const glowBlurFragment = R"(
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
)";

// Compares each pixel with pairs of neighbours on opposite sides: on a plane their depths in the buffer average to its
// own, in a corner they lie nearer. Whole pixels only, or slanted walls would get stripes.
const char* const cornersFragment = R"(
in vec2 vUv;
uniform sampler2D depthMap;
out vec4 outColour;
void main()
{
    ivec2 at = ivec2(vUv * screen.xy), last = ivec2(screen.xy) - 1;
    float raw = texelFetch(depthMap, at, 0).r, here = DepthInMetres(raw);
    if (here > 110.) { // half a metre is less than a few pixels there, and depth gets coarse
        outColour = vec4(1);
        return;
    }
    float metres = rayForward.w > .5 ? depth.y - depth.x : -2. * here * here / depth.w;
    float reach = clamp(.26 * screen.y / (length(rayUp.xyz) * here), 3., 60.); // pixels of half a metre
    const vec2 ways[6] =
        vec2[](vec2(1, 0), vec2(.39, .22), vec2(.4, .69), vec2(0, .3), vec2(-.31, .54), vec2(-.78, .45));
    // Four neighbours look in directions between; their mean, which is shown, has no ghosts of what stands near.
    const vec2 turns[4] = vec2[](vec2(1, 0), vec2(.74, .1), vec2(1.1, .29), vec2(.6, .25));
    vec2 turn = turns[(at.x >> 1 & 1) + (at.y & 2)] * reach;
    float hidden = 0.;
    for (int i = 0; i < 6; ++i) {
        ivec2 off = ivec2(ways[i].x * turn + ways[i].y * vec2(-turn.y, turn.x));
        float one = texelFetch(depthMap, clamp(at + off, ivec2(0), last), 0).r - raw;
        float other = texelFetch(depthMap, clamp(at - off, ivec2(0), last), 0).r - raw;
        float corner = -(one + other) * metres, far = max(abs(one), abs(other)) * metres;
        hidden += clamp((corner - far * .3) * 4. - .04, 0., 1.) * clamp(1.3 - far * 1.5, 0., 1.);
    }
    outColour = vec4(vec3(1. - hidden / 6. * .75 * clamp((110. - here) / 50., 0., 1.)), 1);
}
)";

// Glow (GLOSS) and dark corners (SHADOWS) in one picture of half the size, so that the last pass reads them at once.
const char* const veilFragment = R"(
in vec2 vUv;
uniform sampler2D emissionMap, noiseMap;
// object 0: half a pixel
out vec4 outColour;
void main()
{
    outColour = vec4(0, 0, 0, 1);
#if GLOSS
    outColour.rgb = texture(emissionMap, vUv).rgb;
#endif
#if SHADOWS
    outColour.a = texture(noiseMap, vUv + object[0].xy).r; // between four of its pixels: their pattern evens out
#endif
}
)";

// Edges (TEXTURED), the veil (SHADOWS), colours (GLOSS).
const char* const finishFragment = R"(
in vec2 vUv;
uniform sampler2D baseMap, noiseMap;
// object 0: one pixel, glow, vignette; 1: tint, contrast; 2: saturation
out vec4 outColour;
void main()
{
#if TEXTURED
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
#else
    vec4 here = texture(baseMap, vUv);
    vec3 c = here.rgb;
#endif
#if SHADOWS
    vec4 veil = texture(noiseMap, vUv);
    c = c * (1. - (1. - veil.a) * min(here.a * 2., 1.)) + veil.rgb * object[0].z;
#endif
#if GLOSS
    vec2 off = vUv - .5;
    c *= 1. - dot(off, off) * object[0].w * 2.;
    c = mix(vec3(dot(c, vec3(.3, .59, .11))), c, object[2].x);
    c = ((c - .5) * object[1].w + .5) * object[1].rgb;
#endif
    outColour = vec4(c, 1);
}
)";
} // namespace

ShaderText TextOf(ShaderKind kind, int variant)
{
    switch (kind) {
    case ShaderKind::Lit:
    case ShaderKind::WheelDisc:
    case ShaderKind::SkidMark:
    case ShaderKind::CarPaint:
    case ShaderKind::Glass:
        if (!ShinesAtPixels(kind, variant)) return {plainVertex, plainFragment};
        return {surfaceVertex, surfaceFragment};
    case ShaderKind::Unlit:
    case ShaderKind::Particle:
        return {surfaceVertex, unlitFragment};
    case ShaderKind::LightCone:
        return {surfaceVertex, coneFragment};
    case ShaderKind::Decal:
        return {decalVertex, decalFragment};
    case ShaderKind::Depth:
        return {depthVertex, depthFragment};
    case ShaderKind::DepthCutout:
        return {depthVertex, depthCutoutFragment};
    case ShaderKind::Sky:
        return {skyVertex, skyFragment};
    case ShaderKind::Stream:
        return {streamVertex, streamFragment};
    case ShaderKind::Flare:
        return {flareVertex, flareFragment};
    case ShaderKind::Interface:
        return {interfaceVertex, interfaceFragment};
    case ShaderKind::Lines:
        return {linesVertex, linesFragment};
    case ShaderKind::GlowDown:
        return {wholeVertex, glowDownFragment};
    case ShaderKind::GlowBlur:
        return {wholeVertex, glowBlurFragment};
    case ShaderKind::Corners:
        return {wholeVertex, cornersFragment};
    case ShaderKind::Veil:
        return {wholeVertex, veilFragment};
    default:
        return {wholeVertex, finishFragment};
    }
}
