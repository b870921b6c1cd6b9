#include "platform/FileIdentity.h"

#include <sys/stat.h>

#include "platform/Files.h"

namespace platform {

FileIdentity::FileIdentity(std::string_view path) {
    struct stat state;
    if (stat(ResolvePath(path).c_str(), &state) != 0) return;
    device = state.st_dev;
    number = state.st_ino;
    size = state.st_size;
    writeTime = int64_t(state.st_mtim.tv_sec) * 1'000'000'000 + state.st_mtim.tv_nsec;
}

// Some file systems number their files anew now and then, others correct the time of a file after it was written: one
// of the two is enough.
bool FileIdentity::IsAt(std::string_view path) const {
    const FileIdentity other(path);
    return size >= 0 && size == other.size &&
           ((device == other.device && number == other.number) || writeTime == other.writeTime);
}

}  // namespace platform
