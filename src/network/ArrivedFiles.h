#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What has come from other users into a directory, and is there or was taken from there.
//
// A file comes again when the line broke before its sender, or the server, could learn that it has arrived. For most of
// them that does no harm, but a creature must not be there twice.
class ArrivedFiles {
  public:
    explicit ArrivedFiles(std::string directory);

    bool HasCreature(std::string_view package) const;
    // Of all that lies in the directory.
    int64_t GetSize() const;
    // False when it cannot be written: nothing has changed then.
    bool Add(const std::string& path, std::string_view content);

  private:
    struct Entry {
        std::string fingerprint;
        std::string fileName;
    };

    void Remember(const std::string& fileName, std::string_view content);

    std::string directory;
    std::vector<Entry> entries;  // the oldest one first
};
