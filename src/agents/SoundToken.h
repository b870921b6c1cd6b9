#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "common/Characters.h"

// Short names of sounds as numbers: up to four lower-case letters, the first in the lowest byte. 0 stands for none, and
// for all that are longer.

inline uint32_t MakeSoundToken(std::string_view name) {
    uint32_t token = 0;
    if (name.size() > 4) return 0;
    for (size_t place = 0; place < name.size(); ++place) token |= uint32_t(uint8_t(ToLower(name[place]))) << 8 * place;
    return token;
}

inline std::string GetSoundName(uint32_t token) {
    std::string name;
    for (; (token & 255) != 0; token >>= 8) name += ToLower(char(token & 255));
    return name;
}
