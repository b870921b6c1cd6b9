#pragma once

#include <array>
#include <cstdint>
#include <exception>
#include <string>
#include <string_view>

// A package file is "PRAY" and then chunks, one behind the other up to the end of the file. A chunk is a header and its
// data, plain or as one zlib stream. Numbers are little-endian.

constexpr std::string_view prayMagic = "PRAY";

struct PrayChunkHeader {
    static constexpr size_t Size = 144;
    static constexpr size_t LongestName = 128;
    static constexpr int64_t MostGrowth = 1032;  // of compressed data
    using Bytes = std::array<char, Size>;

    std::string type;  // 4 bytes, whatever they are
    std::string name;
    int32_t storedSize = 0;
    int32_t uncompressedSize = 0;
    uint32_t flags = 0;

    bool IsCompressed() const { return flags & 1; }
    static PrayChunkHeader Decode(const Bytes& bytes);
    // A type of another length is cut or filled up with zeros; a name that is too long is cut.
    Bytes Encode() const;
};

// What is wrong with a package, or with a request for one. No BasicException: whoever works on packages expects it.
class PrayException : public std::exception {
  public:
    enum Code : int32_t {
        NotFound = 0,
        CannotOpen = 1,
        HeaderCut = 3,
        PlainDataCut = 4,
        CompressedDataCut = 5,
        DataDamaged = 6,
        AlreadyThere = 7,
        TooShortForPackage = 8,
        NotAPackage = 9,
        CannotCompress = 10,
        CannotWrite = 11,
        ImpossibleSize = 12,
    };

    PrayException(std::string message, Code code) : message(std::move(message)), code(code) {}
    const char* what() const noexcept override { return message.c_str(); }
    Code GetCode() const { return code; }

  private:
    std::string message;
    Code code;
};

// For an error that lies in the file: sets the file aside.
[[noreturn]] void ThrowPrayException(const std::string& message, PrayException::Code code, const std::string& fileName);

// Renames a broken package, so that no scan meets it again. Nothing is deleted: it may hold the only copy of a
// creature.
void QuarantinePrayFile(const std::string& fileName, const std::string& violation);
