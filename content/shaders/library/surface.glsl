// The properties of a physically based material, and the surface that they make at this pixel.
#pragma color _Color 1 1 1 1
#pragma texture _MainTex white
#pragma float metallicFactor 0
#pragma float roughnessFactor 0.7
#pragma texture _MetallicGlossMap white
#pragma texture _BumpMap normal
#pragma float _BumpScale 1
#pragma texture _OcclusionMap white
#pragma float occlusionTexture_strength 1
#pragma color _EmissionColor 0 0 0 1
#pragma texture _EmissionMap white
#pragma float _Cutoff 0.5
#pragma keywords _METALLICGLOSSMAP _NORMALMAP _OCCLUSION _EMISSION

Surface materialSurface() {
    vec4 color = _Color * vertexColor;
#ifdef HAS_MainTex
    vec4 paint = texture(_MainTex, uv);
    color *= vec4(toLight(paint.rgb), paint.a);
#endif
#ifdef _ALPHATEST_ON
    if (color.a < _Cutoff) discard;
    color.a = 1.0;   // what is not cut away is solid
#endif

    Surface s;
    s.color = color.rgb;
    s.opacity = color.a;
    s.normal = facingNormal();
    s.metallic = metallicFactor;
    s.roughness = roughnessFactor;
    s.occlusion = 1.0;
    s.glow = vec3(0);
#ifdef _METALLICGLOSSMAP
    vec3 metal = texture(_MetallicGlossMap, uv).rgb;   // green: rough, blue: metal
    s.roughness *= metal.g;
    s.metallic *= metal.b;
#endif
#ifdef _NORMALMAP
    vec3 bump = texture(_BumpMap, uv).xyz * 2.0 - 1.0;
    s.normal = bumpedNormal(s.normal, bump * vec3(_BumpScale, _BumpScale, 1));
#endif
#if defined(_OCCLUSION) || defined(_OCCLUSIONMAP)
    s.occlusion = mix(1.0, texture(_OcclusionMap, uv).r, occlusionTexture_strength);
#endif
#ifdef _EMISSION
    s.glow = _EmissionColor.rgb;
#endif
#ifdef HAS_EmissionMap
    s.glow *= toLight(texture(_EmissionMap, uv).rgb);
#endif
    s.roughness = clamp(s.roughness, 0.06, 1.0);
    return s;
}
