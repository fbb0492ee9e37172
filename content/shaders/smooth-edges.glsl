// Takes the steps out of the edges of a finished picture, for a fraction of what several samples for each pixel cost.
// The picture's opacity tells where lettering and other see-through things lie: those are smooth already, and stay sharp.
#pragma shader Kovra/SmoothEdges
#pragma texture _MainTex black
#pragma cull none
#pragma shadows none
#pragma light none

vec4 fragment() {
    vec2 pixel = 1.0 / vec2(textureSize(_MainTex, 0));
    // Read at the corners of this pixel, each is the mean of four.
    vec4 a = texture(_MainTex, uv + vec2(-0.5, -0.5) * pixel), b = texture(_MainTex, uv + vec2(0.5, -0.5) * pixel);
    vec4 c = texture(_MainTex, uv + vec2(-0.5, 0.5) * pixel), d = texture(_MainTex, uv + vec2(0.5, 0.5) * pixel);
    const vec3 brightness = vec3(0.35, 0.5, 0.15);
    float rising = dot((d - a).rgb, brightness), falling = dot((b - c).rgb, brightness);
    vec2 along = vec2(falling - rising, rising + falling);

    // The flatter an edge lies, the longer are its steps and the farther they have to be spread.
    float strong = max(abs(along.x), abs(along.y)), weak = min(abs(along.x), abs(along.y));
    float reach = min(0.45 * strong / (weak + 0.004), 1.4) * smoothstep(0.03, 0.09, strong);
    reach *= step(min(min(a.a, b.a), min(c.a, d.a)), 0.6);
    vec2 offset = along * pixel * (reach / (strong + 1e-5));
    return vec4((texture(_MainTex, uv + offset).rgb + texture(_MainTex, uv - offset).rgb) * 0.5, 1);
}
