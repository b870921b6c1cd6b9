#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/pray/TagBlock.h"
#include "platform/Files.h"

// The content of a chunk. It stays valid for its holder whatever happens to the package.
using PrayChunkPtr = std::shared_ptr<const std::string>;

// Knows the packages in some directories, and finds their chunks by name. Several packages may hold a chunk of the same
// name: one in the preferred directory counts, else the one whose path sorts last, unless the caller prefers another.
// What strangers have sent counts only where nobody else has a chunk of that name.
//
// Packages come from strangers. One that is broken is set aside when it is met. They also change while the game runs:
// then the manager looks again what they hold before it reads from them.
class PrayManager {
  public:
    PrayManager() = default;
    PrayManager(PrayManager&&) = default;  // no copies: lists of names point into the index

    // --- What is scanned; takes effect with the next Refresh ---

    std::string language;
    std::vector<std::string> resourceDirectories;
    std::string preferredDirectory;  // one of them, or none
    std::string strangersDirectory;  // one of them, or none
    // Without the dot. Forgets the chunks that are loaded.
    void SetFileExtensions(std::vector<std::string> extensions);

    // Scans again when a package has come, gone or changed. Chunks that were written since are found only then.
    void Refresh();

    // --- Chunks by name ---

    // Throws a PrayException when there is no such chunk, or it cannot be read. A package that does not hold the chunk
    // is no error as parentFile. Names that the manager has given before may be gone afterwards.
    PrayChunkPtr GetChunk(std::string_view name, std::string_view parentFile = {});
    // The same for a chunk that consists of tags.
    StringIntGroup GetTags(std::string_view name, std::string_view parentFile = {});
    // The package that holds the chunk. Throws a PrayException when there is none.
    const std::string& GetChunkParentFile(std::string_view name) const;
    // Empty when there is no such chunk.
    std::string GetChunkType(std::string_view name) const;
    // In ascending order. Valid until the next refresh.
    std::span<const std::string_view> GetChunkNamesOfType(std::string_view type) const;

    // For whoever is about to read chunks that belong together, or to delete a package: the one that holds the chunk
    // may have changed since the last refresh.
    void UpdatePackageOf(std::string_view name);

    enum ChunkState : int32_t { Missing = 0, Loaded = 1, StoredPlain = 2, StoredCompressed = 3 };
    ChunkState CheckChunk(std::string_view name) const;

    // In bytes before compression: what the game allows in packages with that ending.
    static int64_t GetLargestChunk(const std::string& fileName);

    // For what a scan would set a package aside that gets the other path; empty when it would take it.
    static std::string FindViolation(const std::string& path, const std::string& futurePath);

    // Forgets the loaded chunks that nobody holds, or all of them. The manager does the former itself at times.
    void CollectCache(bool force);

    // --- Writing ---

    // Appends a chunk to a package, or makes the package. Throws a PrayException when the manager knows a chunk of that
    // name, or the file is no package or cannot be written; it is then as it was.
    void AddChunkToFile(const std::string& name, const std::string& type, const std::string& fileName,
                        std::string_view data);
    // The same, whatever the manager knows: for chunks that several packages may have.
    static void AppendChunk(const std::string& name, const std::string& type, const std::string& fileName,
                            std::string_view data);

  private:
    enum class Rank : int8_t { OfStrangers, Usual, Preferred };
    // Sorted, the last file counts most.
    struct FileStamp {
        Rank rank = Rank::Usual;
        std::string path;
        int64_t size = -1;  // of one that could not be opened
        int64_t writeTime = 0;
        auto operator<=>(const FileStamp&) const = default;
    };
    struct ChunkEntry {
        std::string path;
        platform::FileInfo file;  // when it was scanned
        int64_t headerOffset;
        uint32_t flags;
        std::string type;
    };
    using ChunkKey = std::pair<std::string, int64_t>;  // path and offset of the header
    // Nothing when all types are allowed.
    using AllowedTypes = std::optional<std::vector<std::string>>;

    static AllowedTypes FindAllowedTypes(const std::string& extension);
    Rank GetRank(std::string_view path) const;
    void Rescan(std::vector<FileStamp> files);
    void ScanAgain(const std::string& path);
    void IndexFile(FileStamp& stamp);
    const ChunkEntry* FindChunk(std::string_view name) const;

    std::vector<std::string> fileExtensions;
    std::vector<FileStamp> fileStamps;                 // of the last scan
    std::map<std::string, AllowedTypes> allowedTypes;  // that it has met, by extension
    std::map<ChunkKey, PrayChunkPtr> chunkCache;
    // Since it was last collected.
    size_t bytesLoaded = 0;
    std::map<std::string, std::vector<ChunkEntry>, std::less<>> chunkIndex;  // by name; the last one counts
    // The same names by type; empty until somebody asks after a scan.
    mutable std::map<std::string, std::vector<std::string_view>, std::less<>> namesByType;
};

// The packages of the game and its user.
PrayManager& GetPrayManager();
