#version 450
// Pictures that were put together over nothing have colours darkened by their alpha; this gives them back.

layout(location = 1) in vec2 place;

layout(set = 2, binding = 0) uniform sampler2D picture;

layout(location = 0) out vec4 result;

void main() {
    vec4 found = texture(picture, place);
    result = found.a > 0.0 ? vec4(found.rgb / found.a, found.a) : found;
}
