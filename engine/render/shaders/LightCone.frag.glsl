in vec3 vPlace;
in vec3 vNormal;
in vec4 vColour;
in vec4 vFog;
uniform sampler2D depthMap;
// object 8: intensity, edge softness, soft fade
out vec4 outColour;
void main()
{
    vec3 view = normalize(camera.xyz - vPlace);
    float a = vColour.a * object[8].x;
    if (object[8].y > 0.) a *= pow(max(abs(dot(normalize(vNormal), view)), .001), object[8].y * .5);
    if (extra.y > .5 && object[8].y > 0.) { // the beam fades where it meets a wall
        float there = DepthInMetres(texture(depthMap, gl_FragCoord.xy * screen.zw).r);
        float here = dot(vPlace - camera.xyz, normalize(rayForward.xyz));
        a *= clamp((there - here) * object[8].z, 0., 1.);
    }
    a *= 1. - vFog.a;
    outColour = vec4(sqrt(vColour.rgb) * a, a * .15);
}
