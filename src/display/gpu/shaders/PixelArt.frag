#version 450
#extension GL_GOOGLE_include_directive : require
// An image whose texels keep their edges.

#include "Image.glsl"

void main() {
    vec2 alongX = dFdx(place);
    vec2 alongY = dFdy(place);
    // The slopes of the place itself: those of the sharpened one jump at each edge.
    result = finish(textureGrad(image, sharpen((abs(alongX) + abs(alongY)) * texel.zw), alongX, alongY));
}
