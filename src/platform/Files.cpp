#include "platform/Files.h"

#include <fcntl.h>
#include <stdio.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <memory>
#include <utility>

#include "platform/Descriptor.h"
#include "platform/DirectoryCache.h"
#include "platform/LateWrites.h"
#include "platform/TextEncoding.h"

namespace fs = std::filesystem;

namespace platform {

namespace {

// For clean-up after a failure: the caller still wants to know why it failed.
class KeepErrno {
  public:
    ~KeepErrno() { errno = kept; }

  private:
    const int kept = errno;
};

std::string WithSlashes(std::string_view path) {
    std::string native(path);
    std::replace(native.begin(), native.end(), '\\', '/');
    return native;
}

// 8-bit text where that leads back to the same name, else the name as it is.
std::string FromDiskName(const std::string& name) {
    if (std::all_of(name.begin(), name.end(), [](char byte) { return byte >= 0; })) return name;
    std::string text = FromUtf8(name);
    return !IsUtf8(text) && ToUtf8(text) == name ? text : name;
}

struct ForeignDirectories {
    std::vector<std::string> paths;
    std::vector<std::string> exceptions;
};

ForeignDirectories& GetForeignDirectories() {
    static auto& directories = *new ForeignDirectories;
    return directories;
}

// The next name in the path, which then begins behind it; empty at the end. "." is none.
std::string_view TakeName(std::string_view& path) {
    for (;;) {
        path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
        const std::string_view name = path.substr(0, path.find('/'));
        path.remove_prefix(name.size());
        if (name != ".") return name;
    }
}

// Where the path goes on behind one of the directories; npos when it leads into none of them.
size_t FindPartBelow(std::string_view path, const std::vector<std::string>& directories) {
    for (std::string_view directory : directories) {
        if (path.starts_with('/') != directory.starts_with('/')) continue;
        std::string_view rest = path;
        for (;;) {
            const std::string_view wanted = TakeName(directory);
            if (wanted.empty()) return path.size() - rest.size();
            const std::string_view name = TakeName(rest);
            if (name.size() != wanted.size() || strncasecmp(name.data(), wanted.data(), name.size()) != 0) break;
        }
    }
    return std::string_view::npos;
}

// Where the part of the path begins that strangers may have made; npos when there is none. Names in their files may
// lead there in any spelling.
size_t FindForeignPart(std::string_view path) {
    const ForeignDirectories& known = GetForeignDirectories();
    const size_t foreignPart = FindPartBelow(path, known.paths);
    if (foreignPart == std::string_view::npos || known.exceptions.empty()) return foreignPart;
    const size_t ownPart = FindPartBelow(path, known.exceptions);
    const bool isOwn = ownPart != std::string_view::npos && path.find("..", ownPart) == std::string_view::npos;
    return isOwn ? std::string_view::npos : foreignPart;
}

// After a failure: the name may stand there in another letter case or encoding. Disks that are shared with another
// system refuse 8-bit names.
bool MayBeSpeltOtherwise() {
    return errno == ENOENT || errno == EILSEQ || errno == EINVAL;
}

// Turns the path into the one under which the thing lies on disk. False when there is no such thing: from the first
// component that is missing on, the path then keeps its spelling.
bool LocateOwn(std::string& path, struct stat& state) {
    if (stat(path.c_str(), &state) == 0) return true;
    if (!MayBeSpeltOtherwise()) return false;
    const size_t last = path.find_last_not_of('/');
    if (last == std::string::npos) return false;
    const size_t first = path.find_last_of('/', last) + 1;
    const std::string tail = path.substr(last + 1);
    const std::string name = EnsureUtf8(std::string_view(path).substr(first, last + 1 - first));
    std::string parent = path.substr(0, first);
    const bool parentExists = parent.empty() ? stat(".", &state) == 0 : LocateOwn(parent, state);
    const bool listed = parentExists && name != "." && name != "..";
    const auto listing = listed ? GetListing(parent, state) : nullptr;
    const ListedEntry* const entry = listing ? FindIgnoringCase(*listing, name) : nullptr;
    path = parent + (entry ? entry->name : name) + tail;
    if (entry || (parentExists && !listed)) return stat(path.c_str(), &state) == 0;
    errno = ENOENT;
    return false;
}

// The state of the thing itself, even if it is a link. The name becomes the one that it has on disk.
bool LookUp(const std::string& directory, std::string& name, struct stat& state) {
    const struct stat directoryState = state;
    if (lstat((directory + name).c_str(), &state) == 0) return true;
    if (!MayBeSpeltOtherwise()) return false;
    name = EnsureUtf8(name);
    const auto listing = GetListing(directory, directoryState);
    const ListedEntry* const entry = listing ? FindIgnoringCase(*listing, name) : nullptr;
    if (entry) name = entry->name;
    if (entry && lstat((directory + name).c_str(), &state) == 0) return true;
    errno = ENOENT;
    return false;
}

// The same where strangers may have made what lies there. Nothing is followed: what is neither a file nor a directory
// counts as missing (ELOOP). Its own path is right for whoever replaces it; one that leads on from there becomes empty.
bool LocateForeign(std::string& path, size_t foreignPart, struct stat& state) {
    std::string found = path.substr(0, foreignPart);
    size_t end = foreignPart;
    // Nothing is left of the current directory.
    bool exists = found.empty() ? stat(".", &state) == 0 : LocateOwn(found, state);
    for (size_t next; exists && (next = path.find_first_not_of('/', end)) != std::string::npos;) {
        found.append(path, end, next - end);
        end = std::min(path.find('/', next), path.size());
        std::string name = path.substr(next, end - next);
        exists = LookUp(found, name, state);
        found += name;
        if (exists && !S_ISREG(state.st_mode) && !S_ISDIR(state.st_mode)) {
            path = path.find_first_not_of('/', end) == std::string::npos ? found : "";
            errno = ELOOP;
            return false;
        }
    }
    if (exists && end < path.size() && !S_ISDIR(state.st_mode)) {
        exists = false;
        errno = ENOTDIR;
    }
    path.replace(0, end, found);
    return exists;
}

bool Locate(std::string& path, struct stat& state) {
    const size_t foreignPart = FindForeignPart(path);
    return foreignPart == std::string::npos ? LocateOwn(path, state) : LocateForeign(path, foreignPart, state);
}

// For whoever removes or replaces what lies there, which the system never follows.
std::string LocateName(std::string_view path) {
    std::string native = WithSlashes(path);
    struct stat state;
    Locate(native, state);
    return native;
}

bool FlushPath(const std::string& path) {
    const Descriptor file(Repeat([&] { return open(path.empty() ? "." : path.c_str(), O_RDONLY | O_CLOEXEC); }));
    // Some file systems cannot flush a directory.
    return file.IsOpen() && (Repeat([&] { return fsync(file); }) == 0 || errno == EINVAL);
}

// Disks that are shared with another system often have one mode for all files, and refuse every change. What was asked
// for when the file was made is then as near as it gets.
bool SetMode(int file, mode_t mode) {
    return fchmod(file, mode) == 0 || errno == EPERM || errno == ENOTSUP || errno == ENOSYS;
}

FileInfo Describe(const struct stat& state) {
    return {S_ISDIR(state.st_mode), state.st_size,
            int64_t(state.st_mtim.tv_sec) * 10'000'000 + state.st_mtim.tv_nsec / 100};
}

// After a change of the directory that the path lies in.
void FlushChange(const std::string& path, Flush flush) {
    if (flush == Flush::ToDisk)
        FlushPath(GetParent(path));
    else
        FlushLater(path);
}

bool WriteAll(int descriptor, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t written = Repeat([&] { return write(descriptor, bytes.data(), bytes.size()); });
        if (written < 0) return false;
        bytes.remove_prefix(size_t(written));
    }
    return true;
}

bool Rename(const std::string& from, const std::string& to, bool replace) {
    const OwnChange source(from), target(to);
    if (replace) {
        if (rename(from.c_str(), to.c_str()) != 0) return false;
        // Of two names for one file, the system leaves both.
        struct stat left;
        if (from != to && lstat(from.c_str(), &left) == 0 && left.st_nlink > 1) unlink(from.c_str());
        return true;
    }
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
    if (errno != EINVAL && errno != ENOSYS) return false;
    // Some file systems cannot do it in one step.
    struct stat state;
    if (lstat(to.c_str(), &state) == 0) {
        errno = EEXIST;
        return false;
    }
    return rename(from.c_str(), to.c_str()) == 0;
}

// A new file beside the one that it is going to be. Gone with the object unless it was put in place.
class UnfinishedFile {
  public:
    // Without a mode it gets that of any new file.
    explicit UnfinishedFile(std::string finalPath, std::optional<mode_t> mode = {}) : target(std::move(finalPath)) {
        // The system reads no further than such a byte, and every name would be taken.
        if (target.empty() || target.find('\0') != std::string::npos) {
            errno = EINVAL;
            return;
        }
        constexpr int flags = O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC;
        do {
            path = MakeUnfinishedPath(target);
            const OwnChange change(path);
            descriptor = Repeat([&] { return open(path.c_str(), flags, mode.value_or(0666) & 0777); });
        } while (descriptor < 0 && errno == EEXIST);
        if (descriptor < 0) path.clear();
        hasMode = descriptor >= 0 && (!mode || SetMode(descriptor, *mode & 07777));
    }
    ~UnfinishedFile() {
        const KeepErrno keep;
        if (descriptor >= 0) close(descriptor);
        if (!path.empty()) unlink(path.c_str());
    }
    UnfinishedFile(const UnfinishedFile&) = delete;
    UnfinishedFile& operator=(const UnfinishedFile&) = delete;

    bool IsReady() const { return hasMode; }
    bool Write(std::string_view bytes) { return WriteAll(descriptor, bytes); }

    bool CopyFrom(const std::string& source) {
        FileHandle file;
        if (!file.Open(source, Access::Read, false)) return false;
        constexpr size_t blockSize = 1 << 18;
        const auto block = std::make_unique_for_overwrite<char[]>(blockSize);
        for (int64_t offset = 0;;) {
            const int64_t count = file.Read(offset, block.get(), blockSize);
            if (count <= 0) return count == 0;
            if (!Write({block.get(), size_t(count)})) return false;
            offset += count;
        }
    }

    bool PutInPlace(bool replace, Flush flush) {
        if (flush == Flush::ToDisk && Repeat([&] { return fdatasync(descriptor); }) != 0) return false;
        // A full disk may show only here.
        if (close(std::exchange(descriptor, -1)) != 0 && errno != EINTR) return false;
        if (!Rename(path, target, replace)) return false;
        path.clear();
        FlushChange(target, flush);
        return true;
    }

  private:
    std::string target;
    std::string path;
    int descriptor = -1;
    bool hasMode = false;
};

// The letters stand for themselves, "?" for one character, "*" for any run. Both in upper case.
bool MatchesPattern(std::string_view name, std::string_view pattern) {
    const auto skipCharacter = [&](size_t at) {
        do ++at;
        while (at < name.size() && (name[at] & 0xC0) == 0x80);
        return at;
    };
    size_t at = 0, next = 0;
    size_t runEnd = 0, afterStar = std::string_view::npos;
    while (at < name.size()) {
        if (next < pattern.size() && pattern[next] == '*') {
            afterStar = ++next;
            if (afterStar == pattern.size()) return true;
            runEnd = at;
        } else if (next < pattern.size() && pattern[next] == '?') {
            at = skipCharacter(at);
            ++next;
        } else if (next < pattern.size() && pattern[next] == name[at]) {
            ++at;
            ++next;
        } else if (afterStar != std::string_view::npos) {
            at = runEnd = skipCharacter(runEnd);
            next = afterStar;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', next) == std::string_view::npos;
}

}  // namespace

void SetForeignDirectories(const std::vector<std::string>& directories, const std::vector<std::string>& exceptions) {
    ForeignDirectories& known = GetForeignDirectories();
    known = {};
    std::error_code error;
    const fs::path current = fs::current_path(error);
    const auto listSpellings = [&](const std::vector<std::string>& given) {
        std::vector<std::string> spellings;
        for (const std::string& directory : given) {
            const fs::path absolute = AbsolutePath(directory);
            spellings.insert(spellings.end(), {WithSlashes(directory), absolute, absolute.lexically_relative(current)});
        }
        // There is no current directory when somebody has removed it.
        std::erase(spellings, "");
        return spellings;
    };
    std::vector<std::string> foreign = listSpellings(directories), own = listSpellings(exceptions);
    const auto isBelow = [](const std::string& path, const std::vector<std::string>& directories) {
        return FindPartBelow(path, directories) != std::string_view::npos;
    };
    std::erase_if(own, [&](const std::string& path) {
        const auto holds = [&](const std::string& directory) { return isBelow(directory, {path}); };
        return !isBelow(path, foreign) || std::ranges::any_of(foreign, holds);
    });
    known = {std::move(foreign), std::move(own)};
}

std::string ResolvePath(std::string_view path) {
    std::string native = WithSlashes(path);
    struct stat state;
    if (!Locate(native, state) && errno == ELOOP) native.clear();
    return native;
}

std::string AbsolutePath(std::string_view path) {
    std::error_code error;
    return ResolvePath((fs::current_path(error) / WithSlashes(path)).lexically_normal().string());
}

bool IsInside(std::string_view path, std::string_view directory) {
    if (path.empty() || directory.empty()) return false;
    std::error_code error;
    const auto find = [&](std::string_view given) {
        fs::path found = fs::absolute(ResolvePath(given), error);
        // Twice: what follows a missing component and ".." is looked up only when these are gone.
        for (int pass = 0; pass < 2 && !error; ++pass) found = fs::weakly_canonical(ResolvePath(found.string()), error);
        std::string text = found.string();
        text.erase(text.find_last_not_of('/') + 1);
        return text;
    };
    const std::string inner = find(path), outer = find(directory);
    return !error && inner.starts_with(outer) && (inner.size() == outer.size() || inner[outer.size()] == '/');
}

std::optional<FileInfo> GetFileInfo(std::string_view path) {
    std::string native = WithSlashes(path);
    struct stat state;
    if (!Locate(native, state)) return std::nullopt;
    return Describe(state);
}

std::optional<std::vector<DirectoryEntry>> ListDirectory(std::string_view directory, std::string_view pattern) {
    std::string parent = WithSlashes(directory);
    struct stat state;
    if (parent.empty()) parent += '.';
    if (!Locate(parent, state)) return std::nullopt;
    const auto listing = GetListing(parent, state);
    if (!listing) return std::nullopt;
    const std::string wanted = pattern == "*.*" ? "*" : UpperCase(EnsureUtf8(pattern));
    const std::string start = wanted.substr(0, wanted.find_first_of("*?"));
    std::vector<DirectoryEntry> entries;
    auto entry = std::lower_bound(listing->begin(), listing->end(), start,
                                  [](const ListedEntry& entry, const std::string& key) { return entry.key < key; });
    for (; entry != listing->end() && entry->key.starts_with(start); ++entry) {
        if (!MatchesPattern(entry->key, wanted)) continue;
        bool isDirectory = entry->kind == ListedEntry::Directory;
        if (entry->kind == ListedEntry::Unknown) {
            std::string path = parent + (parent.ends_with('/') ? "" : "/") + entry->name;
            const bool exists = Locate(path, state);
            if (!exists && FindForeignPart(path) != std::string::npos) continue;
            isDirectory = exists && S_ISDIR(state.st_mode);
        }
        entries.push_back({FromDiskName(entry->name), isDirectory});
    }
    return entries;
}

std::optional<std::string> ReadWholeFile(std::string_view path) {
    FileHandle file;
    if (!file.Open(path, Access::Read, false)) return std::nullopt;
    // One byte more shows the end. Files of the system itself tell no size.
    std::string bytes(size_t(std::max<int64_t>(file.GetSize(), 0)) + 1, '\0');
    size_t filled = 0;
    for (;;) {
        const int64_t count = file.Read(int64_t(filled), bytes.data() + filled, bytes.size() - filled);
        if (count < 0) return std::nullopt;
        filled += size_t(count);
        if (filled < bytes.size()) break;
        bytes.resize(bytes.size() * 2 + 4096);
    }
    bytes.resize(filled);
    return bytes;
}

bool WriteWholeFile(std::string_view path, std::string_view bytes, Flush flush) {
    std::string target = WithSlashes(path);
    struct stat old;
    const bool exists = Locate(target, old);
    UnfinishedFile file(target, exists ? std::optional(old.st_mode) : std::nullopt);
    return file.IsReady() && file.Write(bytes) && file.PutInPlace(true, flush);
}

bool ReplaceFile(std::string_view from, std::string_view to, Flush flush) {
    const std::string source = ResolvePath(from);
    const std::string target = LocateName(to);
    if (flush == Flush::ToDisk && !FlushPath(source)) return false;
    struct stat state;
    // A link of the player's own would count as missing there.
    const bool isFollowed =
        FindForeignPart(target) != std::string::npos && lstat(source.c_str(), &state) == 0 && S_ISLNK(state.st_mode);
    if (!isFollowed && Rename(source, target, true)) {
        FlushChange(target, flush);
        return true;
    }
    if (!isFollowed && errno != EXDEV) return false;
    if (stat(source.c_str(), &state) != 0) return false;
    UnfinishedFile file(target, state.st_mode);
    if (!file.IsReady() || !file.CopyFrom(source) || !file.PutInPlace(true, flush)) return false;
    const OwnChange change(source);
    unlink(source.c_str());
    return true;
}

bool RenameNew(std::string_view from, std::string_view to) {
    const std::string source = ResolvePath(from);
    const std::string target = LocateName(to);
    if (!Rename(source, target, false)) return false;
    FlushChange(target, Flush::Later);
    return true;
}

bool CopyFile(std::string_view from, std::string_view to, bool replace, Flush flush) {
    std::string source = WithSlashes(from), target = WithSlashes(to);
    struct stat sourceState, targetState;
    if (!Locate(source, sourceState)) return false;
    const bool exists = Locate(target, targetState);
    if (exists && !replace) {
        errno = EEXIST;
        return false;
    }
    // The copy of a private file stays private; that of a write-protected one can be changed.
    const mode_t mode = exists ? targetState.st_mode : (sourceState.st_mode & 0666) | 0600;
    UnfinishedFile file(target, mode);
    return file.IsReady() && file.CopyFrom(source) && file.PutInPlace(replace, flush);
}

bool ShareFile(std::string_view from, std::string_view to) {
    std::string source = WithSlashes(from);
    struct stat state;
    if (!Locate(source, state) || !S_ISREG(state.st_mode)) return false;
    const std::string target = LocateName(to);
    const std::string unfinished = MakeUnfinishedPath(target);
    const auto link = [&](const std::string& name) {
        const OwnChange change(name);
        return linkat(AT_FDCWD, source.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
    };
    bool isShared = link(target);
    if (!isShared && errno == EEXIST && link(unfinished)) {
        isShared = Rename(unfinished, target, true);
        if (!isShared) unlink(unfinished.c_str());
    }
    if (!isShared) return CopyFile(from, to, true, Flush::Later);
    FlushLater(GetParent(target));
    return true;
}

bool UnshareFile(std::string_view path) {
    std::string native = WithSlashes(path);
    struct stat state;
    if (!Locate(native, state)) return false;
    return !S_ISREG(state.st_mode) || state.st_nlink < 2 || CopyFile(native, native, true, Flush::Later);
}

bool DeleteFile(std::string_view path) {
    const std::string native = LocateName(path);
    const OwnChange change(native);
    return unlink(native.c_str()) == 0 || errno == ENOENT || errno == ENOTDIR;
}

// Archives keep who may do what. What a link leads to is none of ours.
static void AllowChanges(const std::string& directory) {
    std::error_code error, ignored;
    const auto allow = [&](const fs::path& path) {
        if (fs::symlink_status(path, ignored).type() == fs::file_type::directory)
            fs::permissions(path, fs::perms::owner_all, fs::perm_options::add, ignored);
    };
    allow(directory);
    if (fs::is_symlink(directory, ignored)) return;
    for (fs::recursive_directory_iterator entry(directory, error), end; !error && entry != end; entry.increment(error))
        allow(entry->path());
}

bool DeleteTree(std::string_view directory) {
    std::string native = LocateName(directory);
    // With a separator at the end a link would mean the directory that it points to.
    native.erase(native.find_last_not_of('/') + 1);
    std::error_code error;
    if (const fs::file_status found = fs::status(native, error); fs::exists(found) && !fs::is_directory(found)) {
        errno = ENOTDIR;
        return false;
    }
    const OwnChange change(native);
    fs::remove_all(native, error);
    if (error == std::errc::permission_denied) {
        AllowChanges(native);
        fs::remove_all(native, error);
    }
    errno = error.value();
    return !error;
}

bool MakeDirectory(std::string_view path) {
    std::string native = WithSlashes(path);
    struct stat state;
    if (!Locate(native, state)) {
        const auto make = [&] {
            const OwnChange change(native);
            return mkdir(native.c_str(), 0777) == 0;
        };
        if (make()) {
            FlushChange(native, Flush::Later);
            return true;
        }
        // Somebody else may have been quicker.
        if (errno != EEXIST || !Locate(native, state)) return false;
    }
    if (S_ISDIR(state.st_mode)) return true;
    errno = EEXIST;
    return false;
}

bool CreatePrivateFile(std::string_view path) {
    const std::string native = LocateName(path);
    const OwnChange change(native);
    // What lies there may belong to somebody else, who could read on.
    unlink(native.c_str());
    const Descriptor file(Repeat([&] { return open(native.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600); }));
    return file.IsOpen() && SetMode(file, 0600);
}

bool FlushToDisk(std::FILE* file) {
    // What is no file on a disk (a terminal, a pipe) cannot be flushed further.
    return std::fflush(file) == 0 && (Repeat([&] { return fdatasync(fileno(file)); }) == 0 || errno == EINVAL);
}

FileHandle::~FileHandle() {
    Close();
}

FileHandle::FileHandle(FileHandle&& other) noexcept : descriptor(std::exchange(other.descriptor, -1)) {}

FileHandle& FileHandle::operator=(FileHandle&& other) noexcept {
    if (this != &other) {
        Close();
        descriptor = std::exchange(other.descriptor, -1);
    }
    return *this;
}

bool FileHandle::Open(std::string_view path, Access access, bool create) {
    Close();
    std::string native = WithSlashes(path);
    struct stat state;
    const bool exists = Locate(native, state);
    const bool creates = !exists && create && access == Access::ReadWrite;
    if (!exists && !creates) return false;
    std::optional<OwnChange> change;
    if (creates) change.emplace(native);
    // Where a link leads nowhere, nothing is made at its other end.
    const int flags = (access == Access::Read ? O_RDONLY : O_RDWR) | (creates ? O_CREAT | O_NOFOLLOW : 0) | O_CLOEXEC;
    descriptor = Repeat([&] { return open(native.c_str(), flags, 0666); });
    if (descriptor < 0) return false;
    if (exists && S_ISDIR(state.st_mode)) {
        Close();
        errno = EISDIR;
        return false;
    }
    return true;
}

int64_t FileHandle::Read(int64_t offset, void* to, size_t count) {
    size_t done = 0;
    while (done < count) {
        const ssize_t moved = Repeat(
            [&] { return pread(descriptor, static_cast<char*>(to) + done, count - done, offset + int64_t(done)); });
        if (moved < 0) return -1;
        if (moved == 0) break;
        done += size_t(moved);
    }
    return int64_t(done);
}

int64_t FileHandle::Write(int64_t offset, const void* from, size_t count) {
    size_t done = 0;
    while (done < count) {
        const ssize_t moved = Repeat([&] {
            return pwrite(descriptor, static_cast<const char*>(from) + done, count - done, offset + int64_t(done));
        });
        if (moved < 0) return -1;
        done += size_t(moved);
    }
    return int64_t(done);
}

int64_t FileHandle::GetSize() const {
    struct stat state;
    return fstat(descriptor, &state) == 0 ? int64_t(state.st_size) : -1;
}

std::optional<FileInfo> FileHandle::GetInfo() const {
    struct stat state;
    if (fstat(descriptor, &state) != 0) return std::nullopt;
    return Describe(state);
}

bool FileHandle::SetLength(int64_t length) {
    return Repeat([&] { return ftruncate(descriptor, length); }) == 0;
}

bool FileHandle::Close() {
    return descriptor < 0 || close(std::exchange(descriptor, -1)) == 0;
}

}  // namespace platform
