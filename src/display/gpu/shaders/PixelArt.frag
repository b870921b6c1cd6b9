#version 450
#extension GL_GOOGLE_include_directive : require
// An image whose texels keep their edges at any scale; each edge is smoothed over one pixel.

#include "Image.glsl"

void main() {
    vec2 alongX = dFdx(place);
    vec2 alongY = dFdy(place);
    vec2 covered = (abs(alongX) + abs(alongY)) * texel.zw;
    vec2 box = clamp(covered, 0.00001, 1.0);
    vec2 corner = place * texel.zw - box * 0.5;
    vec2 sharp = (floor(corner) + 0.5 + smoothstep(1.0 - box, vec2(1.0), fract(corner))) * texel.xy;
    // The slopes of the place itself: those of the sharpened one jump at each edge.
    vec4 found = textureGrad(image, sharp, alongX, alongY);
    if (shrunk.x > 0.5 && max(covered.x, covered.y) > 1.0) found = sampleShrunk(covered);
    if (isOutside()) discard;
    result = finish(found);
}
