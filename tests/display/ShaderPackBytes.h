/*
 * Builds shader packs in memory for tests: a header, a table of sections and then their data.
 */
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "tests/display/SpriteBytes.h"

// Files with shaders, put together byte by byte.

struct ShaderSection {
    std::string tag;
    std::string data;
};

inline std::string MakeShaderPack(const std::vector<ShaderSection>& sections) {
    std::string file = "LXSHADPK";
    Append(file, uint32_t(1), uint32_t(1), uint32_t(sections.size()), uint32_t(0));
    std::string data;
    for (const ShaderSection& section : sections) {
        file += section.tag;
        // The header takes 24 bytes and each table entry 12, so a single section starts at 36.
        // Tags must have four characters, or the offsets are wrong.
        Append(file, uint32_t(24 + 12 * sections.size() + data.size()), uint32_t(section.data.size()));
        data += section.data;
    }
    return file + data;
}

inline std::string MakeMeta(const std::array<uint32_t, 4>& bleed, bool readsScene) {
    std::string meta;
    Append(meta, bleed, uint32_t(readsScene));
    return meta;
}
