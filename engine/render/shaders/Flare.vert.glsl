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
