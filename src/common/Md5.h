#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// The digest of RFC 1321. It names things; it protects nothing.
class Md5 {
  public:
    void Add(std::string_view bytes);
    // Ends the message. The object must not be used any more.
    std::array<uint8_t, 16> Finish();

  private:
    void Process(const uint8_t* block);

    std::array<uint32_t, 4> state{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
    std::array<uint8_t, 64> pending{};
    uint64_t length = 0;  // in bytes
};
