/*
 * Keeps one atomic total of all claims; Take gives back the old claim before it adds the new one.
 */
#include "display/images/PixelMemory.h"

#include <atomic>

bool PixelMemory::Take(size_t pixelBytes, size_t storedBytes) {
    static std::atomic<size_t> takenByAll = 0;
    constexpr size_t usualGrowth = 100;
    const size_t usual = storedBytes * usualGrowth;
    const size_t wanted = pixelBytes > usual ? pixelBytes - usual : 0;
    takenByAll -= std::exchange(taken, 0);
    if (takenByAll.fetch_add(wanted) + wanted > most) {
        takenByAll -= wanted;
        // A claim of nothing succeeds even while the total is over the limit.
        return wanted == 0;
    }
    taken = wanted;
    return true;
}
