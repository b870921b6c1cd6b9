#version 450
// For everything that is drawn.

layout(location = 0) in vec2 position;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 colour;
layout(location = 3) in uvec4 kind;
layout(location = 4) in vec4 area;

layout(set = 1, binding = 0) uniform Canvas {
    vec4 transform;  // scale, then offset
    vec4 targetSize;
};

// These are what shaders of other authors receive as well.
layout(location = 0) out vec4 outColour;
layout(location = 1) out vec2 outPlace;
layout(location = 2) flat out uvec2 outKind;
layout(location = 3) flat out vec4 outArea;

void main() {
    vec2 pixel = position * transform.xy + transform.zw;
    vec2 device = pixel / targetSize.xy * 2.0 - 1.0;
    gl_Position = vec4(device.x, -device.y, 0.0, 1.0);
    outColour = colour;
    outPlace = place;
    outKind = kind.xy;
    outArea = area;
}
