#version 450
// Squeezes the picture of the world into a disc, row by row.

layout(set = 2, binding = 0) uniform sampler2D picture;

layout(set = 3, binding = 0) uniform Screen {
    vec4 area;
    vec4 numbers;  // the picture's height; how far it has gone, from 0 to 100
};

layout(location = 0) out vec4 result;

void main() {
    vec2 pixel = floor(gl_FragCoord.xy - area.xy);
    vec2 middle = floor(area.zw / 2.0);
    float shortSide = min(area.z, area.w);
    float row = pixel.y - middle.y;
    float square = floor(shortSide * shortSide / 4.0) - row * row;
    float halfWidth = square > 0.0 ? floor(sqrt(square)) : 0.0;
    if (numbers.y < 100.0) halfWidth += floor((middle.x - halfWidth) * (100.0 - numbers.y) / 100.0);

    float start = middle.x - halfWidth;
    result = vec4(0.0, 0.0, 0.0, 1.0);
    if (halfWidth < 1.0 || pixel.x < start || pixel.x >= start + 2.0 * halfWidth) return;
    vec2 place = vec2((pixel.x - start + 0.5) / (2.0 * halfWidth),
                      (floor(pixel.y * numbers.x / area.w) + 0.5) / numbers.x);
    result.rgb = textureLod(picture, place, 0.0).rgb;
}
