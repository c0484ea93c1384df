// Bloom: what is brighter than white, in a quarter of the size.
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
