#pragma shader Kovra/Sprite
#pragma color _Color 1 1 1 1
#pragma texture _MainTex white
#pragma queue blended
#pragma blend alpha
#pragma cull none
#pragma shadows none
#pragma light none

vec4 fragment() {
    return tinted(texture(_MainTex, uv), _Color);
}
