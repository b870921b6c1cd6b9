#pragma once

#include <cstddef>
#include <utility>

// Pictures come from strangers, and a few kilobytes may unpack to gigabytes. Whoever unpacks pixels asks here first.
// What counts is how far they go beyond the bytes that they were stored in; of that, there is only so much for all
// images together. Real pictures hardly take any of it, however many and large they are.
class PixelMemory {
  public:
    PixelMemory() = default;
    ~PixelMemory() { Take(0, 0); }
    PixelMemory(const PixelMemory&) = delete;
    PixelMemory& operator=(const PixelMemory&) = delete;

    // In place of what it had before. False when there is no room; it has none then. Any thread may call.
    bool Take(size_t pixelBytes, size_t storedBytes);
    void Swap(PixelMemory& other) { std::swap(taken, other.taken); }

    static inline size_t most = size_t(512) << 20;

  private:
    size_t taken = 0;
};
