#version 450
#extension GL_GOOGLE_include_directive : require
// Shows the scene behind the image in the opposite colours.

#include "Block.glsl"

layout(set = 2, binding = 1) uniform sampler2D scene;

void main() {
    vec3 behind = texelFetch(scene, ivec2(gl_FragCoord.xy), 0).rgb;
    result = vec4(1.0 - behind, texture(image, place).a);
}
