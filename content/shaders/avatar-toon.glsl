// People: soft light that bends round the form, warm shadows, and a face that can be read in any corner of a room.
#pragma shader Kovra/Avatar/Toon
#pragma include surface
#pragma float _ColorSaturation 1
#pragma float _GlossBoost 1
#pragma float _AOContrast 1
#pragma float _WrapDiffuse 0.35
#pragma float _ProcAOStrength 0

float brightness(vec3 color) { return dot(color, vec3(0.2126, 0.7152, 0.0722)); }

vec3 softlyLit(Surface s, vec3 view, vec3 direction, vec3 light) {
    float facing = dot(s.normal, direction);
    float wrapped = clamp((facing + _WrapDiffuse) / (1.0 + _WrapDiffuse), 0.0, 1.0);
    // Where the light fades it has come through skin or cloth, and taken on their colour.
    vec3 hue = s.color / max(max(s.color.r, max(s.color.g, s.color.b)), 0.001);
    vec3 matt = s.color * mix(hue, vec3(1), smoothstep(-0.3, 0.6, wrapped)) * smoothstep(0.0, 1.0, wrapped) * 0.8;
    // One broad sheen for all, since a sharp highlight would turn a pullover into plastic.
    float towardsEye = max(dot(s.normal, normalize(direction - view)), 0.0);
    float sheen = pow(towardsEye, 4.0 / (s.roughness * s.roughness)) * 0.02 * _GlossBoost * max(facing, 0.0);
    return (matt + sheen) * light;
}

// The light from all around as a photographer would correct it: stronger where it is dim, and with less of a tint.
vec3 flattered(vec3 light) {
    float level = max(brightness(light), 0.001);
    return mix(light, vec3(level), 0.5) * clamp(sqrt(0.6 / level), 1.0, 2.2);
}

vec4 fragment() {
    Surface s = materialSurface();
    s.color = max(mix(vec3(brightness(s.color)), s.color, _ColorSaturation), 0.0);
    vec3 view = viewDirection();

    // The sun's shadows are too coarse for a nose or a fringe. Looked up this far ahead, only those of the room count.
    float sun = sunlightAt(worldPosition + toSun.xyz * 0.35);
    vec3 light = softlyLit(s, view, toSun.xyz, sunColor.rgb * sun);
    for (int i = 0; i < lampCount(); i++) {
        vec3 direction;
        vec3 color = lamplight(i, direction);
        if (color != vec3(0)) light += softlyLit(s, view, direction, color);
    }

    vec3 around = flattered(fromSide(aroundHere(s.normal), s.normal));
    float front = max(-dot(s.normal, view), 0.0);
    float underside = 1.0 - _ProcAOStrength * smoothstep(0.2, -1.0, s.normal.y);
    float open = pow(s.occlusion, _AOContrast) * underside;
    vec3 rim = around * pow(1.0 - front, 4.0) * 0.1 * _GlossBoost;
    light += (s.color * around * (0.85 + 0.5 * front) + rim) * open;
    return finish(light + s.glow, s.opacity);
}
