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
