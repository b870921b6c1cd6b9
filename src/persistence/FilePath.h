#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "persistence/DirectoryManager.h"

class QuillarksArchive;

// A file of the game by its name and kind; finds out where it really lies: with the user, with the world, or installed.
//
// Names come from scripts and archives. One that would lead out of its directory names no file: its paths are empty.
class FilePath {
  public:
    FilePath() = default;
    // A file that belongs to the current world is forced into its own place; of others it is found out.
    FilePath(std::string name, int32_t category, bool forceOwnPlace = false);

    // The file's own places: the user's directory, then the current world's. With create, a missing world directory is
    // made. The path is that of the file, or the last one looked at.
    bool Find(std::string& path, bool create) const;
    // Where the file is. Up to a dozen look-ups: not for the frame loop.
    void GetFullPath(std::string& path) const;
    std::string GetFullPath() const;
    // Where a new file of exactly this name belongs: over the one in its own places, or with the user. What was forced
    // into its own place goes to the current world. For every writer on behalf of a script.
    std::string GetPathForNewFile() const;
    // Where a newer content of the file belongs: over the present one. In a split installation the game's own files
    // stay as they are, and the user gets one that hides them.
    std::string GetPathForUpdate() const;
    bool Exists() const;
    // Of the copy that the current world keeps for itself, whatever lies in the places before it. Empty when there is
    // none.
    std::string GetPathInWorld() const;

    // The same file: letter case never matters. For names that are kept and compared.
    FilePath InLowerCase() const;

    const std::string& GetName() const { return name; }
    int32_t GetCategory() const { return category; }
    // By name, in any letter case, and kind: where the file lies may change.
    bool operator==(const FilePath& other) const;

    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);

  private:
    bool IsSafe() const;
    // True when the directory has the file; the path is then that of the file.
    bool FindIn(const std::string& directory, std::string& path) const;

    std::string name;
    int32_t category = MainDirectory;
    bool inOwnPlace = false;
    bool isForced = false;
};

// Names of the files that match the pattern, added to the list; false when nothing matched.
bool ListFilesInDirectory(const std::string& directory, std::vector<std::string>& names, const std::string& pattern);
// Names of the subdirectories that do not begin with a dot.
bool ListSubdirectories(const std::string& directory, std::vector<std::string>& names);
