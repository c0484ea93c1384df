in vec2 vUv;
uniform sampler2D baseMap;
void main()
{
    if (texture(baseMap, vUv).a * object[6].a < object[8].w) discard;
}
