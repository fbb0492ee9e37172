// A page of the interface in the world. Its picture holds screen colours, already multiplied with their opacity.
#pragma shader Kovra/Canvas
#pragma texture _MainTex clear
#pragma float _Opacity 1
#pragma queue blended
#pragma blend premultiplied
#pragma cull none
#pragma shadows none
#pragma light none

vec4 fragment() {
    return texture(_MainTex, uv) * _Opacity;
}
