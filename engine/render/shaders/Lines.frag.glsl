in vec4 vColour;
out vec4 outColour;
void main()
{
    outColour = vec4(vColour.rgb, .5);
}
