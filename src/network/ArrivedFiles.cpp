/*
 * Remembers which files have arrived, by a hash of their content, so that a second arrival is
 * known even after the file has been taken away. The constructor reads the list from the directory
 * and adds files written since the list was. Add writes a file and remembers it in memory; the
 * list reaches the disk only with Save. HasRoomFor is to be asked before Add, which does not check
 * the limit itself.
 */
#include "network/ArrivedFiles.h"

#include <sodium.h>

#include <algorithm>
#include <sstream>
#include <utility>

#include "common/pray/PrayFile.h"
#include "platform/Files.h"

namespace {

constexpr const char* listName = "arrived.txt";
// Nobody sends a file again for ever. But a slow server may learn only much later what has arrived.
constexpr size_t longestList = 10'000;
// Files come from anybody, and the disk is not theirs to fill.
constexpr int64_t fullInbox = 100 * 1024 * 1024;

std::string GetFingerprint(std::string_view content) {
    unsigned char hash[16];
    char text[2 * sizeof hash + 1];
    crypto_generichash(hash, sizeof hash, reinterpret_cast<const unsigned char*>(content.data()), content.size(),
                       nullptr, 0);
    // Two digits for each of the 16 bytes and a closing zero make 33 characters.
    return sodium_bin2hex(text, sizeof text, hash, sizeof hash);
}

bool HoldsCreature(std::string_view package) {
    if (!package.starts_with(prayMagic)) return false;
    package.remove_prefix(prayMagic.size());
    PrayChunkHeader::Bytes bytes;
    while (package.size() >= bytes.size()) {
        std::copy_n(package.begin(), bytes.size(), bytes.begin());
        package.remove_prefix(bytes.size());
        const PrayChunkHeader header = PrayChunkHeader::Decode(bytes);
        if (header.type == "CREA") return true;
        // The size comes from the package itself: a negative one, or one beyond what is left, ends
        // the walk before anything is skipped.
        if (header.storedSize < 0 || size_t(header.storedSize) > package.size()) return false;
        package.remove_prefix(size_t(header.storedSize));
    }
    return false;
}

int64_t GetSizeOfFiles(const std::string& directory) {
    int64_t size = 0;
    const auto files = platform::ListDirectory(directory, "*");
    if (!files) return 0;
    for (const platform::DirectoryEntry& file : *files)
        if (const auto info = platform::GetFileInfo(directory + file.name); info && !info->isDirectory)
            size += info->size;
    return size;
}

}  // namespace

ArrivedFiles::ArrivedFiles(std::string directoryPath)
    : directory(std::move(directoryPath)), size(GetSizeOfFiles(directory)) {
    std::istringstream list(platform::ReadWholeFile(directory + listName).value_or(""));
    Entry entry;
    while (list >> entry.fingerprint && std::getline(list >> std::ws, entry.fileName)) entries.push_back(entry);
    // The program may have been killed when a file was there, and not yet in the list.
    const auto listInfo = platform::GetFileInfo(directory + listName);
    const auto files = platform::ListDirectory(directory, "*.warp");
    if (!files) return;
    for (const platform::DirectoryEntry& file : *files) {
        const auto info = platform::GetFileInfo(directory + file.name);
        // An equal time counts as new, since a file may be written at the same moment as the list.
        // Names that are listed already drop out in the next step.
        const bool isNew = info && (!listInfo || info->writeTime >= listInfo->writeTime);
        if (!isNew || std::ranges::find(entries, file.name, &Entry::fileName) != entries.end()) continue;
        if (const auto content = platform::ReadWholeFile(directory + file.name)) Remember(file.name, *content);
    }
    Save();
}

bool ArrivedFiles::Has(std::string_view content, std::string_view ending) const {
    const bool isCreature = HoldsCreature(content);
    // Without an ending to compare, only packages that hold a creature can be known.
    if (!isCreature && ending.empty()) return false;
    const std::string fingerprint = GetFingerprint(content);
    return std::ranges::any_of(entries, [&](const Entry& entry) {
        return entry.fingerprint == fingerprint && (isCreature || entry.fileName.ends_with(ending));
    });
}

// The sum kept in memory grows with each Add and does not notice files that go, so the directory
// is measured anew when the sum seems too large.
bool ArrivedFiles::HasRoomFor(size_t count) {
    // The game takes files away.
    if (size + int64_t(count) > fullInbox) size = GetSizeOfFiles(directory);
    return size + int64_t(count) <= fullInbox;
}

bool ArrivedFiles::Add(const std::string& path, std::string_view content) {
    // Waits for the disk: the list must not know a creature that is lost when the power fails.
    if (!platform::WriteWholeFile(path, content)) return false;
    size += int64_t(content.size());
    // The path must begin with the directory, as the rest of it is taken for the name.
    Remember(path.substr(directory.size()), content);
    return true;
}

void ArrivedFiles::Save() {
    // Sets the mark and looks at its old value: with nothing remembered since the last call, no
    // list is written.
    if (std::exchange(isSaved, true)) return;
    std::string list;
    for (const Entry& entry : entries) list += entry.fingerprint + " " + entry.fileName + "\n";
    platform::WriteWholeFile(directory + listName, list, platform::Flush::Later);
}

void ArrivedFiles::Remember(const std::string& fileName, std::string_view content) {
    // The oldest entry goes first; its file would count as unknown if it came again.
    if (entries.size() >= longestList) entries.pop_front();
    entries.push_back({GetFingerprint(content), fileName});
    isSaved = false;
}
