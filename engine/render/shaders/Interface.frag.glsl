in vec2 vUv;
in vec4 vColour;
uniform sampler2D baseMap;
out vec4 outColour;
void main()
{
    outColour = texture(baseMap, vUv) * vColour;
}
