#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>

// What has come from other users into a directory, and is there or was taken from there.
//
// A file comes again when the line broke, or the game ended, before its sender or the server could learn that it has
// arrived. A creature must not be there twice, whatever way it has come. Other files may be equal: they are the same
// when their names end with the same number, that of the server.
class ArrivedFiles {
  public:
    // Knows at once what a program that was killed could not save.
    explicit ArrivedFiles(std::string directory);

    // The ending is that of the name under which the file would be added; empty when the server gives no number.
    bool Has(std::string_view content, std::string_view ending) const;
    bool HasRoomFor(size_t size);
    // False when it cannot be written: nothing has changed then.
    bool Add(const std::string& path, std::string_view content);
    // Before the server learns what has arrived.
    void Save();

  private:
    struct Entry {
        std::string fingerprint;
        std::string fileName;
    };

    void Remember(const std::string& fileName, std::string_view content);

    std::string directory;
    std::deque<Entry> entries;  // the oldest one first
    bool isSaved = true;
    int64_t size = 0;  // of all that lies in the directory, as far as it is known
};
