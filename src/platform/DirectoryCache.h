#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Listings of directories, kept as long as the directory does not change. With them the file of a name whose letter
// case differs is found without reading the directory again.
namespace platform {

struct ListedEntry {
    std::string key;  // the name in upper case
    std::string name;
    enum Kind : char { File, Directory, Unknown } kind;  // Unknown: a link, or a file system that does not say
};

// Sorted by key, then by name.
using Listing = std::vector<ListedEntry>;

// Names of files that are still being written begin with this; no listing shows them.
constexpr std::string_view unfinishedPrefix = ".lantern-unfinished-";

// Null when the directory cannot be read. The state is what the system has just told of it.
std::shared_ptr<const Listing> GetListing(const std::string& directory, const struct stat& state);
// When a directory was changed last, in nanoseconds; 0 when there is none. Names that come or go change both times. The
// first one can be set at will; the second one also tells of new permissions.
struct DirectoryTime {
    bool operator==(const DirectoryTime&) const = default;

    int64_t written = 0;
    int64_t changed = 0;
};

// How many changes of our own have been made in directories.
uint64_t CountOwnChanges();

// Lives while we make, replace, move or delete the thing: afterwards the kept listing of its directory is corrected
// instead of read anew. What another program changes there in the same moment is seen a moment later.
class OwnChange {
  public:
    explicit OwnChange(const std::string& path);
    ~OwnChange();
    OwnChange(const OwnChange&) = delete;
    OwnChange& operator=(const OwnChange&) = delete;

  private:
    const std::string path;
    const DirectoryTime timeBefore;
};

// For whoever keeps what he has found in some directories.
class DirectoryWatch {
  public:
    // May names have come or gone since the last call? Always true at first, and when other directories are given.
    bool HasChanged(const std::vector<std::string>& directories);

  private:
    std::vector<std::pair<std::string, DirectoryTime>> known;
    int64_t end = 0;  // then nothing is known any more
};

// The directory that the thing lies in, with a separator at the end; empty for the current one.
std::string GetParent(const std::string& path);
// A name in UTF-8, with the letters of Windows-1252 in upper case.
std::string UpperCase(std::string_view name);
const ListedEntry* FindIgnoringCase(const Listing& listing, std::string_view name);

}  // namespace platform
