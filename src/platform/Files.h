#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Files and directories. Every function resolves its paths itself: letter case is ignored and "\" is a separator, as
// game data was written for. A failure is an answer, never an exception; errno then says why.
namespace platform {

enum class Flush { ToDisk, Later };

struct FileInfo {
    bool isDirectory;
    int64_t size;
    int64_t writeTime;  // in units of 100 ns
    bool operator==(const FileInfo&) const = default;
};

struct DirectoryEntry {
    std::string name;
    bool isDirectory;
};

// Players exchange what lies in these, as archives that keep links. Below them no link is followed, whatever is neither
// a file nor a directory counts as missing, and a file that is written takes its place. The directories themselves may
// be links, and so may whatever lies in the exceptions among them.
void SetForeignDirectories(const std::vector<std::string>& directories,
                           const std::vector<std::string>& exceptions = {});

// The path under which the thing lies on disk; what does not exist yet keeps its spelling. For whoever hands the path
// to a stream or a library. Empty where that would follow what must not be followed.
std::string ResolvePath(std::string_view path);
std::string AbsolutePath(std::string_view path);
// True when the path, with "..", links and letter case resolved, is the directory or lies below it.
bool IsInside(std::string_view path, std::string_view directory);

// Nothing when there is no such thing; also the test for existence.
std::optional<FileInfo> GetFileInfo(std::string_view path);
// All entries that match ("*" and "?"; letter case ignored), in order of their upper-cased names, without "." and "..".
// Keep the answer in a variable while you loop over it.
std::optional<std::vector<DirectoryEntry>> ListDirectory(std::string_view directory, std::string_view pattern);

std::optional<std::string> ReadWholeFile(std::string_view path);
// Writes beside the file and replaces it: on failure the old file is untouched and nothing is left over.
bool WriteWholeFile(std::string_view path, std::string_view bytes, Flush flush = Flush::ToDisk);
bool ReplaceFile(std::string_view from, std::string_view to, Flush flush = Flush::ToDisk);
// Fails with EEXIST when the new name is taken.
bool RenameNew(std::string_view from, std::string_view to);
bool CopyFile(std::string_view from, std::string_view to, bool replace, Flush flush = Flush::ToDisk);
// Gives the file a second name, in the place of an old file, without taking room for it. Whoever replaces the one
// leaves the other as it is. A copy where the disk cannot do that.
bool ShareFile(std::string_view from, std::string_view to);
// For whoever writes into a file that is there: what has other names, too, becomes a copy of its own.
bool UnshareFile(std::string_view path);
// True when no such file is left. Never deletes a directory.
bool DeleteFile(std::string_view path);
// True when no such directory is left. Never deletes a file in its place.
bool DeleteTree(std::string_view directory);
// One level. True when the directory is there afterwards.
bool MakeDirectory(std::string_view path);
// Makes an empty file, in the place of an old one, that only its owner may read, where the file system can do so.
bool CreatePrivateFile(std::string_view path);
bool FlushToDisk(std::FILE* file);

enum class Access { Read, ReadWrite };

class FileHandle {
  public:
    FileHandle() = default;
    ~FileHandle();
    FileHandle(FileHandle&& other) noexcept;
    FileHandle& operator=(FileHandle&& other) noexcept;
    FileHandle(const FileHandle&) = delete;
    FileHandle& operator=(const FileHandle&) = delete;

    // Creates a missing file only with create and ReadWrite; never shortens one. A directory is refused.
    bool Open(std::string_view path, Access access, bool create);
    bool IsOpen() const { return descriptor >= 0; }
    int GetDescriptor() const { return descriptor; }
    // The bytes moved: fewer than count only at the end of the file. -1 on an error.
    int64_t Read(int64_t offset, void* to, size_t count);
    int64_t Write(int64_t offset, const void* from, size_t count);
    int64_t GetSize() const;
    // Of the file that is open, whatever has taken its name since.
    std::optional<FileInfo> GetInfo() const;
    bool SetLength(int64_t length);
    // False when something that was written may be lost.
    bool Close();

  private:
    int descriptor = -1;
};

}  // namespace platform
