#version 450
#extension GL_GOOGLE_include_directive : require
// An image without mipmaps where the world is scaled: what is drawn smaller than it is would flicker.

#include "Image.glsl"

// The mean of what one pixel covers, up to four texels each way.
vec4 sampleMean(vec2 covered) {
    ivec2 count = ivec2(clamp(ceil(covered), 1.0, 4.0));
    vec2 first = min(area.xy, area.zw) + texel.xy * 0.5;
    vec2 last = max(area.xy, area.zw) - texel.xy * 0.5;
    vec4 sum = vec4(0.0);
    for (int y = 0; y < count.y; ++y) {
        for (int x = 0; x < count.x; ++x) {
            vec2 shift = (vec2(x, y) + 0.5) / vec2(count) - 0.5;
            vec4 found = textureLod(image, clamp(place + shift * covered * texel.xy, first, last), 0.0);
            // What is transparent has no colour to give.
            sum += vec4(found.rgb * found.a, found.a);
        }
    }
    return sum.a > 0.0 ? vec4(sum.rgb / sum.a, sum.a / float(count.x * count.y)) : vec4(0.0);
}

void main() {
    vec2 alongX = dFdx(place);
    vec2 alongY = dFdy(place);
    vec2 covered = (abs(alongX) + abs(alongY)) * texel.zw;
    vec2 enlarged = isPixelArt.x > 0.5 ? sharpen(covered) : place;
    vec4 found = textureGrad(image, enlarged, alongX, alongY);
    result = finish(max(covered.x, covered.y) > 1.0 ? sampleMean(covered) : found);
}
