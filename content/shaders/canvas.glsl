// A page of the interface in the world. Its picture holds screen colours, already multiplied with their opacity.
#pragma shader Kovra/Canvas
#pragma texture _MainTex clear
#pragma float _Opacity 1
#pragma float _Nearer 0
#pragma queue blended
#pragma blend premultiplied
#pragma cull none
#pragma shadows none
#pragma light none

#ifdef VERTEX

// Each point stays where it is seen.
void vertex(inout Vertex v) {
    v.position = mix(v.position, eye.xyz, _Nearer);
}

#else

vec4 fragment() {
#ifdef SKY
    // As an overlay, pixel on pixel.
    return texture(_MainTex, uv) * _Opacity;
#else
    // From behind it reads like print on the other side, or a selfie would show its owner's name in mirrored letters.
    vec2 place = gl_FrontFacing ? uv : vec2(1.0 - uv.x, uv.y);
    // Far away the strokes of letters would fall between pixels. Smaller copies would have to be made with each change.
    vec2 across = dFdx(uv), up = dFdy(uv), size = vec2(textureSize(_MainTex, 0));
    across *= 0.28 * smoothstep(1.0, 2.0, length(across * size));
    up *= 0.28 * smoothstep(1.0, 2.0, length(up * size));
    vec2 one = across + up * 0.6, other = up - across * 0.6;
    return (texture(_MainTex, place + one) + texture(_MainTex, place - one)
        + texture(_MainTex, place + other) + texture(_MainTex, place - other))
        * (0.25 * _Opacity);
#endif
}

#endif
