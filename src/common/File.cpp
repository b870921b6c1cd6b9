/*
 * Reads and writes one file through a platform handle at a position kept here, and lists the
 * directory entries that match a pattern. Failures to open, create or write become a
 * FileException, whereas Read and SetLength report through their results. Reading and seeking are
 * bounded by the stored length, which Write does not raise.
 */
#include "common/File.h"

#include <algorithm>
#include <cerrno>
#include <limits>

#include "common/ErrorReport.h"
#include "platform/SystemInfo.h"

namespace {

[[noreturn]] void ThrowSystemError(int32_t message, const char* source, const std::string& fileName, int16_t place) {
    // Takes errno first, since building the message may change it.
    const std::string reason = platform::GetErrorText(errno);
    throw File::FileException(BuildErrorMessage("file_error", message, source, fileName, reason), place);
}

}  // namespace

File::File(const std::string& fileName) {
    // In a constructor this virtual call reaches File::Open, even for a derived class.
    Open(fileName);
}

uint32_t File::Open(const std::string& fileName, platform::Access access) {
    Close();
    length = 0;
    if (!handle.Open(fileName, access, false)) ThrowSystemError(2, "File::Open", fileName, 100);
    name = fileName;
    length = uint32_t(handle.GetSize());
    if (length == 0) throw FileException(BuildErrorMessage("file_error", 3, "File::Open", fileName), 83);
    return length;
}

uint32_t File::Create(const std::string& fileName, platform::Access access) {
    Close();
    length = 0;
    if (!handle.Open(fileName, access, true)) ThrowSystemError(4, "File::Create", fileName, 155);
    name = fileName;
    length = uint32_t(handle.GetSize());
    return length;
}

void File::Close() {
    handle.Close();
    position = 0;
    name.clear();
}

uint32_t File::Read(void* to, uint32_t count) {
    // Write can carry the position past the length, where the subtraction below would wrap. With
    // length 10 and position 8, a request for 5 bytes asks for 2.
    if (position >= length) return 0;
    const int64_t moved = handle.Read(position, to, std::min(count, length - position));
    if (moved <= 0) return 0;
    position += uint32_t(moved);
    return uint32_t(moved);
}

uint32_t File::Write(const void* from, uint32_t count) {
    // Subtracting keeps the test itself from overflowing: at position 4294967290 up to 5 more
    // bytes pass.
    if (count > std::numeric_limits<uint32_t>::max() - position) {
        errno = EFBIG;  // the position would begin again at the start of the file
        ThrowSystemError(4, "File::Write", name, 0);
    }
    if (handle.Write(position, from, count) != int64_t(count)) ThrowSystemError(4, "File::Write", name, 0);
    position += count;
    return count;
}

void File::Seek(uint32_t offset) {
    if (offset <= length) position = offset;
}

bool File::SetLength(uint32_t newLength) {
    if (!handle.SetLength(newLength)) return false;
    length = newLength;
    return true;
}

DirectorySearch::DirectorySearch(const std::string& pattern) {
    // Without a separator npos + 1 is 0: the directory is empty and the whole pattern is the name
    // part.
    const size_t nameStart = pattern.find_last_of("/\\") + 1;
    directory = pattern.substr(0, nameStart);
    const std::string names = pattern.substr(nameStart);
    auto found = platform::ListDirectory(directory, names);
    // A directory that cannot be listed gives a search without entries, not an error.
    if (!found) return;
    entries = std::move(*found);
    if (names == "*" || names == "*.*") entries.insert(entries.begin(), {{".", true}, {"..", true}});
}
