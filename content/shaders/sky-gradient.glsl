// Soft daylight with a warm rim and a glow around the sun.
#pragma shader Skybox/Gradient
#pragma color _Zenith 0.36 0.58 0.86 1
#pragma color _Horizon 0.95 0.89 0.80 1
#pragma color _Ground 0.60 0.56 0.52 1
#pragma float _Exposure 1
#pragma queue sky
#pragma cull none
#pragma shadows none
#pragma light none

vec4 fragment() {
    vec3 way = viewDirection();
    vec3 above = mix(_Horizon.rgb, _Zenith.rgb, 1.0 - exp(-4.0 * max(way.y, 0.0)));
    vec3 color = mix(above, _Ground.rgb, smoothstep(0.0, -0.25, way.y));
    float near = max(dot(way, toSun.xyz), 0.0);
    color += sunColor.rgb * (0.06 * pow(near, 8.0) + 0.25 * pow(near, 256.0)) * smoothstep(-0.1, 0.1, way.y);
    return sky(toneCurve(color * _Exposure));
}
