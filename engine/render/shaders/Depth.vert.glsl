// For the shadow map: depth alone.
in vec3 position;
in vec2 uv;
out vec2 vUv;
void main()
{
    vec4 p = vec4(position, 1);
    vec4 q = vec4(dot(object[0], p), dot(object[1], p), dot(object[2], p), 1);
    vUv = uv * object[9].xy + object[9].zw;
    gl_Position = vec4(vec3(dot(shadowX, q), dot(shadowY, q), dot(shadowZ, q)) * 2. - 1., 1);
}
