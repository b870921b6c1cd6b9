#include <algorithm>
#include <optional>

#include "common/Catalogue.h"
#include "common/FileNames.h"
#include "common/LocalisedFiles.h"
#include "common/pray/PrayFile.h"
#include "common/pray/PrayManager.h"
#include "platform/Files.h"

// Keeps the index of all chunks true to what lies in the directories.

namespace {

constexpr const char* brokenPackage = "Incoming pray file fails basic checks";

// The types of chunks that the catalogue lets into packages of an extension. Nothing when all are.
std::optional<std::vector<std::string>> FindAllowedTypes(const std::string& extension) {
    const std::string tag = "pray_allow_chunks " + extension;
    if (!theCatalogue.HasTag(tag)) return {};
    std::vector<std::string> types;
    for (int32_t i = 0; i < theCatalogue.GetCount(tag); ++i) types.push_back(theCatalogue.GetText(tag, i));
    return types;
}

}  // namespace

void PrayManager::Refresh() {
    std::vector<std::string> paths;
    for (const std::string& extension : fileExtensions)
        for (const std::string& directory : resourceDirectories)
            ListLocalisedFiles(directory, language, "*." + extension, paths);
    std::sort(paths.begin(), paths.end());
    if (!preferredDirectory.empty())
        std::ranges::stable_partition(paths,
                                      [&](const std::string& path) { return !path.starts_with(preferredDirectory); });

    std::vector<FileStamp> files;
    for (std::string& path : paths) {
        const auto info = platform::GetFileInfo(path);
        files.push_back(info ? FileStamp{std::move(path), info->size, info->writeTime} : FileStamp{std::move(path)});
    }
    if (files != fileStamps) Rescan(std::move(files));
}

void PrayManager::Rescan(std::vector<FileStamp> files) {
    chunkIndex.clear();
    chunkCache.clear();
    for (const FileStamp& file : files)
        if (file.size >= int64_t(prayMagic.size())) IndexFile(file.path);
    fileStamps = std::move(files);
}

// All chunks of a package, or none when something about it is wrong. Only headers are read.
void PrayManager::IndexFile(const std::string& path) {
    platform::FileHandle file;
    const auto refuse = [&](const std::string& violation) {
        file.Close();
        QuarantinePrayFile(path, violation);
    };
    std::string magic(prayMagic.size(), '\0');
    if (!file.Open(path, platform::Access::Read, false) ||
        file.Read(0, magic.data(), magic.size()) != int64_t(magic.size()) || magic != prayMagic)
        return refuse(brokenPackage);

    const std::string extension = FileExtension(path);
    const auto allowedTypes = FindAllowedTypes(extension);
    std::map<std::string, ChunkEntry> chunks;
    int64_t offset = int64_t(prayMagic.size());
    PrayChunkHeader::Bytes bytes;
    while (file.Read(offset, bytes.data(), bytes.size()) == int64_t(bytes.size())) {
        const PrayChunkHeader header = PrayChunkHeader::Decode(bytes);
        if (allowedTypes && std::find(allowedTypes->begin(), allowedTypes->end(), header.type) == allowedTypes->end())
            return refuse("Chunk type " + header.type + " blocked for file extension " + extension);
        if (header.storedSize < 0) return refuse(brokenPackage);
        chunks[header.name] = {path, offset, header.flags, header.type};
        offset += int64_t(bytes.size()) + header.storedSize;
    }
    for (auto& [name, chunk] : chunks) chunkIndex[name].push_back(std::move(chunk));
}
