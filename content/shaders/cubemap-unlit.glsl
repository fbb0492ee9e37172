// A window into the surroundings that a cube of pictures shows.
#pragma shader Custom/CubemapUnlit
#pragma cube _Cube grey
#pragma color _Color 1 1 1 1
#pragma cull none
#pragma light none

vec4 fragment() {
    return vec4(texture(_Cube, viewDirection()).rgb * toScreen(_Color.rgb), 1);
}
