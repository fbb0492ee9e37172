// The usual surface, a little clearer, for displays close before the eyes.
#pragma shader Custom/RoomView
#pragma include surface
#pragma float _IndirectBoost 1.15
#pragma float _AmbientFill 0.12
#pragma float _Saturation 1.08
#pragma float _Contrast 1.05
#pragma float _Brightness 1
#pragma float _ReflectionStrength 0.35
#pragma keywords _OCCLUSIONMAP

vec4 fragment() {
    Surface s = materialSurface();
    Around around = aroundHere(s.normal);
    vec3 light = lit(s) + s.color * s.occlusion * (fromSide(around, s.normal) * (_IndirectBoost - 1.0) + _AmbientFill);
    float smoothness = 1.0 - s.roughness;
    vec3 view = viewDirection();
    light += fromSide(around, reflect(view, s.normal)) * (_ReflectionStrength * smoothness * smoothness * 0.3);

    float grey = dot(light, vec3(0.3, 0.6, 0.1));
    light = max(mix(vec3(grey), light, _Saturation), 0.0);
    // Around the brightness that eyes take for the middle.
    light = 0.2 * pow(light / 0.2, vec3(_Contrast)) * _Brightness;
    return finish(light, s.opacity);
}
