/*
 * Gives access to a file through memory, with a position that moves like that of a stream. Open
 * and OpenPrivate both go through Map, while OpenSecondView builds on the mapping of another
 * object. Each way in closes the old mapping first and sets the fields only after success, so a
 * failed call leaves the object closed. Read and Write get their bytes from Take, which checks the
 * bounds.
 */
#include "common/MemoryMappedFile.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <limits>

#include "common/ErrorReport.h"
#include "common/File.h"
#include "platform/SystemInfo.h"

void MemoryMappedFile::Open(const std::string& fileName, platform::Access access, uint32_t wantedSize) {
    Map(fileName, access, wantedSize, access == platform::Access::Read ? platform::View::Read : platform::View::Shared);
}

void MemoryMappedFile::OpenPrivate(const std::string& fileName) {
    // The file is opened for reading only, yet Write works on this view: Map clears writable just
    // for View::Read.
    Map(fileName, platform::Access::Read, 0, platform::View::Private);
}

void MemoryMappedFile::Map(const std::string& fileName, platform::Access access, uint32_t wantedSize,
                           platform::View view) {
    Close();
    // With read access a missing file is an error, and not made.
    File file;
    const uint32_t length = file.Create(fileName, access);
    // A wanted size of 0 means the length the file has.
    const uint32_t newSize = wantedSize != 0 ? wantedSize : length;
    if (!mapping.Open(file.GetHandle(), newSize, view)) {
        // Must come first: building the message could change errno.
        const std::string reason = platform::GetErrorText(errno);
        // The file is empty, or could not be made as long as it should be.
        if (newSize == 0 || newSize > length)
            throw MemoryMappedFileException(BuildErrorMessage("file_error", 0, "MemoryMappedFile::Open", fileName),
                                            106);
        throw MemoryMappedFileException(BuildErrorMessage("file_error", 5, "MemoryMappedFile::Open", reason), 138);
    }
    size = newSize;
    writable = view != platform::View::Read;
}

// The other object must not be this one, since Close would drop the mapping before it is used.
void MemoryMappedFile::OpenSecondView(const MemoryMappedFile& other, uint32_t wantedSize, uint32_t newStart) {
    Close();
    if (!mapping.OpenSecondView(other.mapping, wantedSize))
        throw MemoryMappedFileException(
            BuildErrorMessage("file_error", 5, "MemoryMappedFile::Open", platform::GetErrorText(errno)), 138);
    // A start behind the end is pulled back to it. With 1000 mapped bytes, a start of 200 leaves a
    // size of 800, and 1200 leaves 0.
    start = std::min(newStart, uint32_t(mapping.Size()));
    size = uint32_t(mapping.Size()) - start;
    writable = other.writable;
    mappedExternally = true;
}

void MemoryMappedFile::Close() {
    mapping.Close();
    start = 0;
    size = 0;
    position = 0;
    writable = false;
    mappedExternally = false;
}

void MemoryMappedFile::Seek(uint32_t offset) {
    // The end itself is allowed; an offset beyond it leaves the position as it was.
    if (offset <= size) position = offset;
}

// The position moves even when the bytes are not there, and stops at the largest uint32_t instead
// of wrapping round. With size 100 and position 90, taking 20 gives null and position 110, so
// later calls fail too until Seek.
uint8_t* MemoryMappedFile::Take(uint32_t count) {
    const uint32_t from = position;
    position = count > std::numeric_limits<uint32_t>::max() - position ? std::numeric_limits<uint32_t>::max()
                                                                       : position + count;
    // Written as a subtraction because from + count could overflow; the first test keeps size -
    // from from going below 0.
    return from <= size && count <= size - from ? GetData() + from : nullptr;
}

bool MemoryMappedFile::Read(void* to, uint32_t count) {
    const uint8_t* const bytes = Take(count);
    if (bytes && count > 0) std::memcpy(to, bytes, count);
    return bytes != nullptr;
}

bool MemoryMappedFile::Write(const void* from, uint32_t count) {
    uint8_t* const bytes = Take(count);
    // The test comes after Take, so a refused write still moves the position.
    if (!bytes || !writable) return false;
    if (count > 0) std::memcpy(bytes, from, count);
    return true;
}
