// One picture of everything around: its middle is straight ahead (+z), its left half lies to the left.
#pragma shader Skybox/Panoramic
#pragma texture _MainTex grey
#pragma color _Tint 1 1 1 1
#pragma float _Exposure 1
#pragma float _Rotation 0
#pragma queue sky
#pragma cull none
#pragma shadows none
#pragma light none

vec4 fragment() {
    vec3 way = viewDirection();
    float turn = atan(way.x, way.z) / (2.0 * PI) - _Rotation / 360.0;
    float height = asin(clamp(way.y, -1.0, 1.0)) / PI;
    // The seam behind the viewer jumps by a whole picture; without mipmaps it cannot show.
    return sky(toLight(textureLod(_MainTex, vec2(0.5 + turn, 0.5 + height), 0.0).rgb) * _Tint.rgb * _Exposure);
}
