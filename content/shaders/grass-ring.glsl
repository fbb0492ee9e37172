// Straight blades, whose normals say which way they are to lean.
#pragma shader Custom/GrassRing
#pragma include meadow
#pragma float _BladeCurve 0.3
#pragma float _BladeBend 1.5

#ifdef VERTEX
void vertex(inout Vertex v) {
    float rise = inPosition.y, lean = (_BladeBend + 0.3 * _BladeCurve) * v.uv.y * v.uv.y;
    vec3 place = inPosition + inNormal * (rise * sin(lean)) - vec3(0, rise * (1.0 - cos(lean)), 0);
    v.position = objectToWorld() * vec4(place, 1);
    sway(v);
}
#endif
