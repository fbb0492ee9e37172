// Blades of grass: dark at the foot and light at the tip. Lit as the ground is, so that they do not glitter.
#pragma color _RootColor 0.24 0.40 0.17 1
#pragma color _TipColor 0.72 0.86 0.40 1
#pragma float _WindStrength 0.12
#pragma cull none

#ifdef VERTEX

// Gusts run across the meadow; the higher, the farther a blade gives way.
void sway(inout Vertex v) {
    float gust = sin(dot(v.position.xz, vec2(0.9, 0.6)) - seconds * 1.7) + 0.5 * sin(dot(v.position.xz, vec2(-2.3, 3.1)) + seconds * 3.9);
    v.position.xz += vec2(0.8, 0.6) * (_WindStrength * 0.6 * gust * v.uv.y * v.uv.y);
}

#else

vec4 fragment() {
    vec3 up = vec3(0, 1, 0);
    vec3 light = fromSide(aroundHere(up), up) + sunColor.rgb * (sunlight(up) * (0.35 + 0.65 * max(toSun.y, 0.0)));
    for (int i = 0; i < lampCount(); i++) {
        vec3 direction;
        light += lamplight(i, direction) * 0.6;
    }
    return finish(mix(_RootColor.rgb, _TipColor.rgb, uv.y) * light * (0.55 + 0.45 * uv.y), 1.0);
}

#endif
