// A line that looks like a round strand of paint: lighter along its middle, and with a dark rim that sets it off from any wall.
#pragma shader Kovra/Ink
#pragma color _Color 1 1 1 1
#pragma cull none
#pragma shadows none
#pragma light none

vec4 fragment() {
    float across = uv.y * 2.0 - 1.0;
    float middle = 1.0 - across * across;
    return vec4(nearlyToScreen(_Color.rgb * (0.35 + 0.75 * middle) + 0.1 * middle * middle * middle), _Color.a);
}
