// Tone mapping: from linear light to the colours of the picture.
vec3 Tone(vec3 c) // a filmic curve, then the root
{
    c = max(mix(c, vec3(dot(c, vec3(.3, .5, .2))), .07), 0.); // strong colours bleach a little
    return sqrt(clamp(c * (2.51 * c + .03) / (c * (2.43 * c + .59) + .14), 0., 1.));
}

vec4 Shown(vec3 c) // a solid colour, already exposed, with its glow
{
    float glow = clamp(max(c.r, max(c.g, c.b)) - 1.15, 0., 1.);
    return vec4(Tone(c + glow * .06), .5 + .5 * glow);
}

vec4 Surface(vec3 c, float alpha) // what is written for a colour that is already exposed
{
#if WHEEL_DISC || SKID_MARK
    alpha = clamp(alpha, 0., 1.);
    return vec4(Tone(c) * alpha, alpha);
#else
    vec4 shown = Shown(c);
    return object[10].x > .5 ? vec4(shown.rgb * alpha, alpha) : shown; // see-through
#endif
}
