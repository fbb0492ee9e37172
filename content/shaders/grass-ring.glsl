// Grows blades out of bare points, a triangle of one blade with each copy. The mesh has three vertices at the foot of each tuft.
#pragma shader Custom/GrassRing
#pragma include meadow
#pragma float _RingRadius 2
#pragma float _RingWidth 0.5
#pragma float _BladeHeight 0.6
#pragma float _BladeHeightRandom 0.25
#pragma float _BladeWidth 0.04
#pragma float _BladeWidthRandom 0.02
#pragma float _BladeCurve 0.3
#pragma float _BladeBend 1.5

#ifdef VERTEX

// A strip of three triangles over five corners: two at the foot, two half way up, and the tip.
const int corners[9] = int[9](0, 2, 1, 1, 2, 3, 2, 4, 3);

float random(float seed) {
    return fract(sin(seed) * 43758.547);
}

void vertex(inout Vertex v) {
    int copy = copyNumber(), corner = corners[copy % 3 * 3 + gl_VertexID % 3];
    float blade = float(gl_VertexID / 3 * 64 + copy / 3);
    float rise = float(corner / 2) * 0.5, side = corner == 4 ? 0.0 : float(corner % 2) * 2.0 - 1.0;

    float height = _BladeHeight + (random(blade * 1.3 + 2.5) - 0.5) * _BladeHeightRandom;
    float width = _BladeWidth + (random(blade * 2.7 + 1.1) - 0.5) * _BladeWidthRandom;
    float yaw = random(blade * 5.1 + 0.9) * 6.2831853, around = random(blade * 1.61803) * 6.2831853;
    float away = _RingRadius + (random(blade * 2.71828) - 0.5) * _RingWidth;
    float lean = (_BladeBend + 0.3 * _BladeCurve) * rise * rise;

    vec3 forward = vec3(sin(yaw), 0, cos(yaw)), right = vec3(cos(yaw), 0, -sin(yaw));
    vec3 place = inPosition + away * vec3(cos(around), 0, sin(around)) + right * (side * width * (1.0 - rise))
        + height * rise * (forward * sin(lean) + vec3(0, cos(lean), 0));
    v.position = objectToWorld() * vec4(place, 1);
    v.normal = vec3(0, 1, 0);
    v.uv = vec2(side * 0.5 + 0.5, rise);
    sway(v);
}
#endif
