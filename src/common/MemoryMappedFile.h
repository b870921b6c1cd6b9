#pragma once

#include <cstdint>
#include <string>

#include "common/Exceptions.h"
#include "platform/FileMapping.h"

// A whole file in memory, read and written in place through a cursor. The file itself does not stay open: a game has
// more galleries than a process may have open files.
class MemoryMappedFile {
  public:
    // Raised at 106 when the file cannot be mapped, at 138 when it cannot be viewed.
    class MemoryMappedFileException : public NumberedException<int16_t> {
      public:
        using NumberedException::NumberedException;
    };

    MemoryMappedFile() = default;
    virtual ~MemoryMappedFile() = default;

    // Creates a missing file. Size 0 means the whole file; with write access a larger size makes the file grow.
    void Open(const std::string& fileName, platform::Access access = platform::Access::Read, uint32_t wantedSize = 0);
    // As Open, but what is written stays in memory.
    void OpenPrivate(const std::string& fileName);
    // A view of the same file as another object's; never opened from a file again. The bytes before the start are left
    // out: offsets count from there.
    void OpenSecondView(const MemoryMappedFile& other, uint32_t wantedSize, uint32_t start = 0);
    void Close();

    bool IsOpen() const { return mapping.Data() != nullptr; }
    uint8_t* GetData() const { return mapping.Data() + start; }
    uint32_t GetSize() const { return size; }
    uint32_t GetPosition() const { return position; }
    // To an offset that is not beyond the size; else nothing.
    void Seek(uint32_t offset);
    // Both move the cursor by count in any case. False, and nothing is moved, when fewer bytes remain.
    bool Read(void* to, uint32_t count);
    bool Write(const void* from, uint32_t count);
    bool IsMappedExternally() const { return mappedExternally; }

  private:
    void Map(const std::string& fileName, platform::Access access, uint32_t wantedSize, platform::View view);
    // The bytes at the cursor, which moves on over them; null when fewer remain.
    uint8_t* Take(uint32_t count);

    platform::FileMapping mapping;
    uint32_t start = 0;  // what lies before it in the mapping does not count
    uint32_t size = 0;
    uint32_t position = 0;
    bool writable = false;
    bool mappedExternally = false;
};
