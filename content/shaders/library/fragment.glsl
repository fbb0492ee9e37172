// What a shader's  vec4 fragment()  can use. It answers with the colour on the screen: finish() makes one out of light,
// display() out of a colour that is to look the same in any light.
in vec3 worldPosition;
#ifndef DEPTH_ONLY
centroid in vec3 worldNormal;
#else
#define worldNormal vec3(0, 1, 0)
#endif
in vec2 uv;
#ifdef COLORS
centroid in vec4 vertexColor;
#else
#define vertexColor vec4(1)
#endif

uniform sampler2DShadow sunShadow;
uniform samplerCube skyPicture;   // blurred more and more in its smaller copies
uniform sampler2D solidDepth;
uniform sampler3D roomLight;      // rgb: mean light from all sides, a: share of the sky that is seen
uniform sampler3D roomSide;       // where it mostly comes from

#ifndef DEPTH_ONLY
out vec4 pixel;
#endif

const float PI = 3.14159265;

// From the eye to this pixel, length 1.
vec3 viewDirection() {
    return eye.w > 0.5 ? ahead.xyz : normalize(worldPosition - eye.xyz);
}

// The side of the surface that is being looked at. A front keeps its normal, also where that was bent away to look round.
vec3 facingNormal() {
    vec3 normal = normalize(worldNormal);
    return !gl_FrontFacing && dot(normal, eye.w > 0.5 ? ahead.xyz : worldPosition - eye.xyz) > 0.0 ? -normal : normal;
}

// The normal after a picture of bumps, whose blue points out of the surface.
vec3 bumpedNormal(vec3 normal, vec3 bump) {
    vec3 dx = dFdx(worldPosition), dy = dFdy(worldPosition);
    vec2 ux = dFdx(uv), uy = dFdy(uv);
    vec3 across = cross(dy, normal), along = cross(normal, dx);
    vec3 tangent = across * ux.x + along * uy.x;
    vec3 bitangent = across * ux.y + along * uy.y;
    float scale = inversesqrt(max(max(dot(tangent, tangent), dot(bitangent, bitangent)), 1e-12));
    return normalize(tangent * scale * bump.x + bitangent * scale * bump.y + normal * bump.z);
}

vec3 toScreen(vec3 light) {
    light = max(light, 0.0);
    return mix(light * 12.92, 1.055 * pow(light, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, light));
}

// The way back, for the colours of a texture that light is to fall on. Off by less than two steps in 255, but for near black.
vec3 toLight(vec3 color) {
    return color * (0.018 + color * (0.665 + color * 0.317));
}

// Like toScreen to within three steps in 255, for a fraction of the work.
vec3 nearlyToScreen(vec3 light) {
    light = clamp(light, 0.0, 1.0);
    return min(light * 12.92, 1.14 * sqrt(light) - 0.14 * light);
}

// Falls as exp(-x) does, for a fraction of the work.
float fading(float x) {
    return 1.0 / (1.0 + x * (1.0 + x * (0.5 + x * 0.25)));
}

// Bright light bends softly towards white; everything darker keeps its colour.
vec3 toneCurve(vec3 light) {
    const float start = 0.6;
    float peak = max(light.r, max(light.g, light.b));
    if (peak <= start) return light;
    float bent = 1.0 - (1.0 - start) * fading((peak - start) / (1.0 - start));
    return mix(light * (bent / peak), vec3(bent), 1.0 - fading(0.15 * (peak - bent)));
}

// Light that comes from all around, as a matt surface facing this way receives it.
vec3 fromSky(vec3 n) {
#ifndef FINE
    return max(skyLight[0].rgb + skyLight[1].rgb * n.y + skyLight[2].rgb * n.z + skyLight[3].rgb * n.x, 0.0);
#endif
    return max(skyLight[0].rgb
        + skyLight[1].rgb * n.y + skyLight[2].rgb * n.z + skyLight[3].rgb * n.x
        + skyLight[4].rgb * (n.x * n.y) + skyLight[5].rgb * (n.y * n.z) + skyLight[6].rgb * (3.0 * n.z * n.z - 1.0)
        + skyLight[7].rgb * (n.x * n.z) + skyLight[8].rgb * (n.x * n.x - n.y * n.y), 0.0);
}

vec3 throughAir(vec3 light) {
    float distance = length(worldPosition - eye.xyz);
    float clear = fading(fog.w * distance);
    vec3 color = fog.rgb;
#ifdef FINE
    if (air.y > 0.5) color = fromSky(normalize(vec3(worldPosition.x - eye.x, 0.0, worldPosition.z - eye.z)));
#else
    if (air.y > 0.5) color = skyLight[0].rgb;
#endif
    return mix(color, light, clear);
}

vec4 finish(vec3 light, float opacity) {
    return vec4(nearlyToScreen(toneCurve(throughAir(light) * exposure.rgb)), opacity);
}

vec4 display(vec3 color, float opacity) {
    return vec4(toScreen(color), opacity);
}

// The main texture of something unlit, in the colour of its material and its vertices.
vec4 tinted(vec4 picture, vec4 tint) {
    vec4 color = tint * vertexColor;
    return picture * display(color.rgb, color.a);
}

// For what stands behind everything: the scene takes its light from the same colours.
vec4 sky(vec3 light) {
#ifdef CAPTURE
    return vec4(light, 1);
#else
    return vec4(nearlyToScreen(light), 1);
#endif
}

// Metres from the camera's plane to the solid thing behind this pixel. Other cameras than those that keep their depth take
// it for infinitely far.
float solidDistance() {
    if (air.x < 0.5) return 1e9;
    float depth = texelFetch(solidDepth, ivec2(gl_FragCoord.xy), 0).r;
    vec4 place = clipToWorld * vec4(0, 0, depth * 2.0 - 1.0, 1);
    return dot(place.xyz / place.w - eye.xyz, ahead.xyz);
}
