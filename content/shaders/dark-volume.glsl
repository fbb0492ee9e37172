// A pocket of darkness that hangs in the air.
#pragma shader Kovra/DarkVolume
#pragma include volume
#pragma color _Color 0.02 0.02 0.04 1
#pragma vector _NoiseSpeed 0.05 0.12 0.03 0
#pragma float _Density 1.2
#pragma float _Opacity 0.85
#pragma float _Falloff 2.4
#pragma float _EdgeSoftness 0.4
#pragma float _CenterBoost 0.6
#pragma float _NoiseScale 0.9
#pragma float _NoiseStrength 0.55
#pragma float _DetailScale 2.8
#pragma float _DetailStrength 0.35
#pragma float _UseDepthFade 1
#pragma float _DepthFade 0.8
#pragma float _NearFade 0.35
#pragma float _ViewDarken 0.45
#pragma float _Seed 0
#pragma keywords _VOLUMESHAPE_SPHERE _VOLUMESHAPE_BOX
#pragma blend alpha

#ifdef VERTEX

flat out vec3 light, drift;

// Of both meshes the side towards the eye is left out. The box faces outwards, and is therefore turned inside out.
void vertex(inout Vertex v) {
    light = _Color.rgb * exposure.rgb;
    drift = _Seed - _NoiseSpeed.xyz * seconds;
#ifdef _VOLUMESHAPE_BOX
    hold(v, -inPosition, vec3(0), 0.87);
#else
    hold(v, inPosition * 1.03, vec3(0), 0.5);
#endif
}

#else

flat in vec3 light, drift;

#ifdef _VOLUMESHAPE_BOX

float darknessAt(vec3 place) {
    vec3 fromSide = clamp((1.0 - abs(place)) / _EdgeSoftness, 0.0, 1.0);
    return fromSide.x * fromSide.y * fromSide.z * (1.0 + _CenterBoost * clamp(1.0 - dot(place, place), 0.0, 1.0));
}

// How much darkness lies on the way, about 1 from end to end through the middle.
float gather(vec3 from, vec3 way, float begin, float end, out float enter, out float leave) {
    vec3 slope = 1.0 / mix(way, vec3(1e-5), lessThan(abs(way), vec3(1e-5)));
    vec3 one = (-1.0 - from) * slope, other = (1.0 - from) * slope, near = min(one, other), far = max(one, other);
    enter = max(max(near.x, max(near.y, near.z)), begin);
    leave = min(min(far.x, min(far.y, far.z)), end);
    if (leave <= enter) return 0.0;
    vec3 first = from + way * enter, path = way * (leave - enter);
    float mean = (darknessAt(first + path * 0.167) + darknessAt(first + path * 0.5) + darknessAt(first + path * 0.833)) / 3.0;
    return mean * length(path) * 0.5;
}

#else

float gather(vec3 from, vec3 way, float begin, float end, out float enter, out float leave) {
    float square = dot(way, way), nearest = -dot(from, way) / square;
    vec3 closest = from + way * nearest;
    float half2 = max(1.0 - dot(closest, closest), 0.0) / square, half1 = sqrt(half2);
    enter = max(nearest - half1, begin);
    leave = max(min(nearest + half1, end), enter);
    // It thins out as 1 - r², and what the middle has more than that as its square: both can be added up without steps.
    vec2 u = vec2(enter, leave) - nearest, u2 = u * u;
    vec2 plain = u * (half2 - u2 * 0.3333) * square;
    vec2 more = u * (half2 * half2 - u2 * (half2 * 0.6667 - u2 * 0.2)) * square * square;
    vec2 sum = (plain * 0.75 + more * 0.9375 * _CenterBoost) * sqrt(square);
    return max(sum.y - sum.x, 0.0) * smoothstep(0.0, _EdgeSoftness, 1.0 - length(closest));
}

#endif

vec4 fragment() {
    Look look = lookInside();
    float enter, leave;
    float dark = gather(look.from * 2.0, look.way * 2.0, _NearFade, look.end, enter, leave);
#ifdef DEPTH_FADE_ON
    dark *= clamp((look.end - enter) / _DepthFade, 0.0, 1.0);
#endif
    vec3 place = placeOnWay(look, (enter + leave) * 0.5) * _NoiseScale + drift;
    float smoke = _NoiseStrength * (wisps(place) + _DetailStrength * wisps(place * _DetailScale));
    dark = pow(max(dark, 0.0), _Falloff * 0.5) * _Density * 2.0 * max(1.0 + smoke, 0.0);
    // Who stands within sees even less.
    float within = clamp(1.0 - dot(look.from, look.from) * 4.0, 0.0, 1.0);
    dark *= 1.0 + 3.0 * _ViewDarken * within;
    return vec4(nearlyToScreen(light), _Opacity * (1.0 - fading(dark)));
}

#endif
