#pragma once

#include <array>
#include <cstdint>
#include <string>

// The numbers that a script hands to a shader.
using ShaderParameters = std::array<float, 64>;

// How far a shader draws beyond the edges of a sprite, in the image's pixels. A negative side takes the shader's own
// default.
struct ShaderBleed {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;
    bool operator==(const ShaderBleed&) const = default;
};

// One pass over the whole screen.
struct FullscreenShader {
    std::string name;
    ShaderParameters parameters{};
};
