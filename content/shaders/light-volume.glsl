// Dust that a lamp makes visible: a beam under a spot light, or a glow around a point light.
#pragma shader Kovra/LightVolume
#pragma include volume
#pragma color _Color 1 0.75 0.35 1
#pragma float _Intensity 1.6
#pragma float _Length 2.5
#pragma float _Radius 0.7
#pragma float _TipRadius 0.02
#pragma float _Falloff 2.2
#pragma float _EdgeSoftness 0.35
#pragma float _Scattering 0.55
#pragma float _ScatteringPower 4
#pragma float _NoiseScale 1.8
#pragma float _NoiseStrength 0.35
#pragma float _NoiseSpeed 0.6
#pragma float _UseDepthFade 1
#pragma float _DepthFade 0.6
#pragma float _Flicker 0.15
#pragma float _FlickerSpeed 3.5
#pragma float _Seed 0
#pragma keywords _LIGHTMODE_SPOT _LIGHTMODE_POINT
#pragma blend premultiplied
#pragma cull none

#ifdef VERTEX

flat out float strength;
flat out vec3 drift;

void vertex(inout Vertex v) {
    float time = seconds * _FlickerSpeed + _Seed * 7.0;
    strength = _Intensity * (1.0 - _Flicker * (0.5 + 0.3 * sin(time * 2.3) + 0.2 * sin(time * 5.1 + 1.3)));
    strength *= 1.0 / (1.0 + fog.w * distance(v.position, eye.xyz));
    drift = -vec3(0, seconds * _NoiseSpeed, _Seed);
    // Sizes come from the material: a lamp may have changed since the mesh was made. Flat sides would cut into the round.
    const float around = 1.03;
#ifdef _LIGHTMODE_POINT
    // The mesh is a dome. Opened, it becomes a ball, and its middle the lowest point.
    vec3 way = inPosition / max(length(inPosition), 1e-6);
    vec3 place = vec3(2.0 * way.y * way.x, 2.0 * way.y * way.y - 1.0, 2.0 * way.y * way.z);
    hold(v, place * _Radius * around, vec3(0), _Radius);
#else
    float across = length(inPosition.xz);
    vec2 rim = across > 0.0 ? inPosition.xz / across * _Radius * around : vec2(0);
    // A lamp is wider than the tip of the mesh, which therefore lies somewhat behind it.
    float tip = -_TipRadius * _Length / max(_Radius - _TipRadius, 0.001);
    hold(v, vec3(rim.x, inPosition.y > 0.0 ? _Length : tip, rim.y), vec3(0, _Length * 0.5, 0), length(vec2(_Length * 0.5, _Radius)));
#endif
}

#else

flat in float strength;
flat in vec3 drift;

#ifdef _LIGHTMODE_POINT

// How much light lies on the way, 1 from end to end through the middle.
float gather(Look look, out float enter, out float leave) {
    vec3 from = look.from / _Radius, way = look.way / _Radius;
    float square = dot(way, way), nearest = -dot(from, way) / square;
    vec3 closest = from + way * nearest;
    float half2 = max(1.0 - dot(closest, closest), 0.0) / square, half1 = sqrt(half2);
    enter = max(nearest - half1, 0.0);
    leave = min(nearest + half1, look.end);
    // Light thins out as (1 - r²)², which can be added up without steps.
    vec2 u = vec2(enter, max(leave, enter)) - nearest, u2 = u * u;
    vec2 sum = u * (half2 * half2 - u2 * (half2 * 0.6667 - u2 * 0.2));
    float share = clamp((sum.y - sum.x) * square * square * sqrt(square) * 0.9375, 0.0, 1.0);
    return pow(share, 0.5 + 0.5 * _Falloff) * smoothstep(0.0, _EdgeSoftness, 1.0 - length(closest));
}

#else

float beamAt(vec3 place) {
    float rise = clamp(place.y / _Length, 0.0, 1.0), radius = mix(_TipRadius, _Radius, rise);
    float inside = max(1.0 - dot(place.xz, place.xz) / (radius * radius), 0.0);
    return inside * min(inside / (2.0 * _EdgeSoftness), 1.0) / (radius + 0.1 * _Radius);
}

float gather(Look look, out float enter, out float leave) {
    vec3 from = look.from, way = look.way;
    float widening = (_Radius - _TipRadius) / _Length;
    float radius = _TipRadius + widening * from.y, growth = widening * way.y;
    float a = dot(way.xz, way.xz) - growth * growth;
    float b = dot(from.xz, way.xz) - radius * growth;
    float c = dot(from.xz, from.xz) - radius * radius;
    float under = b * b - a * c;
    a = abs(a) < 1e-5 ? 1e-5 : a;
    vec2 sides = (vec2(-1, 1) * sqrt(max(under, 0.0)) - b) / a;
    // Steeper than the beam is wide, the look goes through its side only once.
    vec2 within = a > 0.0 ? sides : way.y > 0.0 ? vec2(sides.x, 1e9) : vec2(-1e9, sides.y);
    float steep = abs(way.y) < 1e-5 ? 1e-5 : way.y;
    vec2 ends = (vec2(0, _Length) - from.y) / steep;
    enter = max(max(within.x, min(ends.x, ends.y)), 0.0);
    leave = min(min(within.y, max(ends.x, ends.y)), look.end);
    if (under < 0.0 || leave <= enter) return 0.0;
    vec3 first = from + way * enter, last = from + way * leave, middle = (first + last) * 0.5;
    float light = 0.6 * (beamAt(first) + 4.0 * beamAt(middle) + beamAt(last)) / 6.0 * (leave - enter) * length(way);
    return light * pow(clamp(1.0 - middle.y / _Length, 0.0, 1.0), _Falloff * 0.5);
}

#endif

vec4 fragment() {
    Look look = lookInside();
    float enter, leave;
    float light = gather(look, enter, leave);
    // Of the two sides of the mesh only the far one counts; it is there also when the eye is within.
    if (look.pixel < (enter + leave) * 0.5) light = 0.0;
#ifdef DEPTH_FADE_ON
    light *= clamp((look.end - enter) / _DepthFade, 0.0, 1.0);
#endif
    float towardsLamp = 0.5 - 0.5 * look.way.y / length(look.way);
#ifdef _LIGHTMODE_POINT
    towardsLamp = 0.75;
#endif
    light *= mix(1.0, 0.6 + 2.0 * pow(towardsLamp, _ScatteringPower), _Scattering);
    light *= strength * (1.0 + _NoiseStrength * wisps(placeOnWay(look, (enter + leave) * 0.5) * _NoiseScale + drift));
    // Added up as the eye sees it, not as light does: the rim would stand out otherwise. Where it is strong it turns white.
    float seen = 1.0 - fading(max(light, 0.0));
    vec3 color = nearlyToScreen(_Color.rgb);
    return vec4(mix(color, vec3(1), 0.5 * seen * seen) * seen, 0.5 * seen);
}

#endif
