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
// For changes of our own: on some file systems the time of the directory is too coarse to show them.
void ForgetListing(const std::string& directory);
// How often that has happened.
uint64_t CountOwnChanges();

// For thousands of files in one directory that are replaced while others are looked up: each replacement changes the
// time of the directory but none of its names, and would have the listing read anew. An object made before and told
// afterwards keeps it. What another program changes in the same moment is seen within a second.
class ListingKeeper {
  public:
    explicit ListingKeeper(std::string directory);
    void Keep();

  private:
    std::string directory;
    std::shared_ptr<const Listing> listing;
    int64_t end;
    uint64_t changes = 0;
};

// For whoever keeps what he has found in some directories.
class DirectoryWatch {
  public:
    // May names have come or gone since the last call? Always true at first, and when other directories are given.
    bool HasChanged(const std::vector<std::string>& directories);

  private:
    std::vector<std::pair<std::string, int64_t>> known;  // with the times of their last changes
};

// A name in UTF-8, with the letters of Windows-1252 in upper case.
std::string UpperCase(std::string_view name);
const ListedEntry* FindIgnoringCase(const Listing& listing, std::string_view name);

}  // namespace platform
