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
