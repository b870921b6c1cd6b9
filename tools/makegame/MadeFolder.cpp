/*
 * Keeps the folder of a game in step with its sources. Needs claims a name for its source and
 * compares times, Write puts new files into the unfinished folder, PutInPlace moves them over, and
 * RemoveOthers deletes what the last list names but nobody claimed this time. All of them share
 * sourcesByName, so every file that should stay must be claimed before RemoveOthers, even if it is
 * not written anew.
 */
#include "tools/makegame/MadeFolder.h"

#include <sys/stat.h>

#include <algorithm>
#include <chrono>
#include <sstream>

#include "platform/DirectoryCache.h"
#include "platform/Files.h"

namespace fs = std::filesystem;

// When the file was written or came here under this name: an older one that takes its place keeps the time when it was
// written.
static fs::file_time_type GetTimeOfChange(const fs::path& source) {
    struct stat status;
    if (stat(source.c_str(), &status) != 0) throw SourceError(source, "cannot be read");
    // Takes the time of the last change of status, which a rename or copy renews, and brings it to
    // the clock of last_write_time so that the two can be compared.
    const auto time = std::chrono::seconds(status.st_ctim.tv_sec) + std::chrono::nanoseconds(status.st_ctim.tv_nsec);
    return std::chrono::file_clock::from_sys(std::chrono::sys_time<std::chrono::nanoseconds>(time));
}

bool MadeFolder::IgnoringCase::operator()(const std::string& left, const std::string& right) const {
    const auto getKey = [](const Path& name) {
        // Only the name of the file ignores case: "Genetics/Cat.gen" equals "Genetics/CAT.gen",
        // but not "genetics/Cat.gen".
        return std::pair(name.parent_path(), platform::UpperCase(name.filename().string()));
    };
    return getKey(left) < getKey(right);
}

MadeFolder::MadeFolder(Path folder, const Path& program)
    : folder(std::move(folder)), unfinished(this->folder / ".unfinished") {
    // From here on the folder is reached through "this", as the parameter of the same name has
    // been moved from.
    programTime = fs::last_write_time(program);
    fs::create_directories(this->folder);
    // An earlier try may have made the same files of other sources.
    if (Holds(unfinished)) fs::remove_all(unfinished);
}

bool MadeFolder::Needs(const std::string& name, const std::vector<Path>& sources, int line) {
    // The claim stays even when the answer is false, which keeps an unchanged file from being
    // removed.
    const auto [first, isNew] = sourcesByName.emplace(name, sources.front());
    if (!isNew)
        throw SourceError(sources.front(), line,
                          first->second == sources.front()
                              ? name + " is made twice"
                              : first->second.string() + " makes " + first->first + " already");
    CheckWay(name);
    std::error_code missing;
    const auto time = fs::last_write_time(folder / name, missing);
    // The clock of files stands still for milliseconds: what has the same time may be newer.
    return missing || time < programTime ||
           std::ranges::any_of(sources, [&](const Path& source) { return GetTimeOfChange(source) >= time; });
}

void MadeFolder::Write(const std::string& name, std::string_view bytes) {
    const Path file = GetPathForWriting(name);
    if (!platform::WriteWholeFile(file.string(), bytes, platform::Flush::Later))
        throw SourceError(file, "cannot be written");
    // Changes nothing if Needs has claimed the name. Otherwise the file is claimed without a
    // source, so that it is moved and listed too.
    sourcesByName.emplace(name, Path());
}

std::string MadeFolder::Read(const std::string& name) const {
    const Path file = folder / name;
    return Holds(file) ? platform::ReadWholeFile(file.string()).value_or("") : "";
}

fs::path MadeFolder::GetPathForWriting(const std::string& name) const {
    CheckWay(name);
    const Path file = unfinished / name;
    fs::create_directories(file.parent_path());
    return file;
}

size_t MadeFolder::PutInPlace() const {
    size_t newCount = 0;
    for (const auto& [name, source] : sourcesByName) {
        // Files that were up to date have nothing waiting here.
        if (!fs::exists(unfinished / name)) continue;
        fs::create_directories((folder / name).parent_path());
        fs::rename(unfinished / name, folder / name);
        ++newCount;
    }
    fs::remove_all(unfinished);
    return newCount;
}

void MadeFolder::RemoveOthers() const {
    const std::string list = (folder / ListName).string();
    std::istringstream old(platform::ReadWholeFile(list).value_or(""));
    // A name that differs only in case is found in the map but goes as well, since the file now
    // has another spelling.
    for (std::string name; std::getline(old, name);)
        if (const auto made = sourcesByName.find(name); made == sourcesByName.end() || made->first != name)
            Remove(name);
    std::string text;
    for (const auto& [name, source] : sourcesByName) text += name + "\n";
    if (text != old.str() && !platform::WriteWholeFile(list, text, platform::Flush::Later))
        throw SourceError(list, "cannot be written");
}

bool MadeFolder::Holds(const Path& path) const {
    return platform::IsInside(path.string(), folder.string());
}

void MadeFolder::CheckWay(const std::string& name) const {
    for (const Path& file : {folder / name, unfinished / name})
        if (!Holds(file.parent_path()))
            throw SourceError(file.parent_path(), "a link leads out of the folder of the game");
}

// With the folders that nothing is left in.
void MadeFolder::Remove(const std::string& name) const {
    Path path = folder / name;
    if (!Holds(path.parent_path())) return;
    // Climbs from the file to its parents until a folder is not empty or the game's own is
    // reached. A file already gone is no error, so its empty folders still go.
    for (std::error_code isFull; path != folder && !isFull; path = path.parent_path()) fs::remove(path, isFull);
}
