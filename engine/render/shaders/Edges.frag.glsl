// The first pass of "SMAA: Enhanced Subpixel Morphological Antialiasing" (Jimenez et al., 2012), here without its
// diagonal lines and sharp corners: which borders of a pixel are edges, red the left one, green the lower one.
in vec2 vUv;
uniform sampler2D baseMap;
out vec4 outColour;
float Light(ivec2 at)
{
    return dot(texelFetch(baseMap, clamp(at, ivec2(0), ivec2(screen.xy) - 1), 0).rgb, vec3(.3, .59, .11));
}
void main()
{
    ivec2 at = ivec2(gl_FragCoord.xy);
    float here = Light(at);
    vec2 before = vec2(Light(at - ivec2(1, 0)), Light(at - ivec2(0, 1)));
    vec2 change = abs(here - before), edge = step(vec2(.07), change);
    if (edge.x + edge.y > 0.) { // beside a much stronger one nobody sees an edge
        vec2 after = vec2(Light(at + ivec2(1, 0)), Light(at + ivec2(0, 1)));
        vec2 farther = vec2(Light(at - ivec2(2, 0)), Light(at - ivec2(0, 2)));
        vec2 around = max(max(change, abs(here - after)), abs(before - farther));
        edge *= step(max(around.x, around.y), change * 2.);
    }
    outColour = vec4(edge, 0, 0);
}
