/*
 * Turns a file name and its kind into a path by looking where the file lies. The places are the
 * kind's writable main directory, the matching folder of a world, and the installed directories.
 * Whether a file belongs to the world is kept in inOwnPlace, which the constructor and Read set by
 * a search on disk and which then steers the other lookups. Names of a negative category are used
 * as paths unchanged, and names that lead out of their directory are refused. The listing
 * functions at the end share one helper.
 */
#include "persistence/FilePath.h"

#include <strings.h>

#include "common/FileNames.h"
#include "persistence/MissingFolders.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "platform/KnownFiles.h"

FilePath::FilePath(std::string fileName, int32_t kind, bool forceOwnPlace)
    : name(std::move(fileName)), category(kind), inOwnPlace(forceOwnPlace), isForced(forceOwnPlace) {
    std::string ignored;
    // The search is made once: a file that appears or vanishes later does not change the flag.
    if (!forceOwnPlace) inOwnPlace = Find(ignored, false);
}

bool FilePath::IsSafe() const {
    return category < 0 || !LeadsOut(name);
}

// Leaves directory + name in path when nothing is found, and the callers use that as the place for
// a missing file.
bool FilePath::FindIn(const std::string& directory, std::string& path) const {
    path = directory + name;
    if (platform::Exists(path)) return true;
    // A picture may lie there in another format.
    const size_t dot = name.rfind('.');
    if (category != ImagesDirectory || dot == std::string::npos) return false;
    // The first that exists wins: a missing "tree.blk" may be answered with "tree.c16", then
    // "tree.s32", then "tree.bmp".
    for (const char* extension : {"c16", "s32", "bmp"}) {
        const std::string other = directory + name.substr(0, dot + 1) + extension;
        if (!platform::Exists(other)) continue;
        path = other;
        return true;
    }
    return false;
}

// A copy in the writable main directory hides the world's, and the result is then false. With
// create the world's folder may be made, but not the file.
bool FilePath::Find(std::string& path, bool create) const {
    path = category < 0 ? name : "";
    if (category < 0) return platform::Exists(path);
    if (name.empty() || !IsSafe()) return false;
    if (FindIn(DirectoryManager::GetMainDirectory(category, true), path)) return true;
    std::string directory;
    if (DirectoryManager::GetWorldDirectoryVersion(category, directory, create)) return FindIn(directory, path);
    path = directory + name;
    return false;
}

void FilePath::GetFullPath(std::string& path) const {
    path.clear();
    if (!IsSafe()) return;
    if (category < 0) {
        path = name;
        return;
    }
    if (inOwnPlace) {
        // The result is not needed, as Find fills in a path for a missing file too.
        Find(path, false);
        return;
    }
    const std::string own = DirectoryManager::GetMainDirectory(category, true);
    if (FindIn(own, path) || FindIn(DirectoryManager::GetMainDirectory(category), path)) return;
    // Goes through all entries from 0 on, so lower numbers hide higher ones.
    for (int32_t entry = 0; entry < DirectoryManager::GetDirectoryCount(category); ++entry)
        if (FindIn(DirectoryManager::GetDirectory(category, entry, false), path)) return;
    // Found nowhere: the path is where a new file would go.
    path = own + name;
}

std::string FilePath::GetFullPath() const {
    std::string path;
    GetFullPath(path);
    return path;
}

std::string FilePath::GetPathForNewFile() const {
    if (!IsSafe()) return {};
    if (category < 0) return name;
    std::string directory = DirectoryManager::GetMainDirectory(category, true);
    std::string found;
    // The world's folder is used when it was forced, or when the flag is set and the writable main
    // directory has no such file.
    if (isForced || (inOwnPlace && !FindIn(directory, found)))
        DirectoryManager::GetWorldDirectoryVersion(category, directory, true);
    return directory + name;
}

std::string FilePath::GetPathForUpdate() const {
    const bool isSplit = category >= 0 && !DirectoryManager::GetUserDirectory(category).empty();
    // The installed file is left alone: the path is in the writable directory, where GetFullPath
    // looks first.
    if (isSplit && !inOwnPlace) return GetPathForNewFile();
    const std::string present = GetFullPath();
    // A file of that name may lie there for another purpose.
    return category >= 0 && !present.empty() && IsAmongSettings(present)
               ? DirectoryManager::GetMainDirectory(category, true) + name
               : present;
}

bool FilePath::Exists() const {
    const std::string path = GetFullPath();
    return !path.empty() && platform::Exists(path);
}

// Asks about the world alone and creates nothing. A copy in the main directory does not matter
// here.
std::string FilePath::GetPathInWorld() const {
    std::string directory, path;
    if (category < 0 || name.empty() || !IsSafe() ||
        !DirectoryManager::GetWorldDirectoryVersion(category, directory, false) || !FindIn(directory, path))
        return {};
    return path;
}

// The flag for the place is copied without a new search.
FilePath FilePath::InLowerCase() const {
    FilePath lower = *this;
    ToLowerInPlace(lower.name);
    return lower;
}

bool FilePath::operator==(const FilePath& other) const {
    // strcasecmp stops at a zero byte, so the sizes are compared as well. Where the file lies
    // plays no part.
    return category == other.category && name.size() == other.name.size() &&
           strcasecmp(name.c_str(), other.name.c_str()) == 0;
}

void FilePath::Write(QuillarksArchive& archive) const {
    archive.CountFileName();
    archive.Write(category);
    archive.Write(name);
    archive.Write(inOwnPlace);
}

void FilePath::Read(QuillarksArchive& archive) {
    archive.CountFileName();
    archive.Read(category);
    archive.Read(name);
    // The stored flag must still be read, or whatever follows in the archive would be read from
    // the wrong position.
    archive.Get<bool>();
    // Archives come from anybody: a name in them is never a path of its own.
    if (category < 0 || category >= DirectoryKindCount) category = MainDirectory;
    // What counts is where the file lies on this machine.
    std::string ignored;
    inOwnPlace = Find(ignored, false);
}

static bool List(const std::string& directory, std::vector<std::string>& names, const std::string& pattern,
                 bool directories) {
    const auto entries = platform::ListDirectory(directory, pattern);
    // The directory itself matches "*".
    if (!entries || (entries->empty() && pattern != "*")) return false;
    // Names are added to what the caller's list already holds. Directories that begin with a dot
    // are left out, "." and ".." among them.
    for (const platform::DirectoryEntry& entry : *entries)
        if (entry.isDirectory == directories && !(directories && entry.name[0] == '.')) names.push_back(entry.name);
    return true;
}

bool ListFilesInDirectory(const std::string& directory, std::vector<std::string>& names, const std::string& pattern) {
    return List(directory, names, pattern, false);
}

bool ListSubdirectories(const std::string& directory, std::vector<std::string>& names) {
    return List(directory, names, "*", true);
}
