#pragma once

#include <cstddef>
#include <ostream>
#include <span>
#include <streambuf>
#include <string_view>

// Collects what a script writes for a tool, in a fixed piece of memory that the caller owns. What finds no room is
// dropped, and the stream stays good: whoever reads the response asks whether it is whole.
class ResponseBuffer : public std::streambuf {
  public:
    // The last byte of the memory stays free.
    explicit ResponseBuffer(std::span<char> memory);

    std::string_view GetText() const { return {pbase(), size_t(pptr() - pbase())}; }
    size_t GetCapacity() const { return size_t(epptr() - pbase()); }
    // The room that is left.
    size_t Reserve() const { return size_t(epptr() - pptr()); }
    bool HasOverflowed() const { return overflowed; }

  protected:
    int_type overflow(int_type character) override;
    std::streamsize xsputn(const char* bytes, std::streamsize count) override;

  private:
    bool overflowed = false;
};

class ResponseStream : public ResponseBuffer, public std::ostream {
  public:
    explicit ResponseStream(std::span<char> memory) : ResponseBuffer(memory), std::ostream(this) {}
};
