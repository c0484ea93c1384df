in vec2 vUv;
in vec4 vColour;
uniform sampler2D baseMap;
out vec4 outColour;
void main()
{
    vec4 c = texture(baseMap, vUv);
    outColour = vec4(c.rgb * vColour.rgb * (c.a * vColour.a), 0);
}
