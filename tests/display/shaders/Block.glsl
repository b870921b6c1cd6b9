// What every shader of an author is given.

layout(location = 0) in vec4 colour;
layout(location = 1) in vec2 place;
layout(location = 2) flat in uvec2 kind;
layout(location = 3) flat in vec4 area;

layout(set = 2, binding = 0) uniform sampler2D image;

layout(set = 3, binding = 0) uniform Block {
    vec4 texel;
    vec4 tintOffsets[32];
    vec4 tintWeights[32];
    vec4 state;
    vec4 transform;
    vec4 world;  // origin, zoom
    vec4 parameters[16];
};

layout(location = 0) out vec4 result;
