#pragma shader Custom/AlwaysOnTop
#pragma color _Color 1 1 1 1
#pragma texture _MainTex white
#pragma queue overlay
#pragma blend alpha
#pragma cull none
#pragma depth ignored
#pragma shadows none
#pragma light none

vec4 fragment() {
    return tinted(texture(_MainTex, uv), _Color);
}
