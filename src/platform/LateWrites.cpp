#include "platform/LateWrites.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <set>
#include <string>

#include "platform/Descriptor.h"
#include "platform/DirectoryCache.h"
#include "platform/Files.h"

namespace fs = std::filesystem;

namespace platform {

namespace {

std::mutex guard;
// Never destroyed: settings files are still written while the program's static objects go.
std::set<std::string>& GetLatePaths() {
    static auto& paths = *new std::set<std::string>;
    return paths;
}

Descriptor OpenToFlush(const std::string& path) {
    return Descriptor(Repeat([&] { return open(path.c_str(), O_RDONLY | O_CLOEXEC); }));
}

}  // namespace

bool FlushWrites() {
    std::set<std::string> paths;
    {
        const std::lock_guard lock(guard);
        paths.swap(GetLatePaths());
    }
    // All are on their way before the first one is waited for.
    for (const std::string& path : paths)
        if (const Descriptor file = OpenToFlush(path); file.IsOpen())
            sync_file_range(file, 0, 0, SYNC_FILE_RANGE_WRITE);
    // A file is found again only when its directory is on the disk, too.
    for (const std::string& path : std::set(paths)) {
        const std::string directory = fs::path(path).parent_path();
        paths.insert(directory.empty() ? "." : directory);
    }
    // Each file takes the disk some milliseconds, even when there is nothing left to do. A game whose images have just
    // been converted has thousands: then it is quicker to wait for all that lies on the same file system.
    const bool isWhole = paths.size() > 100;
    std::set<dev_t> done;
    int error = 0;
    for (const std::string& path : paths) {
        const Descriptor file = OpenToFlush(path);
        struct stat state;
        // What has gone since it was written is nobody's any more.
        if (!file.IsOpen() || fstat(file, &state) != 0 || (isWhole && !done.insert(state.st_dev).second)) continue;
        // Some file systems cannot flush a directory.
        if (Repeat([&] { return isWhole ? syncfs(file) : fsync(file); }) != 0 && errno != EINVAL) error = errno;
    }
    if (error != 0) std::ranges::for_each(paths, FlushLater);
    errno = error;
    return error == 0;
}

void FlushLater(std::string_view path) {
    std::string resolved = ResolvePath(path);
    resolved.erase(resolved.find_last_not_of('/') + 1);
    const std::lock_guard lock(guard);
    GetLatePaths().insert(std::move(resolved));
}

std::string MakeUnfinishedPath(const std::string& path) {
    static std::atomic<unsigned> count;
    return path.substr(0, path.find_last_of('/') + 1) + std::string(unfinishedPrefix) + std::to_string(getpid()) + "-" +
           std::to_string(count++);
}

void DeleteUnfinishedFiles(std::string_view directory) {
    std::error_code error;
    fs::directory_iterator entry(ResolvePath(directory.empty() ? "." : directory), error);
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        const std::string name = entry->path().filename();
        if (!name.starts_with(unfinishedPrefix)) continue;
        // The number of the process follows. Who lives may still be writing.
        const pid_t writer = std::atoi(name.c_str() + unfinishedPrefix.size());
        if (writer > 0 && kill(writer, 0) != 0 && errno == ESRCH) unlink(entry->path().c_str());
    }
}

}  // namespace platform
