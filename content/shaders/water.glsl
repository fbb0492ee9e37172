// Still water with a breeze on it. It mirrors the sky, and takes its own colour from the vertices. With SHORE it is clear where
// it is shallow, and foams at whatever stands in it; that takes a see-through material, and a camera that keeps its depth.
#pragma shader Kovra/Water
#pragma color _Color 1 1 1 1
#pragma float _Ripples 0.05
#pragma float _Fineness 1
#pragma float _ClearMetres 0.5
#pragma keywords SHORE
#pragma shadows none

vec2 wave(vec2 way, float speed, float bend) {
    return normalize(way) * cos(dot(worldPosition.xz * _Fineness, way) + seconds * speed + bend);
}

vec4 fragment() {
    vec3 view = viewDirection();
    float bend = 1.5 * sin((worldPosition.x * 0.9 + worldPosition.z * 1.3) * _Fineness);
    vec2 slope = wave(vec2(2.3, 3.1), 0.9, bend) + wave(vec2(-4.7, 2.9), 1.3, -bend) + 0.6 * wave(vec2(1.9, -9.3), 1.9, bend);
    // Far ripples are smaller than a pixel and would only flicker.
    slope *= _Ripples / (1.0 + 0.08 * distance(worldPosition, eye.xyz));
    vec3 normal = normalize(vec3(slope.x, 1.0, slope.y));

    vec3 bounced = reflect(view, normal);
    vec3 mirrored = textureLod(skyPicture, vec3(bounced.x, abs(bounced.y) + 0.1, bounced.z), 0.0).rgb * air.w;
    vec3 sun = sunColor.rgb * sunlight(vec3(0, 1, 0));
    vec3 depths = (_Color * vertexColor).rgb * (fromSky(normal) + sun * max(toSun.y, 0.0) * 0.6);
    float share = 0.08 + 0.6 * pow(1.0 - max(-dot(view, normal), 0.0), 4.0);
    vec3 light = mix(depths, mirrored, share) + sun * pow(max(dot(bounced, toSun.xyz), 0.0), 300.0);
#ifdef SHORE
    float straight = dot(worldPosition - eye.xyz, ahead.xyz);
    // How deep it is there, not how long the look goes through it.
    float deep = max(solidDistance() / straight - 1.0, 0.0) * max(eye.y - worldPosition.y, 0.05);
    float lapping = 0.035 + 0.02 * sin(seconds * 1.3 + bend * 2.0) + 0.35 * length(slope);
    float foam = smoothstep(lapping, lapping * 0.4, deep) * 0.7;
    vec3 white = vec3(0.8) * (fromSky(vec3(0, 1, 0)) + sun);
    return finish(mix(light, white, foam), max(max(1.0 - fading(3.0 * deep / _ClearMetres), share), foam));
#else
    return finish(light, 1.0);
#endif
}
