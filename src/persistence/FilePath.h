#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "persistence/DirectoryManager.h"

class QuillarksArchive;

// A file of the game by its name and kind; finds out where it really lies: with the user, with the world, or installed.
class FilePath {
  public:
    FilePath() = default;
    FilePath(std::string name, int32_t category, bool forceOwnPlace = false);

    // In the user's directory, then in the current world's own. With create, a missing world directory is made.
    bool Find(std::string& path, bool create) const;
    // Where the file is. A name that would leave its directory gives an empty path. Up to a dozen look-ups: not for the
    // frame loop.
    void GetFullPath(std::string& path) const;
    std::string GetFullPath() const;
    // Where a new file of exactly this name belongs. For every writer on behalf of a script.
    std::string GetPathForNewFile() const;
    bool Exists() const;

    const std::string& GetName() const { return name; }
    int32_t GetCategory() const { return category; }
    bool IsInOwnPlace() const { return inOwnPlace; }
    // Letter case of the name is ignored.
    bool operator==(const FilePath& other) const;

    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);

  private:
    bool IsSafe() const;

    std::string name;
    int32_t category = NoDirectory;
    bool inOwnPlace = false;
};

// Names of the files that match the pattern; false when nothing matched.
bool ListFilesInDirectory(const std::string& directory, std::vector<std::string>& names, const std::string& pattern);
// Names of the subdirectories that do not begin with a dot.
bool ListSubdirectories(const std::string& directory, std::vector<std::string>& names);
