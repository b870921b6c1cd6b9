#pragma once

#include <cstdint>
#include <span>
#include <string>

// Packs with shaders may come from anybody, and drivers trust the code that they are given: damaged code, or code that
// asks for what it does not get, may crash them. Gives what is wrong with SPIR-V code for a fragment shader that gets
// so many textures and one block of numbers; nothing when it is good.
std::string FindShaderFault(std::span<const uint8_t> code, uint32_t textureCount);
