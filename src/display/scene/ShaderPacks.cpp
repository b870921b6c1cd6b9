/*
 * Finds shader packs by name, checks their files and keeps the loaded ones. FindShaderPack turns
 * the name into a key, looks in the registry and otherwise lets LoadFile fetch the bytes for
 * ReadShaderPack to take apart. Failures are not cached: each later call tries the file again, but
 * the fault is printed once per key until the key is evicted or everything is cleared. The
 * registry is shared by all these functions and has no lock.
 */
#include "display/scene/ShaderPacks.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <iostream>
#include <map>
#include <optional>
#include <set>
#include <system_error>

#include "common/ConfigFile.h"
#include "common/FileNames.h"
#include "persistence/FilePath.h"
#include "platform/Files.h"

namespace {

// A file begins with the magic, two versions, the number of sections and a reserved word. A table follows, in which
// each section has a tag, its offset in the file and its size. All numbers are little-endian.
constexpr std::string_view magic = "LXSHADPK";
constexpr uint32_t containerVersion = 1;
constexpr uint32_t interfaceVersion = 1;
// 8 bytes of magic and four numbers of 4 bytes.
constexpr size_t headerSize = 24;
// Tag, offset and size, 4 bytes each.
constexpr size_t tableEntrySize = 12;
constexpr uint32_t maxSections = 64;
constexpr size_t maxFileSize = 8 << 20;
constexpr uint32_t maxBleed = 4096;

constexpr std::string_view spirvTag = "SPV ";
constexpr std::string_view metalTag = "MSL ";
constexpr std::string_view metaTag = "META";
constexpr std::string_view sourceTag = "GLSL";
constexpr std::array<std::string_view, 7> knownTags = {spirvTag, sourceTag, metalTag, "HL51", "DXIL", "DXBC", metaTag};

struct Registry {
    // A map, because FindShaderPack hands out pointers into it, which must survive the loading of
    // further packs.
    std::map<std::string, ShaderPack> loaded;
    std::set<std::string> reported;  // those that failed
    std::optional<bool> enabled;     // nothing: not read yet
};

Registry& GetRegistry() {
    static Registry registry;
    return registry;
}

// Copies the bytes, since the offset need not be aligned. There is no check here: the caller makes
// sure that 4 bytes lie at the offset.
uint32_t ReadNumber(std::string_view bytes, size_t offset) {
    uint32_t number;
    std::memcpy(&number, bytes.data() + offset, sizeof number);
    return number;
}

void ReadMeta(std::string_view section, ShaderPack& pack) {
    const auto readBleed = [&](size_t side) {
        // A section of fewer than 16 bytes gives its first number to all four sides, so one of 4
        // bytes holding 12 means 12 all round. The limit is applied while the number is unsigned,
        // so a huge one becomes 4096 and not negative.
        return int32_t(std::min(ReadNumber(section, section.size() < 16 ? 0 : 4 * side), maxBleed));
    };
    // With fewer than 4 bytes the pack keeps the bleed it had.
    if (section.size() >= 4) pack.defaultBleed = {readBleed(0), readBleed(1), readBleed(2), readBleed(3)};
    if (section.size() >= 20) pack.readsScene = section[16] & 1;
}

FilePath GetPackPath(const std::string& key) {
    return {key + ".lxshad", ShadersDirectory};
}

// Where it was looked for: authors put their packs into the wrong folder more often than not.
void ReportMissingFile(const std::string& key, const std::string& path) {
    // Cleared first, so that an error left by an earlier call is not reported as this one's.
    errno = 0;
    const std::optional<platform::FileInfo> info = platform::GetFileInfo(path);
    const int error = info ? 0 : errno;
    const bool isFile = info && !info->isDirectory;
    // Taking an error code keeps current_path from throwing; on failure the folder is empty and
    // shown as unavailable.
    std::error_code ignored;
    const std::string folder = std::filesystem::current_path(ignored).string();
    std::cerr << "  shader path details: key='" << key << "', resolved='" << path << "', absolute='"
              << (path.empty() ? "" : platform::AbsolutePath(path)) << "', cwd='"
              << (folder.empty() ? "<unavailable>" : folder) << "', exists=" << (info ? "yes" : "no")
              << ", regular-file=" << (isFile ? "yes" : "no");
    if (isFile) std::cerr << ", size=" << info->size;
    if (error != 0) std::cerr << ", status-error='" << std::strerror(error) << "'";
    std::cerr << std::endl;

    std::cerr << "  configured shader directories: current-user='"
              << DirectoryManager::GetDirectory(ShadersDirectory, 0, true) << "', main='"
              << DirectoryManager::GetDirectory(ShadersDirectory, 0, false) << "'";
    // Entry 0 is the main directory, printed above, so entry 1 appears as auxiliary[0].
    for (int32_t entry = 1; entry < DirectoryManager::GetDirectoryCount(ShadersDirectory); ++entry) {
        std::cerr << ", auxiliary[" << entry - 1 << "]='"
                  << DirectoryManager::GetDirectory(ShadersDirectory, entry, false) << "'";
    }
    std::cerr << std::endl;
}

std::string DescribeSize(int64_t size) {
    return "file too large (" + std::to_string(size) + " bytes, limit " + std::to_string(maxFileSize) + ")";
}

// Gives what went wrong.
std::string LoadFile(const std::string& path, ShaderPack& pack, bool& isMissing) {
    errno = 0;
    platform::FileHandle file;
    isMissing = !file.Open(path, platform::Access::Read, false);
    if (isMissing) {
        // Copied at once, as building the message may change errno.
        const int error = errno;
        std::string fault = "cannot open " + path;
        if (error != 0) fault += std::string(": ") + std::strerror(error) + " (errno " + std::to_string(error) + ")";
        return fault;
    }
    const int64_t size = file.GetSize();
    // Tested before the buffer is allocated, so an oversized file costs no memory.
    if (size > int64_t(maxFileSize)) return DescribeSize(size);
    std::string bytes(size_t(std::max<int64_t>(size, 0)), '\0');
    // Cuts the buffer to what was really read. A failed read leaves it empty, which ReadShaderPack
    // turns down as too small.
    bytes.resize(size_t(std::max<int64_t>(file.Read(0, bytes.data(), bytes.size()), 0)));
    return ReadShaderPack(bytes, pack);
}

}  // namespace

bool UserShadersEnabled() {
    // The setting is read on the first call and then kept, so a change in the configuration shows
    // only after ClearShaderPacks.
    std::optional<bool>& enabled = GetRegistry().enabled;
    if (!enabled) {
        int32_t setting = 1;
        UserConfig().GetInteger("UserShaders", setting);
        enabled = setting != 0;
    }
    return *enabled;
}

// Gives the key of the registry and the stem of the file name, so names that differ only in case
// share one pack.
std::string NormalisePackName(std::string name) {
    SanitiseFileName(name);
    ToLowerInPlace(name);
    return name;
}

bool ShaderPackExists(const std::string& name) {
    return !name.empty() && GetPackPath(NormalisePackName(name)).Exists();
}

// Null for an empty name or a pack that cannot be loaded. The pointer belongs to the registry and
// holds until that pack is evicted or all are cleared.
const ShaderPack* FindShaderPack(const std::string& name) {
    if (name.empty()) return nullptr;
    Registry& registry = GetRegistry();
    const std::string key = NormalisePackName(name);
    if (const auto found = registry.loaded.find(key); found != registry.loaded.end()) return &found->second;

    const std::string path = GetPackPath(key).GetFullPath();
    ShaderPack pack;
    bool isMissing;
    const std::string fault = LoadFile(path, pack, isMissing);
    // The pack is entered only when complete; whatever a failed load has put into it goes with the
    // local variable.
    if (fault.empty()) return &registry.loaded.emplace(key, std::move(pack)).first->second;
    // The insertion succeeds only the first time, which limits the message to one per key.
    if (registry.reported.insert(key).second) {
        std::cerr << "ShaderPack '" << name << "': " << fault << std::endl;
        if (isMissing) ReportMissingFile(key, path);
    }
    return nullptr;
}

// Makes the next FindShaderPack read the file anew, and lets a failure be reported again. Pointers
// to this pack become invalid.
void EvictShaderPack(const std::string& name) {
    const std::string key = NormalisePackName(name);
    GetRegistry().loaded.erase(key);
    GetRegistry().reported.erase(key);
}

void ClearShaderPacks() {
    // Also forgets the user setting, which the next UserShadersEnabled reads again.
    GetRegistry() = {};
}

// Returns the fault, or an empty text on success. Sections are stored as they are met, so after a
// fault the pack may be partly filled and is not to be used.
std::string ReadShaderPack(std::string_view bytes, ShaderPack& pack) {
    if (bytes.size() < headerSize) return "file too small";
    if (bytes.size() > maxFileSize) return DescribeSize(int64_t(bytes.size()));
    if (!bytes.starts_with(magic)) return "bad magic";
    if (const uint32_t version = ReadNumber(bytes, 8); version != containerVersion) {
        return "container version " + std::to_string(version) + " (engine wants " + std::to_string(containerVersion) +
               ")";
    }
    if (const uint32_t version = ReadNumber(bytes, 12); version != interfaceVersion) {
        return "interface version " + std::to_string(version) + " (engine wants " + std::to_string(interfaceVersion) +
               ") - rebuild the pack";
    }
    const uint32_t sectionCount = ReadNumber(bytes, 16);
    // With at most 64 sections the table ends by byte 792, so the product below cannot overflow.
    if (sectionCount > maxSections) return "too many sections";
    const size_t tableEnd = headerSize + tableEntrySize * sectionCount;
    if (bytes.size() < tableEnd) return "truncated section table";

    struct Range {
        size_t start;
        size_t end;
    };
    std::vector<Range> ranges;
    std::set<std::string_view> seenTags;
    bool hasCode = false;
    for (size_t entry = headerSize; entry < tableEnd; entry += tableEntrySize) {
        const std::string_view tag = bytes.substr(entry, 4);
        const size_t start = ReadNumber(bytes, entry + 4);
        const size_t size = ReadNumber(bytes, entry + 8);
        // Subtracting avoids a sum that could wrap in a 32-bit size_t. In a file of 100 bytes,
        // start 90 and size 20 fail, as only 10 bytes are left.
        if (start > bytes.size() || size > bytes.size() - start) return "section out of bounds";
        // An empty section covers no bytes, so it can neither overlap anything nor needs to lie
        // behind the table.
        if (size > 0) {
            if (start < tableEnd) return "section overlaps header/table";
            // Ends are exclusive: 100 to 200 and 200 to 300 only touch and are accepted.
            const auto overlaps = [&](const Range& range) { return range.start < start + size && start < range.end; };
            if (std::any_of(ranges.begin(), ranges.end(), overlaps)) return "overlapping sections";
            ranges.push_back({start, start + size});
        }
        // Unknown tags are passed over, even repeated ones, but only after their ranges have been
        // checked like the rest.
        if (std::find(knownTags.begin(), knownTags.end(), tag) == knownTags.end()) continue;
        if (!seenTags.insert(tag).second) return "duplicate '" + std::string(tag) + "' section";

        const std::string_view section = bytes.substr(start, size);
        if (tag == spirvTag) pack.spirv.assign(section.begin(), section.end());
        if (tag == metaTag) {
            ReadMeta(section, pack);
        } else if (tag != sourceTag) {
            // Metal's text counts its closing zero, so that it is never empty.
            hasCode |= size > 0 || tag == metalTag;
        }
    }
    // Source text and metadata do not count as code, so a pack with nothing else is turned down.
    return hasCode ? "" : "no shader code sections";
}
