#pragma shader Skybox/Cubemap
#pragma cube _Tex grey
#pragma color _Tint 1 1 1 1
#pragma float _Exposure 1
#pragma float _Rotation 0
#pragma queue sky
#pragma cull none
#pragma shadows none
#pragma light none

vec4 fragment() {
    float turn = radians(_Rotation);
    vec3 way = viewDirection();
    way.xz = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * way.xz;
    return sky(toLight(texture(_Tex, way).rgb) * _Tint.rgb * _Exposure);
}
