/*
 * Finds chunks by name in an index of packages, loads them on demand and appends new ones to
 * package files. GetChunk picks an entry, looks in the cache, and else lets a ChunkReader check
 * and unpack the data; if the package has changed since it was scanned, it is scanned again and
 * the search repeated. Adding goes the other way: check the file, compress, encode the header,
 * append. The cache shares its chunks with the callers, so a chunk can be dropped there while
 * someone still uses it.
 */
#include "common/pray/PrayManager.h"

#include <zlib.h>

#include <algorithm>
#include <limits>

#include "common/Catalogue.h"
#include "common/FileNames.h"
#include "common/Numbers.h"
#include "common/pray/PrayFile.h"
#include "platform/Files.h"
#include "platform/LateWrites.h"

namespace {

using enum PrayException::Code;

// The sizes in a chunk header are signed 32-bit numbers.
constexpr int64_t largestChunk = std::numeric_limits<int32_t>::max();

// The catalogue may hold one limit for each file extension; the case of the extension makes no
// difference.
std::string GetSizeTag(const std::string& fileName) {
    return "pray_uncompress_sanity_check " + ToLower(FileExtension(fileName));
}

// Reads one chunk of a package. Whatever is wrong with it, the package is set aside.
class ChunkReader {
  public:
    // When the file cannot be opened, the failure still goes through the quarantine, which leaves
    // a file that it cannot open either where it is.
    ChunkReader(std::string_view name, const std::string& path) : name(name), path(path) {
        if (!file.Open(path, platform::Access::Read, false))
            Fail(CannotOpen, "Error Opening file in PrayManager::GetChunk - ");
        // Kept to notice two things: that the file differs from the scanned one, and that it
        // changes while it is read.
        info = file.GetInfo();
    }

    // Nothing when the package is no longer what it was: something else may lie now where the chunk was.
    std::optional<std::string> Read(const platform::FileInfo& scanned, int64_t headerOffset) {
        if (info != scanned) return {};
        PrayChunkHeader::Bytes bytes;
        if (file.Read(headerOffset, bytes.data(), bytes.size()) != int64_t(bytes.size()))
            Fail(HeaderCut, "File too short in PrayManager::GetChunk (Reading Chunk Header) - ");
        const PrayChunkHeader header = PrayChunkHeader::Decode(bytes);
        // Another name at this offset is a sign of an outdated index, not of a damaged file, so
        // the caller is told to scan again.
        if (header.name != name) return {};
        const int64_t dataOffset = headerOffset + int64_t(PrayChunkHeader::Size);
        return header.IsCompressed() ? ReadCompressed(header, dataOffset, scanned.size)
                                     : ReadPlain(header, dataOffset, scanned.size);
    }

  private:
    std::string ReadPlain(const PrayChunkHeader& header, int64_t offset, int64_t fileSize) {
        // Plain data is stored byte for byte, so both sizes have to agree.
        if (header.storedSize != header.uncompressedSize)
            Fail(DataDamaged, "size doesn't match usize (reading uncompressed data) - ");
        // Checked before the string is made, so that a false size cannot ask for more memory than
        // the file has bytes.
        if (header.storedSize < 0 || header.storedSize > fileSize)
            Fail(ImpossibleSize, "Size told is bigger than file or is negative (reading uncompressed data) - ");
        std::string data(size_t(header.storedSize), '\0');
        if (file.Read(offset, data.data(), data.size()) != int64_t(data.size()))
            Fail(PlainDataCut, "File too short in PrayManager::GetChunk (Reading uncompressed Data) - ");
        return data;
    }

    std::string ReadCompressed(const PrayChunkHeader& header, int64_t offset, int64_t fileSize) {
        if (header.storedSize < 0 || header.storedSize > fileSize)
            Fail(ImpossibleSize,
                 "Compressed size told is bigger than file or is negative (reading compressed data) - ");
        CheckUncompressedSize(header);
        std::string stored(size_t(header.storedSize), '\0');
        if (file.Read(offset, stored.data(), stored.size()) != int64_t(stored.size()))
            Fail(CompressedDataCut, "File to short in PrayManager::GetChunk (Reading compressed Data) - ");

        std::string data(size_t(header.uncompressedSize), '\0');
        // Goes in as the room in the buffer and comes back as the number of bytes that were
        // unpacked.
        uLongf length = data.size();
        const int result = uncompress(reinterpret_cast<Bytef*>(data.data()), &length,
                                      reinterpret_cast<const Bytef*>(stored.data()), stored.size());
        if (result != Z_OK)
            Fail(DataDamaged,
                 "Decompression failed with error code " + std::to_string(result) + " in PrayManager::GetChunk - ");
        // A stream that unpacks to less than the header says still gives Z_OK. Only this
        // comparison finds it.
        if (length != data.size())
            Fail(DataDamaged,
                 "Data size mismatch after decompress in PrayManager::GetChunk (Checking uncompressed data) - ");
        return data;
    }

    // Before anything is allocated for it.
    void CheckUncompressedSize(const PrayChunkHeader& header) {
        // The limit of the catalogue comes first. The growth check after it ties the size to the
        // stored bytes: 10 of them allow at most 1032 * 10 + 64 = 10384.
        if (header.uncompressedSize < 0 || header.uncompressedSize > PrayManager::GetLargestChunk(path))
            Fail(ImpossibleSize, "Uncompressed size suspiciously big or is negative (see catalogue entry \"" +
                                     GetSizeTag(path) + "\") for extension " + ToLower(FileExtension(path)) + " - ");
        // No stream can grow by more.
        if (header.uncompressedSize > PrayChunkHeader::MostGrowth * header.storedSize + 64)
            Fail(DataDamaged, "Decompression failed with error code " + std::to_string(Z_DATA_ERROR) +
                                  " in PrayManager::GetChunk - ");
    }

    // Ends each failed read. If the file has changed since it was opened, someone is probably
    // still writing it, so the error is thrown but the package keeps its name. Otherwise the
    // package is set aside.
    [[noreturn]] void Fail(PrayException::Code code, const std::string& problem) {
        const std::string message = problem + name + " @ " + path;
        const bool isBeingWritten = file.IsOpen() && file.GetInfo() != info;
        // Before the renaming, which an open handle could hinder on some systems.
        file.Close();
        if (isBeingWritten) throw PrayException(message, code);
        ThrowPrayException(message, code, path);
    }

    std::string name;
    std::string path;
    platform::FileHandle file;
    std::optional<platform::FileInfo> info;  // when it was opened
};

std::string Compress(std::string_view data) {
    // The most that zlib can need for this much data, so the buffer is never too small; it is cut
    // to the true length at the end.
    uLongf length = compressBound(data.size());
    std::string compressed(length, '\0');
    const int result = compress(reinterpret_cast<Bytef*>(compressed.data()), &length,
                                reinterpret_cast<const Bytef*>(data.data()), data.size());
    // Both sizes have to fit the 32-bit fields of the header. AppendChunk relies on this when it
    // casts them.
    if (result != Z_OK || int64_t(data.size()) > largestChunk || int64_t(length) > largestChunk)
        throw PrayException("Oh Pants! The compress failed!!!! (PrayManager::AddChunkToFile)", CannotCompress);
    compressed.resize(length);
    return compressed;
}

// An error when the file is there and is no package.
void CheckIsPackage(const std::string& fileName) {
    platform::FileHandle file;
    // A missing file passes, since AppendToFile will create it. So does one that cannot be opened
    // for reading; appending then has to deal with it.
    if (!file.Open(fileName, platform::Access::Read, false)) return;
    std::string magic(prayMagic.size(), '\0');
    const int64_t length = file.Read(0, magic.data(), magic.size());
    // Closed before either error below, because both rename the file.
    file.Close();
    if (length != int64_t(magic.size()))
        ThrowPrayException("File " + fileName + " is _not_ a prayfile in PrayManager::AddChunkToFile",
                           TooShortForPackage, fileName);
    if (magic != prayMagic)
        ThrowPrayException("File " + fileName + " does not look like a prayfile to me. (PrayManager::AddChunkToFile)",
                           NotAPackage, fileName);
}

// All or nothing.
bool AppendToFile(const std::string& fileName, std::string_view bytes) {
    // Asked before the file is opened, as opening creates it. The answer decides whether the magic
    // is written and whether a failure deletes the file.
    const bool isNew = !platform::GetFileInfo(fileName);
    // It may have a second name elsewhere, such as in a copy of the game that takes no room.
    if (!isNew && !platform::UnshareFile(fileName)) return false;
    platform::FileHandle file;
    if (!file.Open(fileName, platform::Access::ReadWrite, true)) return false;
    const int64_t oldSize = file.GetSize();
    // The magic and the first chunk of a new package go out in one write.
    const std::string all = std::string(isNew ? prayMagic : "") + std::string(bytes);
    if (oldSize < 0) return false;
    // Closing belongs to the test, since a system may report a failed write only then.
    if (file.Write(oldSize, all.data(), all.size()) == int64_t(all.size()) && file.Close()) {
        platform::FlushLater(fileName);
        return true;
    }
    // Takes back a part that was written, so that the older chunks are again followed by the end
    // of the file. If the handle was lost in closing, the file is opened once more for this.
    if (file.IsOpen() || file.Open(fileName, platform::Access::ReadWrite, false)) file.SetLength(oldSize);
    file.Close();
    if (isNew) platform::DeleteFile(fileName);
    return false;
}

}  // namespace

void PrayManager::SetFileExtensions(std::vector<std::string> extensions) {
    fileExtensions = std::move(extensions);
    chunkCache.clear();
}

// Several packages may hold a chunk of the same name. The last entry stands for the name here, and
// the other lookups follow that. The pointer leads into the index and is good only until the index
// changes.
const PrayManager::ChunkEntry* PrayManager::FindChunk(std::string_view name) const {
    const auto entries = chunkIndex.find(name);
    return entries == chunkIndex.end() ? nullptr : &entries->second.back();
}

// ReadInteger holds the text of the catalogue to 32 bits, so an entry can lower the limit but not
// raise it above the largest chunk.
int64_t PrayManager::GetLargestChunk(const std::string& fileName) {
    const std::string tag = GetSizeTag(fileName);
    return theCatalogue.HasTag(tag) ? ReadInteger(theCatalogue.GetText(tag, 0)) : largestChunk;
}

// A chunk from the given parent file is preferred; if that file has none of this name, the last
// entry serves. An unknown name is an exception, not a null pointer.
PrayChunkPtr PrayManager::GetChunk(std::string_view name, std::string_view parentFile) {
    const auto entries = chunkIndex.find(name);
    if (entries == chunkIndex.end())
        throw PrayException("Chunk not found in PrayManager::GetChunk - " + std::string(name), NotFound);
    const auto preferred = std::find_if(entries->second.rbegin(), entries->second.rend(),
                                        [&](const ChunkEntry& entry) { return entry.path == parentFile; });
    const ChunkEntry& entry = preferred != entries->second.rend() ? *preferred : entries->second.back();

    // Path and offset together, since equal names in different packages, or twice in one, are
    // different chunks.
    const ChunkKey key(entry.path, entry.headerOffset);
    const auto loaded = chunkCache.find(key);
    if (loaded != chunkCache.end()) return loaded->second;
    auto bytes = ChunkReader(name, entry.path).Read(entry.file, entry.headerOffset);
    if (!bytes) {
        // The names may be part of what is forgotten now.
        const std::string sameName(name), sameFile(parentFile);
        ScanAgain(key.first);
        // Starts over with the new index. If the chunk has gone from it, this call throws
        // NotFound.
        return GetChunk(sameName, sameFile);
    }
    const auto chunk = std::make_shared<const std::string>(std::move(*bytes));
    // What strangers packed into some kilobytes would stay for good, package by package.
    constexpr size_t mostBytesLoaded = 100'000'000;
    // Counts what was loaded since the last collection, not what is held now. After 60 MB a chunk
    // of 50 MB makes 110 MB, which is over the limit: chunks that nobody else holds are dropped
    // and the count starts again at 0.
    bytesLoaded += chunk->size();
    if (bytesLoaded > mostBytesLoaded) CollectCache(false);
    // A chunk above the limit is handed out but not kept, so the next request reads it from the
    // file again.
    if (chunk->size() <= mostBytesLoaded) chunkCache[key] = chunk;
    return chunk;
}

void PrayManager::UpdatePackageOf(std::string_view name) {
    const ChunkEntry* const entry = FindChunk(name);
    const auto info = entry ? platform::GetFileInfo(entry->path) : std::nullopt;
    // Scans only when the file is there and differs from what was scanned. The path is copied
    // first because it belongs to the entry that the scan may remove.
    if (info && info != entry->file) ScanAgain(std::string(entry->path));
}

StringIntGroup PrayManager::GetTags(std::string_view name, std::string_view parentFile) {
    return StringIntGroup::Read(*GetChunk(name, parentFile));
}

const std::string& PrayManager::GetChunkParentFile(std::string_view name) const {
    const ChunkEntry* const entry = FindChunk(name);
    if (!entry)
        throw PrayException("Chunk not found in PrayManager::GetChunkParentFile - " + std::string(name), NotFound);
    // A reference into the index: copy it before anything that may scan again.
    return entry->path;
}

std::string PrayManager::GetChunkType(std::string_view name) const {
    const ChunkEntry* const entry = FindChunk(name);
    return entry ? entry->type : std::string();
}

std::span<const std::string_view> PrayManager::GetChunkNamesOfType(std::string_view type) const {
    // Built on the first request and kept. A name stands only under the type of its last entry, in
    // agreement with GetChunkType, and the views point at the keys of the index.
    if (namesByType.empty())
        for (const auto& [name, entries] : chunkIndex) namesByType[entries.back().type].push_back(name);
    const auto names = namesByType.find(type);
    if (names == namesByType.end()) return {};
    return names->second;
}

PrayManager::ChunkState PrayManager::CheckChunk(std::string_view name) const {
    const ChunkEntry* const entry = FindChunk(name);
    if (!entry) return Missing;
    // Asked before the flags: a chunk in the cache counts as loaded, however it is stored.
    if (chunkCache.contains({entry->path, entry->headerOffset})) return Loaded;
    return entry->flags & 1 ? StoredCompressed : StoredPlain;
}

void PrayManager::CollectCache(bool force) {
    // A count of 1 means that the cache alone holds the chunk. With force the others go too, but
    // their holders keep the data alive through their own pointers.
    std::erase_if(chunkCache, [force](const auto& chunk) { return force || chunk.second.use_count() == 1; });
    bytesLoaded = 0;
}

void PrayManager::AddChunkToFile(const std::string& name, const std::string& type, const std::string& fileName,
                                 std::string_view data) {
    // Asks the index of this manager, not the file. A manager that has scanned nothing therefore
    // accepts a name that the file already holds.
    if (CheckChunk(name) != Missing)
        throw PrayException("Chunk already exists in PrayManager::AddChunkToFile - " + name, AlreadyThere);
    AppendChunk(name, type, fileName, data);
}

void PrayManager::AppendChunk(const std::string& name, const std::string& type, const std::string& fileName,
                              std::string_view data) {
    // First, so that a file that is no package is refused before any work is done and before a
    // byte is added to it.
    CheckIsPackage(fileName);
    const std::string compressed = Compress(data);
    PrayChunkHeader header;
    header.type = type;
    header.name = name;
    header.storedSize = int32_t(compressed.size());
    header.uncompressedSize = int32_t(data.size());
    // New chunks are stored compressed without exception, even where that makes tiny data longer.
    header.flags = 1;
    const PrayChunkHeader::Bytes bytes = header.Encode();
    // The package itself is sound: it stays where it is.
    if (!AppendToFile(fileName, std::string(bytes.data(), bytes.size()) + compressed))
        throw PrayException("File " + fileName + " could not be opened in PrayManager::AddChunkToFile", CannotWrite);
}

PrayManager& GetPrayManager() {
    // Made on the first call and shared by its callers. Code that needs an index of its own, as
    // the builder of packages does, makes a separate manager.
    static PrayManager manager;
    return manager;
}
