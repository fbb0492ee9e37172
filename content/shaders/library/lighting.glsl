// Light and surfaces.
struct Surface {
    vec3 color;
    float opacity;
    vec3 normal;
    float metallic;
    float roughness;
    float occlusion;   // how much of the light from all around gets there
    vec3 glow;
};

// How much of the sun reaches a point of the world, with soft edges.
float sunlightAt(vec3 point) {
#ifdef UNSHADOWED
    return 1.0;
#endif
    if (toSun.w == 0.0) return 1.0;
    vec3 place = (worldToShadow * vec4(point, 1)).xyz;
    vec3 fromEdge = min(place, 1.0 - place);
    float inside = clamp(min(fromEdge.x, fromEdge.y) * 16.0, 0.0, 1.0);
    if (inside == 0.0 || place.z >= 1.0) return 1.0;
    vec2 pixel = vec2(shadowPixel.x);
#ifdef FINE
    float lit = 0.25 * (texture(sunShadow, place + vec3(-0.4 * pixel.x, -1.1 * pixel.y, 0))
        + texture(sunShadow, place + vec3(1.1 * pixel.x, -0.4 * pixel.y, 0))
        + texture(sunShadow, place + vec3(0.4 * pixel.x, 1.1 * pixel.y, 0))
        + texture(sunShadow, place + vec3(-1.1 * pixel.x, 0.4 * pixel.y, 0)));
#else
    float lit = 0.5 * (texture(sunShadow, place + vec3(0.5 * pixel, 0)) + texture(sunShadow, place - vec3(0.5 * pixel, 0)));
#endif
    return mix(1.0, lit, inside * toSun.w);
}

// The same for this pixel, a little above its surface so that it does not shade itself.
float sunlight(vec3 normal) {
    return sunlightAt(worldPosition + normal * shadowPixel.y * (0.6 + 2.0 * length(cross(normal, toSun.xyz))));
}

// The light of one lamp that arrives here; its direction points to the lamp.
vec3 lamplight(int lamp, out vec3 direction) {
    vec4 place = lamps[lamp * 3], color = lamps[lamp * 3 + 1], cone = lamps[lamp * 3 + 2];
    vec3 way = place.xyz - worldPosition;
    float square = dot(way, way), reach = square / (place.w * place.w);
    direction = way * inversesqrt(max(square, 1e-6));
    if (reach >= 1.0) return vec3(0);
    float fade = 1.0 - reach * reach;
    float inCone = cone.w <= -1.0 ? 1.0 : smoothstep(cone.w, mix(cone.w, 1.0, 0.35), -dot(direction, cone.xyz));
    return color.rgb * (fade * fade * inCone / (1.0 + 9.0 * reach));
}

#ifdef LAMPS
int lampCount() { return int(air.z); }
#else
int lampCount() { return 0; }
#endif

float toTheFifth(float x) { return x * x * (x * x) * x; }

// Matt and shining parts of one light on a physically based surface.
vec3 reflected(Surface s, vec3 view, vec3 direction, vec3 light) {
    float facing = dot(s.normal, direction);
    if (facing <= 0.0) return vec3(0);
#ifdef MATT
    return s.color * light * facing;
#endif
    vec3 halfway = normalize(direction - view);
    float a = s.roughness * s.roughness, a2 = a * a;
    float nh = max(dot(s.normal, halfway), 0.0), lh = max(dot(direction, halfway), 0.0);
    float d = nh * nh * (a2 - 1.0) + 1.0;
    vec3 mirror = mix(vec3(0.04), s.color, s.metallic);
    mirror += (1.0 - mirror) * toTheFifth(1.0 - lh);
    vec3 shine = mirror * min(a2 / (4.0 * d * d * max(lh * lh, 0.1) * (a + 0.5)), 16.0);
    return (s.color * (1.0 - s.metallic) + shine) * light * facing;
}

// Light from all around at this pixel: what the sky sheds, less what walls keep away, and what they throw back.
struct Around {
    vec3 light;   // the mean of all sides
    vec3 side;    // where most of it comes from
    float open;   // how much of the sky is seen
};

Around aroundHere(vec3 normal) {
#ifndef WALLS
    return Around(fromSky(normal), vec3(0), 1.0);
#endif
    // Read one step in front of the surface, where no point of the grid lies behind it.
    vec3 place = (worldPosition + normal * roomScale.w) * roomScale.xyz + roomOffset.xyz;
    vec3 fromEdge = min(place, 1.0 - place);
    if (roomOffset.w == 0.0 || min(fromEdge.x, min(fromEdge.y, fromEdge.z)) < 0.0) return Around(fromSky(normal), vec3(0), 1.0);
    vec4 light = texture(roomLight, place);
    return Around(light.rgb, texture(roomSide, place).xyz * 2.0 - 1.0, light.a);
}

vec3 fromSide(Around around, vec3 direction) {
    return around.light * max(1.0 + 2.0 * dot(around.side, direction), 0.0);
}

// Everything that a surface sends to the eye.
vec3 lit(Surface s) {
    vec3 view = viewDirection();
    float sun = dot(s.normal, toSun.xyz) > 0.0 ? sunlight(s.normal) : 0.0;
    vec3 light = reflected(s, view, toSun.xyz, sunColor.rgb * sun);
    for (int i = 0; i < lampCount(); i++) {
        vec3 direction;
        vec3 color = lamplight(i, direction);
        if (color != vec3(0)) light += reflected(s, view, direction, color);
    }

    Around around = aroundHere(s.normal);
#ifdef MATT
    return light + fromSide(around, s.normal) * (s.color + 0.02) * s.occlusion + s.glow;
#endif
    vec3 mirror = mix(vec3(0.04), s.color, s.metallic);
    float grazing = toTheFifth(1.0 - max(-dot(s.normal, view), 0.0));
    mirror += (max(vec3(1.0 - s.roughness), mirror) - mirror) * grazing;
    vec3 bounced = reflect(view, s.normal);
    vec3 reflection = fromSide(around, bounced);
#ifdef FINE
    reflection = mix(reflection, textureLod(skyPicture, bounced, s.roughness * 5.0).rgb * air.w, around.open);
#endif
    return light + (fromSide(around, s.normal) * s.color * (1.0 - s.metallic) + reflection * mirror) * s.occlusion + s.glow;
}
