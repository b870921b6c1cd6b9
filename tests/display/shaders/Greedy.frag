#version 450
// Asks for a buffer that nobody gives it.

layout(set = 0, binding = 0) buffer Numbers {
    vec4 numbers[];
};

layout(location = 0) out vec4 result;

void main() {
    result = numbers[gl_PrimitiveID];
}
