#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <vector>

// The places in compiled code where statements begin. A machine goes on nowhere else, whatever its stacks or an archive
// tell it: so commands may trust the operands that they read.
class StatementMap {
  public:
    StatementMap() = default;
    // The positions are those of DebugInfo: one for each command that stands in the source.
    StatementMap(const std::vector<uint8_t>& code, const std::map<int32_t, int32_t>& positions);

    bool Contains(int32_t offset) const { return size_t(offset) < marks.size() && marks[size_t(offset)]; }
    // Behind the one at the offset.
    int32_t FindNext(int32_t offset) const;

  private:
    std::vector<bool> marks;  // by offset into the code
};
