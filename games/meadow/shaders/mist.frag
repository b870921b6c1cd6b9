#version 450
#extension GL_GOOGLE_include_directive : require
#define LXSHAD_BLEED 16
#define LXSHAD_SCENE
// Banks of mist that drift through an image and what lies around it. The parameters: how thick, and how fast.

#include "Given.glsl"

void main() {
    vec4 own = getImage();
    vec3 behind = texelFetch(scene, ivec2(gl_FragCoord.xy), 0).rgb;
    vec2 spot = (gl_FragCoord.xy - transform.zw) / transform.xy + world.xy;
    float drift = state.x * param(1);
    vec2 bend = vec2(sin(spot.y * 0.011 + drift * 0.6), sin(spot.x * 0.007 - drift));
    float banks = 0.5 + 0.5 * sin(spot.x * 0.006 + drift + bend.x) * sin(spot.y * 0.019 + 2.0 * bend.y);
    // It lies low, but above the earth.
    float height = smoothstep(250.0, 600.0, spot.y) * (1.0 - smoothstep(630.0, 690.0, spot.y));
    float thickness = clamp(param(0) * banks * height, 0.0, 1.0);
    vec3 seen = mix(behind, own.rgb, own.a);
    result = vec4(mix(seen, vec3(0.89, 0.91, 0.93), thickness), max(own.a, thickness)) * colour;
}
