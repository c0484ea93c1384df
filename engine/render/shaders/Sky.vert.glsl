in vec3 position;
out vec3 vWay;
void main()
{
    vWay = rayForward.xyz + rayRight.xyz * position.x + rayUp.xyz * position.y;
    gl_Position = vec4(position.xy, 1, 1);
}
