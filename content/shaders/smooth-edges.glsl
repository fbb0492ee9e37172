// Takes the steps out of the edges of a finished picture, for a fraction of what several samples for each pixel cost.
// The picture's opacity tells where lettering and other see-through things lie: those are smooth already, and stay sharp.
#pragma shader Kovra/SmoothEdges
#pragma texture _MainTex black
#pragma keywords STRETCHED
#pragma cull none
#pragma shadows none
#pragma light none

float brightness(vec4 color) { return dot(color.rgb, vec3(0.35, 0.5, 0.15)); }

vec4 at(int x, int y) { return texelFetch(_MainTex, ivec2(x, y), 0); }

vec4 fragment() {
    vec2 pixel = 1.0 / vec2(textureSize(_MainTex, 0));
    // At each corner of this pixel, the mean of the four that meet there.
#ifdef STRETCHED
    vec4 own = texture(_MainTex, uv);
    vec4 a = texture(_MainTex, uv + vec2(-0.5, -0.5) * pixel), b = texture(_MainTex, uv + vec2(0.5, -0.5) * pixel);
    vec4 c = texture(_MainTex, uv + vec2(-0.5, 0.5) * pixel), d = texture(_MainTex, uv + vec2(0.5, 0.5) * pixel);
#else
    // The same from nine pixels, where a processor would read twenty.
    ivec2 here = ivec2(gl_FragCoord.xy), low = max(here - 1, 0), high = min(here + 1, textureSize(_MainTex, 0) - 1);
    vec4 own = at(here.x, here.y), below = at(here.x, low.y), above = at(here.x, high.y);
    vec4 left = own + at(low.x, here.y), right = own + at(high.x, here.y);
    vec4 a = (left + below + at(low.x, low.y)) * 0.25, b = (right + below + at(high.x, low.y)) * 0.25;
    vec4 c = (left + above + at(low.x, high.y)) * 0.25, d = (right + above + at(high.x, high.y)) * 0.25;
#endif
    float rising = brightness(d - a), falling = brightness(b - c);
    vec2 along = vec2(falling - rising, rising + falling);

    // The flatter an edge lies, the longer are its steps and the farther they have to be spread.
    float strong = max(abs(along.x), abs(along.y)), weak = min(abs(along.x), abs(along.y));
    float reach = min(0.6 * strong / (weak + 0.004), 1.5) * smoothstep(0.03, 0.09, strong);
    vec2 offset = along * pixel * (reach / (strong + 1e-5));
    vec4 smoothed = (own + texture(_MainTex, uv + offset) + texture(_MainTex, uv - offset)) / 3.0;

    // What stands out alone, such as a glimpse of teeth, is thinner than its pixel and would sparkle.
    vec4 around = (a + b + c + d) * 0.25;
    smoothed = mix(smoothed, around, 0.7 * smoothstep(0.02, 0.12, abs(brightness(own - around)) - 0.3 * strong));

    float least = min(min(a.a, b.a), min(c.a, d.a));
    bool isOnPage = least > 0.6, isLooseLetter = own.a > 0.02 && max(own.a, around.a) - least > 0.08;
    return vec4(isOnPage || isLooseLetter ? own.rgb : smoothed.rgb, 1);
}
