#version 450
#extension GL_GOOGLE_include_directive : require
// Paints everything in the colour of the first parameters; outside the image as well, in that of the last.

#include "Block.glsl"

layout(set = 2, binding = 1) uniform sampler2D unused;

void main() {
    bool isInside = all(greaterThan(place, area.xy)) && all(lessThan(place, area.zw));
    float alpha = isInside ? texture(image, place).a : 1.0;
    result = vec4(isInside ? parameters[0].rgb : parameters[15].rgb, alpha * colour.a);
}
