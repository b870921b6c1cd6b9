#include "platform/FileMapping.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <iterator>
#include <map>
#include <mutex>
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

struct Views {
    std::mutex mutex;
    std::map<uintptr_t, size_t> sizes;  // by address
};

// Never destroyed: static objects may still close their views while the program ends.
Views& GetViews() {
    static auto& views = *new Views;
    return views;
}

void RememberView(const void* address, size_t size) {
    Views& views = GetViews();
    const std::lock_guard lock(views.mutex);
    views.sizes[uintptr_t(address)] = size;
}

}  // namespace

FileMapping::~FileMapping() {
    Close();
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
    RememberView(address, wantedSize);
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
    RememberView(address, wantedSize);
    data = static_cast<uint8_t*>(address);
    size = wantedSize;
    view = kind;
    return true;
}

void FileMapping::Close() {
    if (!data) return;
    Views& views = GetViews();
    const std::lock_guard lock(views.mutex);
    views.sizes.erase(uintptr_t(data));
    munmap(std::exchange(data, nullptr), std::exchange(size, 0));
}

// Called by a signal handler. The thread that it has stopped was at a view, and so holds no lock.
bool FillLostPage(void* address) {
    Views& views = GetViews();
    const std::lock_guard lock(views.mutex);
    const auto place = uintptr_t(address);
    const auto next = views.sizes.upper_bound(place);
    if (next == views.sizes.begin() || place - std::prev(next)->first >= std::prev(next)->second) return false;
    const auto pageSize = uintptr_t(sysconf(_SC_PAGESIZE));
    const int error = errno;
    void* const page = mmap(reinterpret_cast<void*>(place / pageSize * pageSize), pageSize, PROT_READ | PROT_WRITE,
                            MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED, -1, 0);
    errno = error;
    return page != MAP_FAILED;
}

}  // namespace platform
