#include "platform/DirectoryCache.h"

#include <dirent.h>
#include <fcntl.h>
#include <time.h>

#include <algorithm>
#include <atomic>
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
// For so long a listing may lack what another program has changed at the very time of a change of our own.
constexpr int64_t moment = second / 5;

struct KeptListing {
    DirectoryTime time;
    std::shared_ptr<Listing> listing;  // null: only that the last change was ours
    int64_t end = never;               // then it is read again in any case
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

DirectoryTime GetTime(const struct stat& state) {
    return {InNanoseconds(state.st_mtim), InNanoseconds(state.st_ctim)};
}

DirectoryTime GetTime(const std::string& directory) {
    struct stat state;
    return FindDirectory(directory, state) ? GetTime(state) : DirectoryTime();
}

// Until when one may count on what was read in a directory, as long as its time stays the same.
int64_t FindEnd(const DirectoryTime& time, int64_t readingTime) {
    // The system's clock for file times ticks every few milliseconds, and on some file systems every second or two. A
    // change that comes right after the reading may therefore leave the directory's time as it is.
    const int64_t last = std::max(time.written, time.changed);
    const int64_t tick = last % second == 0 ? 2'100'000'000 : 20'000'000;
    if (readingTime - last > tick) return never;
    // A time that lies ahead was set by another clock. Most often that is long ago, but it may also be the present time
    // of a file server.
    return last - readingTime > tick ? readingTime + moment : readingTime;
}

bool IsBefore(const ListedEntry& a, const ListedEntry& b) {
    return std::tie(a.key, a.name) < std::tie(b.key, b.name);
}

std::shared_ptr<Listing> ReadListing(const std::string& path) {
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
    std::sort(listing->begin(), listing->end(), IsBefore);
    return listing;
}

void Keep(const DirectoryId& id, KeptListing listing) {
    if (Kept().size() >= maximumKept) Kept().clear();
    Kept()[id] = std::move(listing);
}

// Has the listing tell of one name what is true now.
void Correct(std::shared_ptr<Listing>& listing, const std::string& path) {
    const std::string name = path.substr(GetParent(path).size());
    if (name.starts_with(unfinishedPrefix)) return;
    struct stat state;
    const bool exists = lstat(path.c_str(), &state) == 0;
    const auto kind = exists && S_ISDIR(state.st_mode)   ? ListedEntry::Directory
                      : exists && S_ISREG(state.st_mode) ? ListedEntry::File
                                                         : ListedEntry::Unknown;
    ListedEntry entry = {UpperCase(name), name, kind};
    const auto place = std::lower_bound(listing->begin(), listing->end(), entry, IsBefore) - listing->begin();
    const bool isListed = size_t(place) < listing->size() && (*listing)[size_t(place)].name == name;
    if (isListed == exists && (!exists || (*listing)[size_t(place)].kind == kind)) return;
    // Somebody may still be reading the old one.
    if (listing.use_count() > 1) listing = std::make_shared<Listing>(*listing);
    std::atomic_thread_fence(std::memory_order_acquire);
    if (isListed) listing->erase(listing->begin() + place);
    if (exists) listing->insert(listing->begin() + place, std::move(entry));
}

void FollowChange(const std::string& path, const DirectoryTime& timeBefore) {
    const std::lock_guard lock(guard);
    ++ownChanges;
    struct stat state;
    if (!FindDirectory(GetParent(path), state)) return;
    const DirectoryId id(state.st_dev, state.st_ino);
    const int64_t now = GetNow();
    KeptListing next = {GetTime(state), nullptr, now + moment};
    const auto kept = Kept().find(id);
    if (kept != Kept().end() && kept->second.listing && now < kept->second.end &&
        // It may have followed another change of ours meanwhile.
        (kept->second.time == timeBefore || kept->second.time == next.time)) {
        next.listing = std::move(kept->second.listing);
        next.end = std::min(next.end, kept->second.end);
        Correct(next.listing, path);
    }
    Keep(id, std::move(next));
}

}  // namespace

std::shared_ptr<const Listing> GetListing(const std::string& directory, const struct stat& state) {
    const DirectoryId id(state.st_dev, state.st_ino);
    const DirectoryTime time = GetTime(state);
    const int64_t now = GetNow();
    int64_t end = FindEnd(time, now);
    uint64_t changes;
    {
        const std::lock_guard lock(guard);
        changes = ownChanges;
        const auto kept = Kept().find(id);
        if (kept != Kept().end()) {
            const bool isCurrent = kept->second.time == time;
            if (isCurrent && kept->second.listing && now < kept->second.end) return kept->second.listing;
            // Right after a change of our own, too.
            if (isCurrent && kept->second.end != never) end = std::max(end, now + moment);
            Kept().erase(kept);
        }
    }
    auto listing = ReadListing(directory);
    if (listing && end > now) {
        const std::lock_guard lock(guard);
        // What we have changed meanwhile may be missing.
        if (ownChanges == changes) Keep(id, {time, listing, end});
    }
    return listing;
}

uint64_t CountOwnChanges() {
    const std::lock_guard lock(guard);
    return ownChanges;
}

OwnChange::OwnChange(const std::string& path)
    : path(path, 0, path.find_last_not_of('/') + 1), timeBefore(GetTime(GetParent(path))) {}

OwnChange::~OwnChange() {
    // The caller still wants to know why it failed.
    const int error = errno;
    FollowChange(path, timeBefore);
    errno = error;
}

bool DirectoryWatch::HasChanged(const std::vector<std::string>& directories) {
    const int64_t now = GetNow();
    std::vector<std::pair<std::string, DirectoryTime>> found;
    int64_t foundEnd = never;
    for (const std::string& directory : directories) {
        const DirectoryTime time = GetTime(ResolvePath(directory));
        found.emplace_back(directory, time);
        foundEnd = std::min(foundEnd, FindEnd(time, now));
    }
    const bool isSame = found == known && now < end;
    known = std::move(found);
    end = foundEnd;
    return !isSame;
}

std::string GetParent(const std::string& path) {
    return path.substr(0, path.find_last_of('/', path.find_last_not_of('/')) + 1);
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
