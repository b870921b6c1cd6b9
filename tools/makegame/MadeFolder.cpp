#include "tools/makegame/MadeFolder.h"

#include <algorithm>
#include <sstream>

#include "platform/Files.h"

namespace fs = std::filesystem;

namespace {

// "run" reads it too: one name a line.
constexpr const char* listName = "made-files.txt";

}  // namespace

MadeFolder::MadeFolder(Path folder, const Path& program) : folder(std::move(folder)) {
    programTime = fs::last_write_time(program);
    fs::create_directories(this->folder);
}

bool MadeFolder::Needs(const std::string& name, const std::vector<Path>& sources) {
    if (!names.insert(name).second) throw SourceError(sources.front(), "another source makes " + name + " already");
    std::error_code missing;
    const auto time = fs::last_write_time(folder / name, missing);
    // The clock of files stands still for milliseconds: what has the same time may be newer.
    return missing || time < programTime ||
           std::ranges::any_of(sources, [&](const Path& source) { return fs::last_write_time(source) >= time; });
}

void MadeFolder::Write(const std::string& name, std::string_view bytes) {
    const Path file = folder / name;
    fs::create_directories(file.parent_path());
    if (!platform::WriteWholeFile(file.string(), bytes, platform::Flush::Later))
        throw SourceError(file, "cannot be written");
    names.insert(name);
    ++writtenCount;
}

void MadeFolder::Finish() {
    const std::string list = (folder / listName).string();
    std::istringstream old(platform::ReadWholeFile(list).value_or(""));
    for (std::string name; std::getline(old, name);)
        if (!names.contains(name)) fs::remove(folder / name);
    std::string text;
    for (const std::string& name : names) text += name + "\n";
    if (text != old.str() && !platform::WriteWholeFile(list, text, platform::Flush::Later))
        throw SourceError(list, "cannot be written");
}
