// What the engine gives every shader. Two lines tell it more: "#define LXSHAD_BLEED 16" lets a shader draw so many
// pixels beyond the edges of an image, and "#define LXSHAD_SCENE" gives it a copy of what was drawn before.

layout(location = 0) in vec4 colour;  // white, and in its alpha how much of the image is to be seen
layout(location = 1) in vec2 place;   // on the texture, from 0 to 1
layout(location = 2) flat in uvec2 kind;
layout(location = 3) flat in vec4 area;  // of the image on its texture: left, top, right, bottom

layout(set = 2, binding = 0) uniform sampler2D image;
layout(set = 2, binding = 1) uniform sampler2D scene;

layout(set = 3, binding = 0) uniform Given {
    vec4 texel;  // its size, then that of the texture in texels
    vec4 tintOffsets[32];
    vec4 tintWeights[32];
    vec4 state;      // the time in seconds, 1, whether the image is pixel art, whether it is shrunk
    vec4 transform;  // from places in the view to pixels: scale, then offset
    vec4 world;      // the place in the world at the view's corner, then the zoom
    vec4 parameters[16];
};

// The numbers that scripts send, from 0 to 63.
#define param(number) parameters[(number) / 4][(number) % 4]

layout(location = 0) out vec4 result;

// Nothing outside the image.
vec4 getImage() {
    // A hair more: pixels on the very edge belong to it as well.
    vec2 hair = texel.xy * 0.01;
    bool isInside = all(greaterThan(place, area.xy - hair)) && all(lessThan(place, area.zw + hair));
    return isInside ? texture(image, place) : vec4(0.0);
}
