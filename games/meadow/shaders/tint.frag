#version 450
#extension GL_GOOGLE_include_directive : require
// Gives an image another colour, but keeps its light and shade. The parameters: red, green and blue, and how much.

#include "Given.glsl"

void main() {
    vec4 own = getImage();
    float light = dot(own.rgb, vec3(0.3, 0.6, 0.1));
    result = vec4(mix(own.rgb, light * 2.0 * parameters[0].rgb, parameters[0].a), own.a) * colour;
}
