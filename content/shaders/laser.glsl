// Light with a white-hot core and a soft halo: across a line, or with SPOT around the middle of a square.
#pragma shader Kovra/Laser
#pragma color _Color 1 1 1 1
#pragma keywords SPOT
#pragma queue blended
#pragma blend alpha
#pragma cull none
#pragma shadows none
#pragma light none

vec4 fragment() {
#ifdef SPOT
    float near = max(1.0 - length(uv * 2.0 - 1.0), 0.0);
    float opacity = near * near + smoothstep(0.45, 0.6, near);
#else
    float near = 1.0 - abs(uv.y * 2.0 - 1.0);
    float opacity = near * 1.2;
#endif
    vec4 color = tinted(vec4(1), _Color);
    return vec4(mix(color.rgb, vec3(1), 0.75 * smoothstep(0.72, 0.95, near)), color.a * min(opacity, 1.0));
}
