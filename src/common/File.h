#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "common/Exceptions.h"
#include "platform/Files.h"

// The owner of one open file, read and written at a running position.
class File {
  public:
    // Raised at 100 when opening failed, at 83 for an empty file, at 155 when creating failed.
    class FileException : public NumberedException<int16_t> {
      public:
        using NumberedException::NumberedException;
    };

    File() = default;
    explicit File(const std::string& fileName);
    virtual ~File() = default;

    // Opens an existing file and gives its length. An empty one is an error, but stays open.
    virtual uint32_t Open(const std::string& fileName, platform::Access access = platform::Access::Read);
    // Opens the file, or creates it when missing; an existing file keeps its content (see SetLength).
    virtual uint32_t Create(const std::string& fileName, platform::Access access = platform::Access::ReadWrite);
    void Close();

    // Read and Write give the number of bytes moved; the position grows by as many.
    uint32_t Read(void* to, uint32_t count);
    uint32_t Write(const void* from, uint32_t count);
    // Does nothing beyond the length.
    void Seek(uint32_t offset);
    // Every writer of a whole file ends with it, or the tail of a longer old file stays.
    bool SetLength(uint32_t newLength);

    bool IsOpen() const { return handle.IsOpen(); }
    uint32_t GetPosition() const { return position; }
    uint32_t GetLength() const { return length; }
    const std::string& GetName() const { return name; }
    const platform::FileHandle& GetHandle() const { return handle; }

  private:
    uint32_t position = 0;
    uint32_t length = 0;  // as it was when the file was opened
    platform::FileHandle handle;
    std::string name;
};

// Walks the entries of a directory that match a pattern such as "Sounds\*.wav", files and directories alike, with "."
// and ".." in front when the pattern matches them.
class DirectorySearch {
  public:
    explicit DirectorySearch(const std::string& pattern);
    bool HasEntry() const { return next < entries.size(); }
    // The directory part of the pattern and the entry's name.
    std::string GetPath() const { return directory + entries[next].name; }
    bool IsDirectory() const { return entries[next].isDirectory; }
    void Advance() { ++next; }

  private:
    std::string directory;
    std::vector<platform::DirectoryEntry> entries;
    size_t next = 0;
};
