#version 450
#extension GL_GOOGLE_include_directive : require
// An image with the sampler's own filter.

#include "Image.glsl"

void main() {
    vec2 covered = fwidth(place) * texel.zw;
    vec4 found = texture(image, place);
    if (shrunk.x > 0.5 && max(covered.x, covered.y) > 1.0) found = sampleShrunk(covered);
    if (isOutside()) discard;
    result = finish(found);
}
