// What the shaders for images share.

layout(location = 0) in vec4 colour;
layout(location = 1) in vec2 place;
layout(location = 2) flat in uvec2 kind;  // 1 for the shape alone; the number of the tint
layout(location = 3) flat in vec4 area;

layout(set = 2, binding = 0) uniform sampler2D image;

layout(set = 3, binding = 0) uniform Image {
    vec4 texel;  // its size as fractions of the texture, then the size of the texture in texels
    vec4 tintOffsets[32];
    vec4 tintWeights[32];
    vec4 isPixelArt;
};

layout(location = 0) out vec4 result;

// Neighbours on the same texture do not belong to the image.
bool isOutside() {
    vec2 slack = texel.xy * 0.5;
    return any(lessThan(place, min(area.xy, area.zw) - slack)) || any(greaterThan(place, max(area.xy, area.zw) + slack));
}

// A place that keeps the edges of texels sharp at any scale: each edge is smoothed over one pixel. Given is how many
// texels a pixel covers.
vec2 sharpen(vec2 covered) {
    vec2 box = clamp(covered, 0.00001, 1.0);
    vec2 corner = place * texel.zw - box * 0.5;
    return (floor(corner) + 0.5 + smoothstep(1.0 - box, vec2(1.0), fract(corner))) * texel.xy;
}

// In whole numbers, as images are tinted elsewhere.
vec3 applyTint(vec3 found, uint number) {
    vec4 offsets = tintOffsets[number];
    vec4 weights = tintWeights[number];
    vec3 shifted = clamp(floor(found * 255.0 + 0.5) + offsets.rgb, 0.0, 255.0);
    vec3 others = offsets.w > 0.5 ? shifted.brg : shifted.gbr;
    vec3 turned = floor((weights.x * others + weights.y * shifted) / 128.0);
    vec2 swapped = floor((weights.z * turned.br + weights.w * turned.rb) / 128.0);
    return clamp(vec3(swapped.x, turned.g, swapped.y), 0.0, 255.0) / 255.0;
}

vec4 finish(vec4 found) {
    if (isOutside()) discard;
    if (kind.y != 0u) found.rgb = applyTint(found.rgb, kind.y);
    return kind.x == 1u ? vec4(colour.rgb, found.a * colour.a) : found * colour;
}
