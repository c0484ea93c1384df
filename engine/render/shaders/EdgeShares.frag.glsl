// The second pass of SMAA, the blending weights. How much a pixel takes from its neighbours: red from the lower one,
// blue from the left one; green is what the lower one takes from it, alpha what the left one does.
in vec2 vUv;
uniform sampler2D edgeMap, lineAreaMap, lineEndMap;
out vec4 outColour;
const int longest = 34;
const float whole = .8281; // more than this: both pixels on this side of the line have the edge

struct Way { // of a line; across it lie the pixels on its other side
    vec2 along, across;
    bool upright;
};

vec2 Read(vec2 at, Way way) // the steps of a line, and the line itself
{
    vec2 edges = textureLod(edgeMap, at * screen.zw, 0.).rg;
    return way.upright ? edges.gr : edges;
}

float Follow(vec2 at, Way way, float ahead) // pixels of the line beyond this one; two at a time
{
    vec2 stride = way.along * (ahead > .5 ? 2. : -2.), edges;
    at += way.along * (ahead > .5 ? 1.25 : -.25) + way.across * .125;
    float reach = 0.;
    for (int i = 0; i < longest / 2 - 1; ++i) {
        edges = Read(at, way);
        if (edges.y < whole || edges.x > .015) break;
        at += stride, reach += 2.;
    }
    vec2 ends = texelFetch(lineEndMap, ivec2(edges * 32. + .5), 0).rg * 2.;
    return min(reach + floor((ahead > .5 ? ends.g : ends.r - 1.) + .5), float(longest - 1));
}

int Steps(vec2 at, Way way) // 1 towards the other side, 2 towards this one, 3 both
{
    float sum = Read(at + way.across * .25, way).x * 4.;
    return int(sum + .5) - (sum > 2. ? 1 : 0);
}

vec2 Shares(vec2 at, Way way)
{
    float before = Follow(at, way, 0.), ahead = Follow(at, way, 1.);
    ivec2 steps = ivec2(Steps(at - way.along * before, way), Steps(at + way.along * (ahead + 1.), way));
    return texelFetch(lineAreaMap, steps * longest + ivec2(before, ahead), 0).rg;
}

void main()
{
    vec2 edges = texelFetch(edgeMap, ivec2(gl_FragCoord.xy), 0).rg;
    outColour = vec4(0);
    if (edges.g > .5) outColour.rg = Shares(gl_FragCoord.xy, Way(vec2(1, 0), vec2(0, -1), false));
    if (edges.r > .5) outColour.ba = Shares(gl_FragCoord.xy, Way(vec2(0, 1), vec2(-1, 0), true));
}
