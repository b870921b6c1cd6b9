#include <algorithm>
#include <set>

#include "common/Catalogue.h"
#include "common/FileNames.h"
#include "common/LocalisedFiles.h"
#include "common/pray/PrayFile.h"
#include "common/pray/PrayManager.h"
#include "platform/Files.h"

// Keeps the index of all chunks true to what lies in the directories.

namespace {

constexpr const char* brokenPackage = "Incoming pray file fails basic checks";

// How far a chunk goes beyond what data of its length usually unpack to. One that no stream can grow to is damaged, and
// refused when somebody reads it.
int64_t GetExcess(const PrayChunkHeader& header, int64_t usualGrowth) {
    const int64_t stored = header.storedSize, unpacked = header.uncompressedSize;
    const bool isPossible = header.IsCompressed() && unpacked <= stored * PrayChunkHeader::MostGrowth + 64;
    return isPossible ? std::max<int64_t>(unpacked - stored * usualGrowth, 0) : 0;
}

// All but files and the parts of creatures may hold scripts: these shrink less, and take the game much longer. Authors
// may keep pictures there, too, and many of them: so each chunk counts by itself.
bool HasTooMuchScript(const PrayChunkHeader& header) {
    constexpr std::string_view withoutScripts[] = {"FILE", "PHOT", "CREA", "GLST", "GENE"};
    constexpr int64_t usualGrowth = 20, mostExcess = 12'000'000;
    return std::ranges::find(withoutScripts, header.type) == std::end(withoutScripts) &&
           GetExcess(header, usualGrowth) > mostExcess;
}

struct PlacedHeader {
    PrayChunkHeader header;
    int64_t offset;
};

// Tells what is wrong with the package, or nothing.
std::string ReadHeaders(platform::FileHandle& file, const std::string& extension,
                        const std::optional<std::vector<std::string>>& allowedTypes,
                        std::vector<PlacedHeader>& headers) {
    std::string magic(prayMagic.size(), '\0');
    if (file.Read(0, magic.data(), magic.size()) != int64_t(magic.size()) || magic != prayMagic) return brokenPackage;
    // Some kilobytes of silence or of one colour may fill the memory and the disk. No package has so much of them, but
    // a creature may take along as many dark photographs: see CreatureLoad.
    constexpr int64_t usualGrowth = 100, mostExcess = 64'000'000, mostOfPhotographs = 128'000'000;
    int64_t excess = 0, excessOfPhotographs = 0;
    int64_t offset = int64_t(magic.size());
    PrayChunkHeader::Bytes bytes;
    while (file.Read(offset, bytes.data(), bytes.size()) == int64_t(bytes.size())) {
        const PrayChunkHeader header = PrayChunkHeader::Decode(bytes);
        if (allowedTypes && std::ranges::find(*allowedTypes, header.type) == allowedTypes->end())
            return "Chunk type " + header.type + " blocked for file extension " + extension;
        if (header.storedSize < 0) return brokenPackage;
        (header.type == "PHOT" ? excessOfPhotographs : excess) += GetExcess(header, usualGrowth);
        if (excess > mostExcess || excessOfPhotographs > mostOfPhotographs || HasTooMuchScript(header))
            return "It would unpack to far more than it should";
        headers.push_back({header, offset});
        offset += int64_t(bytes.size()) + header.storedSize;
    }
    return {};
}

}  // namespace

PrayManager::AllowedTypes PrayManager::FindAllowedTypes(const std::string& extension) {
    const std::string tag = "pray_allow_chunks " + extension;
    if (!theCatalogue.HasTag(tag)) return {};
    std::vector<std::string> types;
    for (int32_t i = 0; i < theCatalogue.GetCount(tag); ++i) types.push_back(theCatalogue.GetText(tag, i));
    return types;
}

PrayManager::Rank PrayManager::GetRank(std::string_view path) const {
    if (!preferredDirectory.empty() && path.starts_with(preferredDirectory)) return Rank::Preferred;
    if (!strangersDirectory.empty() && path.starts_with(strangersDirectory)) return Rank::OfStrangers;
    return Rank::Usual;
}

void PrayManager::Refresh() {
    std::vector<std::string> paths;
    for (const std::string& extension : fileExtensions)
        for (const std::string& directory : resourceDirectories)
            ListLocalisedFiles(directory, language, "*." + extension, paths);

    std::vector<FileStamp> files;
    for (std::string& path : paths) {
        FileStamp file = {GetRank(path), std::move(path)};
        if (const auto info = platform::GetFileInfo(file.path)) {
            file.size = info->size;
            file.writeTime = info->writeTime;
        }
        files.push_back(std::move(file));
    }
    std::ranges::sort(files);
    files.erase(std::unique(files.begin(), files.end()), files.end());
    if (files != fileStamps) Rescan(std::move(files));
}

// Reads only the packages that have come or changed.
void PrayManager::Rescan(std::vector<FileStamp> files) {
    chunkCache.clear();
    namesByType.clear();
    const auto isStillTrue = [](const auto& known) { return known.second == FindAllowedTypes(known.first); };
    if (!std::ranges::all_of(allowedTypes, isStillTrue)) {
        allowedTypes.clear();
        chunkIndex.clear();
        fileStamps.clear();
    }
    std::set<std::string_view> gone;
    for (const FileStamp& file : fileStamps)
        if (!std::ranges::binary_search(files, file)) gone.insert(file.path);
    const auto isGone = [&](const ChunkEntry& entry) { return gone.contains(entry.path); };
    if (!gone.empty())
        for (auto chunk = chunkIndex.begin(); chunk != chunkIndex.end();) {
            std::erase_if(chunk->second, isGone);
            chunk = chunk->second.empty() ? chunkIndex.erase(chunk) : std::next(chunk);
        }
    for (FileStamp& file : files)
        if (file.size >= int64_t(prayMagic.size()) && !std::ranges::binary_search(fileStamps, file)) IndexFile(file);
    fileStamps = std::move(files);
}

void PrayManager::ScanAgain(const std::string& path) {
    std::vector<FileStamp> files = fileStamps;
    const auto known = std::ranges::find(fileStamps, path, &FileStamp::path);
    if (known != fileStamps.end()) known->size = -1;
    Rescan(std::move(files));
}

// All chunks of a package, or none when something about it is wrong. Only headers are read.
void PrayManager::IndexFile(FileStamp& stamp) {
    const std::string& path = stamp.path;
    platform::FileHandle file;
    const auto info = file.Open(path, platform::Access::Read, false) ? file.GetInfo() : std::nullopt;
    // The next refresh tries again.
    stamp.size = info ? info->size : -1;
    stamp.writeTime = info ? info->writeTime : 0;
    if (!info) return;
    const std::string extension = ToLower(FileExtension(path));
    const auto known = allowedTypes.find(extension);
    const AllowedTypes& allowed =
        known != allowedTypes.end() ? known->second : allowedTypes[extension] = FindAllowedTypes(extension);
    std::vector<PlacedHeader> headers;
    const std::string violation = ReadHeaders(file, extension, allowed, headers);
    if (!violation.empty()) {
        file.Close();
        return QuarantinePrayFile(path, violation);
    }
    std::map<std::string, ChunkEntry> chunks;
    for (const auto& [header, offset] : headers) chunks[header.name] = {path, *info, offset, header.flags, header.type};
    const auto getOrder = [this](const ChunkEntry& entry) {
        return std::pair(GetRank(entry.path), std::string_view(entry.path));
    };
    for (auto& [name, chunk] : chunks) {
        std::vector<ChunkEntry>& entries = chunkIndex[name];
        entries.insert(std::ranges::upper_bound(entries, getOrder(chunk), {}, getOrder), std::move(chunk));
    }
}

std::string PrayManager::FindViolation(const std::string& path, const std::string& futurePath) {
    platform::FileHandle file;
    if (!file.Open(path, platform::Access::Read, false)) return brokenPackage;
    const std::string extension = ToLower(FileExtension(futurePath));
    std::vector<PlacedHeader> headers;
    return ReadHeaders(file, extension, FindAllowedTypes(extension), headers);
}
