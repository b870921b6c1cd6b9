#version 450
#extension GL_GOOGLE_include_directive : require
// An image with the sampler's own filter.

#include "Image.glsl"

void main() {
    result = finish(texture(image, place));
}
