#include "script/compiler/StatementMap.h"

#include <algorithm>
#include <cstring>

#include "script/compiler/ByteCode.h"

namespace {

constexpr size_t gotoSize = sizeof(uint16_t) + sizeof(int32_t);

}  // namespace

StatementMap::StatementMap(const std::vector<uint8_t>& code, const std::map<int32_t, int32_t>& positions)
    : marks(code.size() / 64 + 1) {
    if (code.size() < sizeof stopOpcode) return;
    last = int32_t(code.size() - sizeof stopOpcode);
    Add(size_t(last));
    for (const auto& [codeOffset, sourceOffset] : positions) {
        const auto offset = size_t(codeOffset);
        if (offset + sizeof(uint16_t) > code.size()) continue;
        Add(offset);
        // In front of ELIF and ELSE the compiler leaves the block by a GOTO that the source does not have. It stands at
        // their position, and they follow it.
        uint16_t opcode;
        std::memcpy(&opcode, code.data() + offset, sizeof opcode);
        if (opcode == gotoOpcode && offset + gotoSize < code.size()) Add(offset + gotoSize);
    }
}

int32_t StatementMap::FindNext(int32_t offset) const {
    int32_t next = std::clamp(offset, -1, last) + 1;
    while (next < last && !Contains(next)) ++next;
    return std::min(next, last);
}
