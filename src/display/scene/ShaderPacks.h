#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "display/engine/ShaderParameters.h"

// Shaders that authors add to a game, each in a file of its own: NAME.lxshad among the shaders. Main thread only.

struct ShaderPack {
    std::vector<uint8_t> spirv;  // empty in a pack for other systems only: its sprites are drawn plain
    ShaderBleed defaultBleed;
    bool readsScene = false;  // it is given what was drawn before it
};

// The user's setting.
bool UserShadersEnabled();
// Names that differ in letter case, or in what cannot stand in a file's name, mean the same pack.
std::string NormalisePackName(std::string name);
bool ShaderPackExists(const std::string& name);
// Reads the file on first use. Null for one that is missing or damaged, which is reported once. The pack stays until it
// is evicted or all are cleared.
const ShaderPack* FindShaderPack(const std::string& name);
// Reads the file anew when it is next asked for.
void EvictShaderPack(const std::string& name);
// All of them; the setting as well.
void ClearShaderPacks();

// The bytes of a file. Gives what is wrong with them; nothing when the pack is good.
std::string ReadShaderPack(std::string_view bytes, ShaderPack& pack);
