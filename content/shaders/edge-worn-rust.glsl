// Painted metal that has stood outside: bare at its edges, and rusty around them.
#pragma shader Custom/EdgeWornRust
#pragma color _Color 0.25 0.50 0.52 1
#pragma color _RustColor 0.42 0.20 0.09 1
#pragma color _MetalColor 0.62 0.58 0.54 1
#pragma vector _ObjectExtents 0.5 0.5 0.5 0
#pragma vector _ObjectCenter 0 0 0 0
#pragma float _UseBoxEdges 0
#pragma float _EdgeThickness 0.02
#pragma float _UseVertexColors 0
#pragma float _Wear 0.5

#ifdef VERTEX

out vec3 onObject;

void vertex(inout Vertex v) {
    onObject = inPosition;
}

#else

in vec3 onObject;

// Flakes of all sizes, 0 to 1. Worked out in the space of the object, so that no picture has to fit it.
float flakes(vec3 place) {
    vec3 bent = place + 0.35 * sin(place.yzx * 2.7);
    vec3 large = sin(bent * 4.1 + sin(bent.zxy * 3.3)), small = sin(bent.yzx * 17.0 + 2.0 * large);
    return 0.5 + 0.2 * (large.x * large.y + large.z) + 0.14 * (small.x * small.y + small.z * large.x);
}

vec4 fragment() {
    // Near an edge of the box, two of the three distances to its sides are small.
    vec3 toSide = abs(_ObjectExtents.xyz - abs(onObject - _ObjectCenter.xyz));
    float toEdge = max(min(toSide.x, toSide.y), min(max(toSide.x, toSide.y), toSide.z));
    float atBoxEdge = _UseBoxEdges * clamp(1.0 - toEdge / (3.0 * _EdgeThickness), 0.0, 1.0);
    // A plain face has no vertices but those at its edges, and would be worn all over.
    float worn = max(atBoxEdge, _UseVertexColors * vertexColor.r * 0.45);

    float chips = flakes(onObject * 2.5) + worn * 0.4 + 0.4 * (_Wear - 0.55);
    float rusty = smoothstep(0.62, 0.72, chips), bare = smoothstep(1.05, 1.15, chips);
    float blotches = flakes(onObject * 7.0 + 3.0);

    Surface s;
    s.color = mix(_Color.rgb * (0.86 + 0.2 * blotches), _RustColor.rgb * (0.45 + 1.1 * blotches), rusty);
    s.color = mix(s.color, _MetalColor.rgb, bare);
    s.opacity = 1.0;
    s.normal = facingNormal();
    s.metallic = 0.7 * bare;
    s.roughness = mix(mix(0.45, 0.95, rusty), 0.4, bare);
    s.occlusion = 1.0;
    s.glow = vec3(0);
    return finish(lit(s), 1.0);
}

#endif
