#pragma shader Kovra/Unlit
#pragma color _Color 1 1 1 1
#pragma texture _MainTex white
#pragma float _Cutoff 0.5
#pragma light none

vec4 fragment() {
    vec4 color = tinted(texture(_MainTex, uv), _Color);
#ifdef _ALPHATEST_ON
    if (color.a < _Cutoff) discard;
    color.a = 1.0;   // what is not cut away is solid
#endif
    return color;
}
