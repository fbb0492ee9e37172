// A room as it were drawn: light in steps, cool shadows, and a dark line around what is round.
#pragma shader Custom/RoomToon
#pragma include surface
#pragma color _ShadowColor 0.55 0.62 0.85 1
#pragma color _HighlightColor 1.05 1.02 0.95 1
#pragma color _OutlineColor 0.08 0.06 0.12 1
#pragma float _CelSteps 3
#pragma float _UseOutline 1
#pragma float _OutlineWidth 0.004
#pragma float _Saturation 1.2
#pragma float _IndirectBoost 1.2
#pragma float _RimStrength 0.35
#pragma keywords _OCCLUSIONMAP _OUTLINE_ON

// Flat steps with an edge that is soft for a few pixels.
float inSteps(float light) {
    float scaled = clamp(light, 0.0, 1.0) * _CelSteps, whole = floor(scaled);
    return (whole + smoothstep(0.5 - 0.08, 0.5 + 0.08, scaled - whole)) / _CelSteps;
}

vec4 fragment() {
    Surface s = materialSurface();
    float grey = dot(s.color, vec3(0.3, 0.6, 0.1));
    s.color = max(mix(vec3(grey), s.color, _Saturation), 0.0);
    vec3 view = viewDirection();

    float facing = dot(s.normal, toSun.xyz);
    float bright = inSteps(facing > 0.0 ? facing * sunlight(s.normal) : 0.0);
    vec3 light = sunColor.rgb * bright;
    for (int i = 0; i < lampCount(); i++) {
        vec3 direction;
        vec3 color = lamplight(i, direction);
        float strength = max(color.r, max(color.g, color.b));
        if (strength > 0.0) light += color / strength * inSteps(strength * max(dot(s.normal, direction), 0.0));
    }
    light += fromSide(aroundHere(s.normal), s.normal) * _IndirectBoost * s.occlusion;
    light *= mix(_ShadowColor.rgb, _HighlightColor.rgb, clamp(max(light.r, max(light.g, light.b)), 0.0, 1.0));

    float front = max(-dot(s.normal, view), 0.0);
    vec3 result = s.color * light * (1.0 + _RimStrength * smoothstep(0.55, 0.75, 1.0 - front)) + s.glow;
#ifdef _OUTLINE_ON
    // Where the surface turns away from the eye its rim is near: so many pixels, as fast as it turns.
    float turning = length(vec2(dFdx(front), dFdy(front)));
    float pixelSide = length(dFdx(worldPosition)) * max(front, 0.2);
    float toRim = turning > 1e-4 ? front / turning * pixelSide : 1e3;
    result = mix(result, _OutlineColor.rgb * 0.2, 1.0 - smoothstep(_OutlineWidth, _OutlineWidth * 2.0 + pixelSide, toRim));
#endif
    return finish(result, s.opacity);
}
