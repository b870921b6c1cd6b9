#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "script/values/ZELKVar.h"

// VA00 to VA99. Most scripts use a few of them, and with thousands of agents it counts that the others are never
// touched.
class LocalVariables {
  public:
    static constexpr int32_t Count = 100;

    ZELKVar& operator[](size_t number) {
        if (number >= usedCount) [[unlikely]]
            usedCount = number + 1;
        return values[number];
    }
    static constexpr size_t size() { return Count; }
    const ZELKVar* begin() const { return values.data(); }
    const ZELKVar* end() const { return values.data() + Count; }

    // For a script that works on them in place of the one that they belong to: loops over their lists go on afterwards.
    void CopyForGuest(const LocalVariables& others) {
        *this = others;
        for (size_t number = 0; number < usedCount; ++number) values[number].KeepListNumbers(others.values[number]);
    }
    // For the next script.
    void Reset() {
        for (size_t number = 0; number < usedCount; ++number) values[number].Reset();
        usedCount = 0;
    }

  private:
    std::array<ZELKVar, Count> values;
    size_t usedCount = 0;  // the others are 0
};
