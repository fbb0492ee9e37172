// Takes the steps out of the edges of a finished picture, for a fraction of what several samples for each pixel cost.
// The picture's opacity tells where lettering and other see-through things lie: those are smooth already, and stay sharp.
#pragma shader Kovra/SmoothEdges
#pragma texture _MainTex black
#pragma cull none
#pragma shadows none
#pragma light none

vec4 fragment() {
    ivec2 size = textureSize(_MainTex, 0), here = ivec2(uv * vec2(size));
    vec2 pixel = 1.0 / vec2(size);
    // The four neighbours across the corners.
    ivec2 low = max(here - 1, 0), high = min(here + 1, size - 1);
    vec4 a = texelFetch(_MainTex, low, 0), b = texelFetch(_MainTex, ivec2(high.x, low.y), 0);
    vec4 c = texelFetch(_MainTex, ivec2(low.x, high.y), 0), d = texelFetch(_MainTex, high, 0);
    const vec3 brightness = vec3(0.35, 0.5, 0.15);
    float rising = dot((d - a).rgb, brightness), falling = dot((b - c).rgb, brightness);
    vec2 along = vec2(falling - rising, rising + falling);

    // The flatter an edge lies, the longer are its steps and the farther they have to be spread.
    float strong = max(abs(along.x), abs(along.y)), weak = min(abs(along.x), abs(along.y));
    float reach = min(0.45 * strong / (weak + 0.004), 1.2) * smoothstep(0.05, 0.14, strong);
    reach *= step(min(min(a.a, b.a), min(c.a, d.a)), 0.6);
    vec2 offset = along * pixel * (reach / (strong + 1e-5));
    return vec4((texture(_MainTex, uv + offset).rgb + texture(_MainTex, uv - offset).rgb) * 0.5, 1);
}
