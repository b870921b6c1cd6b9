#include "script/compiler/StatementMap.h"

#include <algorithm>
#include <cstring>

#include "script/compiler/ByteCode.h"

namespace {

constexpr size_t gotoSize = sizeof(uint16_t) + sizeof(int32_t);

}  // namespace

StatementMap::StatementMap(const std::vector<uint8_t>& code, const std::map<int32_t, int32_t>& positions)
    : marks(code.size()) {
    if (code.size() < sizeof StopOpcode) return;
    marks[code.size() - sizeof StopOpcode] = true;
    for (const auto& [codeOffset, sourceOffset] : positions) {
        const auto offset = size_t(codeOffset);
        if (offset + sizeof(uint16_t) > code.size()) continue;
        marks[offset] = true;
        // In front of ELIF and ELSE the compiler leaves the block by a GOTO that the source does not have. It stands at
        // their position, and they follow it.
        uint16_t opcode;
        std::memcpy(&opcode, code.data() + offset, sizeof opcode);
        if (opcode == GotoOpcode && offset + gotoSize < code.size()) marks[offset + gotoSize] = true;
    }
}

int32_t StatementMap::FindNext(int32_t offset) const {
    const auto behind = marks.begin() + std::min(ptrdiff_t(marks.size()), ptrdiff_t(std::max(offset, -1)) + 1);
    return int32_t(std::find(behind, marks.end(), true) - marks.begin());
}
