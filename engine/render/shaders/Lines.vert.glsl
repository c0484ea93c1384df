in vec3 position;
in vec4 colour;
out vec4 vColour;
void main()
{
    vColour = colour;
    gl_Position = viewProjection * vec4(position, 1);
    gl_PointSize = 4.;
}
