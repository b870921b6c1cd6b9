#pragma once

#include <filesystem>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/TextEncoding.h"

// The folder that a game is made into. It knows which files are older than what they are made from, and keeps a list of
// all that it holds, so that files whose sources are gone go too.
class MadeFolder {
  public:
    using Path = std::filesystem::path;

    // Files older than the program are made again as well: it may make them differently now.
    MadeFolder(Path folder, const Path& program);

    // The file belongs to the game, and to one source only. True when it has to be written anew.
    bool Needs(const std::string& name, const std::vector<Path>& sources);
    void Write(const std::string& name, std::string_view bytes);
    // For files that are written by a writer of the engine.
    void CountWritten() { ++writtenCount; }
    // Removes what no source stands for any more, and writes the list.
    void Finish();

    Path operator/(const std::string& name) const { return folder / name; }
    size_t GetWrittenCount() const { return writtenCount; }

  private:
    Path folder;
    std::filesystem::file_time_type programTime;
    std::set<std::string> names;
    size_t writtenCount = 0;
};

// What is wrong with a source, for its author to read: the file, and where known the line.
class SourceError : public std::runtime_error {
  public:
    SourceError(const std::filesystem::path& file, const std::string& text)
        : std::runtime_error(file.string() + ": " + platform::EnsureUtf8(text)) {}
    SourceError(const std::filesystem::path& file, int line, const std::string& text)
        : std::runtime_error(file.string() + ":" + std::to_string(line) + ": " + platform::EnsureUtf8(text)) {}
};
