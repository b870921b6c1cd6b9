#pragma once

#include <filesystem>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/TextEncoding.h"

// The folder that a game is made into. It knows which files are older than what they are made from, and keeps a list of
// all that it holds, so that files whose sources are gone go too.
//
// New files wait in a folder of their own until all of them are there: a mistake in one source must not leave half a
// new game, least of all under one that is running.
class MadeFolder {
  public:
    using Path = std::filesystem::path;

    // The list: one name a line. "run" reads it too.
    static constexpr const char* ListName = "made-files.txt";

    // Files older than the program are made again as well: it may make them differently now.
    MadeFolder(Path folder, const Path& program);

    // The file belongs to the game, and to one source only: the first one, and there to the line if it has one. True
    // when it has to be written anew.
    bool Needs(const std::string& name, const std::vector<Path>& sources, int line = 0);
    void Write(const std::string& name, std::string_view bytes);
    // As the folder has it now; empty for none.
    std::string Read(const std::string& name) const;
    // Where a writer of the engine puts the file.
    Path GetPathForWriting(const std::string& name) const;
    // Gives the number of new files.
    size_t PutInPlace() const;
    // Removes what no source stands for any more, and writes the list.
    void RemoveOthers() const;

  private:
    // As the game finds its files. It reads all folders of scripts, also two with the same letters.
    struct IgnoringCase {
        bool operator()(const std::string& left, const std::string& right) const;
    };

    // The folder may have come from anybody: neither its list nor links in it lead to files elsewhere.
    bool Holds(const Path& path) const;
    void CheckWay(const std::string& name) const;
    void Remove(const std::string& name) const;

    Path folder;
    Path unfinished;
    std::filesystem::file_time_type programTime;
    std::map<std::string, Path, IgnoringCase> sourcesByName;
};

// What is wrong with a source, for its author to read: the file, and where known the line.
class SourceError : public std::runtime_error {
  public:
    SourceError(const std::filesystem::path& file, const std::string& text)
        : std::runtime_error(file.string() + ": " + platform::EnsureUtf8(text)) {}
    // Line 0 is none.
    SourceError(const std::filesystem::path& file, int line, const std::string& text)
        : std::runtime_error(file.string() + (line > 0 ? ":" + std::to_string(line) : "") + ": " +
                             platform::EnsureUtf8(text)) {}
};
