#version 450
#extension GL_GOOGLE_include_directive : require
#define LXSHAD_BLEED 16
#define LXSHAD_SCENE
// Snow that falls before an image and what lies around it. The parameters: how dense, and how many pixels a second.

#include "Given.glsl"

float getNoise(vec2 cell) {
    return fract(sin(dot(cell, vec2(12.9898, 78.233))) * 43758.5453);
}

// How much of a flake is at the spot. Each square of so many pixels has one of its own, or none.
float getFlake(vec2 spot, float side) {
    float fall = state.x * param(1) * side / 32.0;
    vec2 place = vec2(spot.x + 6.0 * sin(spot.y * 0.02 + state.x), spot.y - fall) / side;
    vec2 cell = floor(place);
    if (getNoise(cell) > param(0)) return 0.0;
    vec2 middle = 0.2 + 0.6 * vec2(getNoise(cell + 17.0), getNoise(cell + 41.0));
    return 1.0 - smoothstep(0.04, 0.07, distance(place - cell, middle));
}

void main() {
    vec4 own = getImage();
    vec3 behind = texelFetch(scene, ivec2(gl_FragCoord.xy), 0).rgb;
    vec2 spot = (gl_FragCoord.xy - transform.zw) / transform.xy + world.xy;
    // Down to the ground, which rises to a hill and falls again.
    float x = mod(spot.x, 3072.0);
    float ground = 800.0 - 120.0 * clamp((x - 512.0) / 512.0, 0.0, 1.0) + 140.0 * clamp((x - 1536.0) / 512.0, 0.0, 1.0);
    float height = 1.0 - smoothstep(ground - 20.0, ground, spot.y);
    float flakes = min(getFlake(spot, 32.0) + getFlake(spot + 300.0, 56.0), 1.0) * height;
    vec3 seen = mix(behind, own.rgb, own.a);
    result = vec4(mix(seen, vec3(1.0), flakes), max(own.a, flakes)) * colour;
}
