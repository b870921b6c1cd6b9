#include "platform/DirectoryCache.h"

#include <dirent.h>
#include <fcntl.h>
#include <time.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <map>
#include <mutex>
#include <tuple>

namespace platform {

namespace {

// A directory is the same whatever path leads to it.
using DirectoryId = std::pair<dev_t, ino_t>;

struct KeptListing {
    int64_t time;
    std::shared_ptr<const Listing> listing;
};

constexpr size_t maximumKept = 1000;

std::mutex guard;
// Never destroyed: settings files are still written while the program's static objects go.
std::map<DirectoryId, KeptListing>& Kept() {
    static auto& kept = *new std::map<DirectoryId, KeptListing>;
    return kept;
}

int64_t InNanoseconds(const timespec& time) {
    return int64_t(time.tv_sec) * 1'000'000'000 + time.tv_nsec;
}

// The system's clock for file times ticks every few milliseconds, and on some file systems every second or two. A
// change that comes right after the listing was read may therefore leave the directory's time as it is.
bool MayBeKept(int64_t directoryTime, int64_t readingTime) {
    const int64_t tick = directoryTime % 1'000'000'000 == 0 ? 2'100'000'000 : 20'000'000;
    return readingTime - directoryTime > tick;
}

std::shared_ptr<const Listing> ReadListing(const std::string& path) {
    DIR* const directory = opendir(path.empty() ? "." : path.c_str());
    if (!directory) return nullptr;
    auto listing = std::make_shared<Listing>();
    errno = 0;
    while (const dirent* entry = readdir(directory)) {
        const std::string_view name = entry->d_name;
        if (name == "." || name == ".." || name.starts_with(unfinishedPrefix)) continue;
        const auto kind = entry->d_type == DT_DIR   ? ListedEntry::Directory
                          : entry->d_type == DT_REG ? ListedEntry::File
                                                    : ListedEntry::Unknown;
        listing->push_back({UpperCase(name), std::string(name), kind});
    }
    const int error = errno;
    closedir(directory);
    if (error != 0) {
        errno = error;
        return nullptr;
    }
    std::sort(listing->begin(), listing->end(), [](const ListedEntry& a, const ListedEntry& b) {
        return std::tie(a.key, a.name) < std::tie(b.key, b.name);
    });
    return listing;
}

}  // namespace

std::shared_ptr<const Listing> GetListing(const std::string& directory, const struct stat& state) {
    const DirectoryId id(state.st_dev, state.st_ino);
    const int64_t time = InNanoseconds(state.st_mtim);
    {
        const std::lock_guard lock(guard);
        const auto kept = Kept().find(id);
        if (kept != Kept().end()) {
            if (kept->second.time == time) return kept->second.listing;
            Kept().erase(kept);
        }
    }
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    auto listing = ReadListing(directory);
    if (listing && MayBeKept(time, InNanoseconds(now))) {
        const std::lock_guard lock(guard);
        if (Kept().size() >= maximumKept) Kept().clear();
        Kept()[id] = {time, listing};
    }
    return listing;
}

void ForgetListing(const std::string& directory) {
    struct stat state;
    if (stat(directory.empty() ? "." : directory.c_str(), &state) != 0) return;
    const std::lock_guard lock(guard);
    Kept().erase({state.st_dev, state.st_ino});
}

std::string UpperCase(std::string_view name) {
    std::string upper(name);
    for (size_t i = 0; i < upper.size(); ++i) {
        const char previous = i > 0 ? upper[i - 1] : '\0';
        char& byte = upper[i];
        if (byte >= 'a' && byte <= 'z') {
            byte = char(byte - 32);
        } else if (previous == '\xC3') {
            if (byte == '\xBF') {  // y with two dots: its capital lies elsewhere
                upper[i - 1] = '\xC5';
                byte = '\xB8';
            } else if (byte >= '\xA0' && byte != '\xB7') {
                byte = char(byte - 32);
            }
        } else if (previous == '\xC5' && (byte == '\x93' || byte == '\xA1')) {
            byte = char(byte - 1);
        } else if (previous == '\xC5' && byte == '\xBE') {
            byte = '\xBD';
        }
    }
    return upper;
}

const ListedEntry* FindIgnoringCase(const Listing& listing, std::string_view name) {
    const std::string key = UpperCase(name);
    const auto entry =
        std::lower_bound(listing.begin(), listing.end(), key,
                         [](const ListedEntry& entry, const std::string& key) { return entry.key < key; });
    return entry != listing.end() && entry->key == key ? &*entry : nullptr;
}

}  // namespace platform
