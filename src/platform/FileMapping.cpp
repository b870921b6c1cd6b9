#include "platform/FileMapping.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <utility>

namespace platform {

namespace {

// Reserves the space as well: a full disk is then a failed call, and not a crash when the view is written.
bool Grow(int descriptor, int64_t size) {
    int result;
    do result = fallocate(descriptor, 0, 0, size);
    while (result != 0 && errno == EINTR);
    return result == 0 || (errno == EOPNOTSUPP && ftruncate(descriptor, size) == 0);
}

}  // namespace

FileMapping::~FileMapping() {
    Close();
}

FileMapping::FileMapping(FileMapping&& other) noexcept
    : data(std::exchange(other.data, nullptr)), size(std::exchange(other.size, 0)), view(other.view) {}

FileMapping& FileMapping::operator=(FileMapping&& other) noexcept {
    if (this != &other) {
        Close();
        data = std::exchange(other.data, nullptr);
        size = std::exchange(other.size, 0);
        view = other.view;
    }
    return *this;
}

bool FileMapping::Open(const FileHandle& file, size_t wantedSize, View wantedView) {
    Close();
    const int64_t fileSize = file.GetSize();
    if (fileSize < 0) return false;
    if (wantedSize == 0) wantedSize = size_t(fileSize);
    if (wantedSize == 0 || (wantedSize > size_t(fileSize) && wantedView != View::Shared)) {
        errno = EINVAL;
        return false;
    }
    if (wantedSize > size_t(fileSize) && !Grow(file.GetDescriptor(), int64_t(wantedSize))) return false;
    const int protection = wantedView == View::Read ? PROT_READ : PROT_READ | PROT_WRITE;
    const int kind = wantedView == View::Private ? MAP_PRIVATE : MAP_SHARED;
    void* const address = mmap(nullptr, wantedSize, protection, kind, file.GetDescriptor(), 0);
    if (address == MAP_FAILED) return false;
    data = static_cast<uint8_t*>(address);
    size = wantedSize;
    view = wantedView;
    return true;
}

bool FileMapping::OpenSecondView(const FileMapping& other, size_t wantedSize) {
    if (!other.data || wantedSize > other.size) {
        errno = EINVAL;
        return false;
    }
    if (wantedSize == 0) wantedSize = other.size;
    void* address;
    if (other.view == View::Private) {
        address = mmap(nullptr, wantedSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (address != MAP_FAILED) std::memcpy(address, other.data, wantedSize);
    } else {
        // From size 0 the system makes a second view and leaves the first. No descriptor is kept for this: a game has
        // more galleries than a process may have open files.
        address = mremap(other.data, 0, wantedSize, MREMAP_MAYMOVE);
    }
    if (address == MAP_FAILED) return false;
    const View kind = other.view;
    Close();
    data = static_cast<uint8_t*>(address);
    size = wantedSize;
    view = kind;
    return true;
}

void FileMapping::Close() {
    if (data) munmap(std::exchange(data, nullptr), std::exchange(size, 0));
}

}  // namespace platform
