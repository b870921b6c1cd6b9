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

    // Asked before every step of every script.
    bool Contains(int32_t offset) const {
        const size_t place = uint32_t(offset) / 64;
        return place < marks.size() && (marks[place] >> (uint32_t(offset) % 64) & 1) != 0;
    }
    // Behind the one at the offset; the last one when there is no other.
    int32_t FindNext(int32_t offset) const;
    // The STOP at the end.
    int32_t GetLast() const { return last; }

  private:
    void Add(size_t offset) { marks[offset / 64] |= uint64_t(1) << offset % 64; }

    std::vector<uint64_t> marks;  // one bit for each offset into the code
    int32_t last = 0;
};
