#version 450
#extension GL_GOOGLE_include_directive : require
// Red where the engine tells a world origin of 7, 9 and a zoom of 1; blue otherwise.

#include "Block.glsl"

void main() {
    result = world.xyz == vec3(7.0, 9.0, 1.0) && state.y == 1.0 ? vec4(1.0, 0.0, 0.0, 1.0) : vec4(0.0, 0.0, 1.0, 1.0);
}
