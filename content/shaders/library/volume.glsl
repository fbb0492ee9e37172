// Light and mist that fill the space of an object. The mesh only tells through which pixels they are seen; for each of them
// a shader adds up what the look meets on its way. That is right from outside and from within, and costs one layer of pixels.
// What is the same for all pixels is worked out for the few vertices.
#pragma keywords DEPTH_FADE_ON
#pragma queue blended
#pragma shadows none
#pragma light none

#ifdef VERTEX

out vec3 eyeInside, pixelInside;   // in the space of the object
out vec4 away;                     // from the eye to the pixel; w: as far as that is straight ahead
flat out vec4 depthToDistance;

// Puts a vertex to its place in the object. All lies within a ball around the middle.
void hold(inout Vertex v, vec3 place, vec3 middle, float radius) {
    mat4x3 toWorld = objectToWorld();
    mat3 turn = mat3(toWorld);
    vec3 origin = toWorld[3];
    v.position = turn * place + origin;
    float straight = dot(v.position - eye.xyz, ahead.xyz);
    vec3 from = eye.w > 0.5 ? v.position - ahead.xyz * straight : eye.xyz;
    away = vec4(v.position - from, straight);
    eyeInside = inverse(turn) * (from - origin);
    pixelInside = place;

    // The same as solidDistance() in library/fragment.glsl.
    vec4 far = clipToWorld[2], near = clipToWorld[3] - far;
    vec2 line = vec2(dot(far.xyz - eye.xyz * far.w, ahead.xyz), dot(near.xyz - eye.xyz * near.w, ahead.xyz));
    depthToDistance = air.x > 0.5 ? vec4(2.0 * line.x, line.y, 2.0 * far.w, near.w) : vec4(0, 1, 0, 1e-9);

    // Where the distance of solid things is known they end the look by themselves. Elsewhere the middle decides what is in front.
    float toMiddle = dot(turn * middle + origin - eye.xyz, ahead.xyz);
#ifdef DEPTH_FADE_ON
    toMiddle -= air.x * radius * max(length(turn[0]), max(length(turn[1]), length(turn[2])));
#endif
    v.nearest = max(toMiddle, 0.001);
}

#else

in vec3 eyeInside, pixelInside;
in vec4 away;
flat in vec4 depthToDistance;

struct Look {
    vec3 from, way;   // in the space of the object, for each metre in the world
    float pixel;      // metres to the mesh
    float end;        // metres to the solid thing behind it
};

Look lookInside() {
    float metres = length(away.xyz), end = 1e9;
#ifdef DEPTH_FADE_ON
    float depth = texelFetch(solidDepth, ivec2(gl_FragCoord.xy), 0).r;
    end = (depthToDistance.x * depth + depthToDistance.y) / (depthToDistance.z * depth + depthToDistance.w) * metres / away.w;
#endif
    return Look(eyeInside, (pixelInside - eyeInside) / metres, metres, end);
}

// In the world.
vec3 placeOnWay(Look look, float metres) {
    return worldPosition + away.xyz * (metres / look.pixel - 1.0);
}

// Goes up and down as a sine does, once for each whole number, for a fraction of the work.
vec3 waves(vec3 x) {
    x = abs(fract(x) - 0.5) * 4.0 - 1.0;
    return x * (1.5 - 0.5 * x * x);
}

// Slow waves through each other, -1 to 1, that look like drifting smoke.
float wisps(vec3 place) {
    vec3 bent = waves(place.yzx * 0.21 + 0.27 * waves(place.zxy * 0.11));
    return dot(waves(place * 0.3 + bent * 0.22), vec3(0.34));
}

#endif
