// What every shader knows of the scene. The program fills this block once for each camera.
layout(std140) uniform Scene {
    mat4 worldToClip;
    mat4 clipToWorld;
    mat4 worldToShadow;
    vec4 eye;              // w: 1 where the camera sees everything in parallel
    vec4 ahead;            // the way the camera looks; w: metres to its far end
    vec4 pictureSize;      // width, height, and 1 divided by them
    vec4 clock;            // x: game seconds
    vec4 toSun;            // w: how dark its shadows are, 0 to 1
    vec4 sunColor;
    vec4 shadowPixel;      // the side of a pixel of the sun's picture; x: as a share of that picture, y: in metres
    vec4 skyLight[9];      // light from all around, by direction: see fromSky
    vec4 exposure;         // what the picture makes of red, green and blue light
    vec4 fog;              // rgb, w: share lost on each metre
    vec4 air;              // x: 1 where solidDistance() is known, y: 1 where the fog takes the colour of the sky, z: number of lamps, w: strength of the sky's light
    vec4 roomScale;        // from the world into the grid of light: factors, and the distance of its points
    vec4 roomOffset;       // w: 1 where there is such a grid
    vec4 lamps[96];        // three for each: place and range; colour; direction and the cosine of half the cone
};

#define seconds clock.x
