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
