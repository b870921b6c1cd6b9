/*
 * Translates chunk headers between their 144 bytes and a struct, and sets broken package files
 * aside. Decode and Encode share one table of offsets, so that what one writes the other reads. An
 * error that lies in a file goes through ThrowPrayException, which renames the file first and then
 * throws.
 */
#include "common/pray/PrayFile.h"

#include <algorithm>
#include <bit>
#include <cerrno>
#include <cstring>

#include "common/FlightRecorder.h"
#include "platform/Files.h"

static_assert(std::endian::native == std::endian::little, "The numbers in packages are copied as they are");

namespace {

// Where the fields stand in a header.
constexpr size_t typeLength = 4;
// The fields follow each other without gaps: 4 + 128 bytes of name give 132, and three numbers of
// 4 bytes each end at 144, the size of the header.
constexpr size_t nameOffset = 4;
constexpr size_t storedSizeOffset = 132;
constexpr size_t uncompressedSizeOffset = 136;
constexpr size_t flagsOffset = 140;

}  // namespace

PrayChunkHeader PrayChunkHeader::Decode(const Bytes& bytes) {
    PrayChunkHeader header;
    header.type.assign(bytes.data(), typeLength);
    // A name of the full 128 bytes has no zero behind it, so the search must stop at the end of
    // the field.
    header.name.assign(bytes.data() + nameOffset, strnlen(bytes.data() + nameOffset, LongestName));
    std::memcpy(&header.storedSize, &bytes[storedSizeOffset], sizeof header.storedSize);
    std::memcpy(&header.uncompressedSize, &bytes[uncompressedSizeOffset], sizeof header.uncompressedSize);
    std::memcpy(&header.flags, &bytes[flagsOffset], sizeof header.flags);
    return header;
}

PrayChunkHeader::Bytes PrayChunkHeader::Encode() const {
    // Zeros throughout, so that short types and names are filled up and no stray memory gets into
    // the file.
    Bytes bytes{};
    std::copy_n(type.begin(), std::min(type.size(), typeLength), bytes.begin());
    std::copy_n(name.begin(), std::min(name.size(), LongestName), bytes.begin() + nameOffset);
    std::memcpy(&bytes[storedSizeOffset], &storedSize, sizeof storedSize);
    std::memcpy(&bytes[uncompressedSizeOffset], &uncompressedSize, sizeof uncompressedSize);
    std::memcpy(&bytes[flagsOffset], &flags, sizeof flags);
    return bytes;
}

void ThrowPrayException(const std::string& message, PrayException::Code code, const std::string& fileName) {
    QuarantinePrayFile(fileName, message);
    throw PrayException(message, code);
}

void QuarantinePrayFile(const std::string& fileName, const std::string& violation) {
    if (fileName.empty()) return;
    // What the system does not let us read now may be sound.
    if (!platform::FileHandle().Open(fileName, platform::Access::Read, false)) {
        FlightRecorder::Log(FlightRecorder::Trouble, "Couldn't open %s: %s", fileName, violation);
        return;
    }
    FlightRecorder::Log(FlightRecorder::Trouble,
                        "Pray file violation: %s, inside filename %s, renaming .detected_broken", violation, fileName);
    const std::string newName = fileName + ".detected_broken";
    bool isRenamed = platform::RenameNew(fileName, newName);
    // Goes on only while the new name is taken: after "x.detected_broken" come
    // "x.detected_broken.1", then ".2". Any other error ends the loop, which would otherwise never
    // end.
    for (int number = 1; !isRenamed && errno == EEXIST; ++number)
        isRenamed = platform::RenameNew(fileName, newName + "." + std::to_string(number));
    // No complaint when the file is gone by now.
    if (!isRenamed && platform::GetFileInfo(fileName))
        FlightRecorder::Log(FlightRecorder::Trouble, "Couldn't rename %s", fileName);
}
