#include "platform/DirectoryCache.h"

#include <dirent.h>
#include <fcntl.h>
#include <time.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <limits>
#include <map>
#include <mutex>
#include <tuple>

#include "platform/Files.h"

namespace platform {

namespace {

// A directory is the same whatever path leads to it.
using DirectoryId = std::pair<dev_t, ino_t>;

constexpr int64_t never = std::numeric_limits<int64_t>::max();
constexpr int64_t second = 1'000'000'000;

struct KeptListing {
    int64_t time;
    std::shared_ptr<const Listing> listing;
    int64_t end = never;  // then it is read again in any case
};

constexpr size_t maximumKept = 1000;

std::mutex guard;
uint64_t ownChanges = 0;
// Never destroyed: settings files are still written while the program's static objects go.
std::map<DirectoryId, KeptListing>& Kept() {
    static auto& kept = *new std::map<DirectoryId, KeptListing>;
    return kept;
}

int64_t InNanoseconds(const timespec& time) {
    return int64_t(time.tv_sec) * second + time.tv_nsec;
}

int64_t GetNow() {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return InNanoseconds(now);
}

bool FindDirectory(const std::string& directory, struct stat& state) {
    return stat(directory.empty() ? "." : directory.c_str(), &state) == 0;
}

// The system's clock for file times ticks every few milliseconds, and on some file systems every second or two. A
// change that comes right after the listing was read may therefore leave the directory's time as it is.
bool MayBeKept(int64_t directoryTime, int64_t readingTime) {
    const int64_t tick = directoryTime % second == 0 ? 2'100'000'000 : 20'000'000;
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
    const int64_t now = GetNow();
    bool isOwnChange = false;
    {
        const std::lock_guard lock(guard);
        const auto kept = Kept().find(id);
        if (kept != Kept().end()) {
            const bool isCurrent = kept->second.time == time;
            if (isCurrent && kept->second.listing && now < kept->second.end) return kept->second.listing;
            isOwnChange = isCurrent && kept->second.end != never;
            Kept().erase(kept);
        }
    }
    auto listing = ReadListing(directory);
    if (listing && (isOwnChange || MayBeKept(time, now))) {
        const std::lock_guard lock(guard);
        if (Kept().size() >= maximumKept) Kept().clear();
        Kept()[id] = {time, listing, isOwnChange ? now + second : never};
    }
    return listing;
}

void ForgetListing(const std::string& directory) {
    struct stat state;
    if (!FindDirectory(directory, state)) return;
    const std::lock_guard lock(guard);
    Kept().erase({state.st_dev, state.st_ino});
    ++ownChanges;
}

uint64_t CountOwnChanges() {
    const std::lock_guard lock(guard);
    return ownChanges;
}

ListingKeeper::ListingKeeper(std::string directory) : directory(std::move(directory)), end(GetNow() + second) {
    struct stat state;
    if (!FindDirectory(this->directory, state)) return;
    const std::lock_guard lock(guard);
    changes = ownChanges;
    const auto kept = Kept().find({state.st_dev, state.st_ino});
    if (kept == Kept().end() || kept->second.time != InNanoseconds(state.st_mtim)) return;
    listing = kept->second.listing;
    end = std::min(end, kept->second.end);
}

void ListingKeeper::Keep() {
    struct stat state;
    if (!FindDirectory(directory, state)) return;
    const std::lock_guard lock(guard);
    // The replacement itself is one change. With another one, names may have changed.
    if (ownChanges == changes + 1) Kept()[{state.st_dev, state.st_ino}] = {InNanoseconds(state.st_mtim), listing, end};
}

bool DirectoryWatch::HasChanged(const std::vector<std::string>& directories) {
    const int64_t now = GetNow();
    std::vector<std::pair<std::string, int64_t>> found;
    bool isCertain = true;
    for (const std::string& directory : directories) {
        struct stat state;
        const int64_t time = FindDirectory(ResolvePath(directory), state) ? InNanoseconds(state.st_mtim) : 0;
        found.emplace_back(directory, time);
        isCertain &= MayBeKept(time, now);
    }
    const bool isSame = found == known;
    // Otherwise the next call cannot tell.
    known = isCertain ? std::move(found) : std::vector<std::pair<std::string, int64_t>>();
    return !isSame;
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
