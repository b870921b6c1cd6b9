#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/Files.h"

namespace platform {

enum class View {
    Read,
    Shared,   // writes reach the file
    Private,  // writes stay in this view
};

// One view of a mapped file. A mapped file must never become shorter: that is why files are replaced, not rewritten.
// Other programs may do it all the same; see FillLostPage.
class FileMapping {
  public:
    FileMapping() = default;
    ~FileMapping();
    FileMapping(const FileMapping&) = delete;
    FileMapping& operator=(const FileMapping&) = delete;

    // Size 0 means the whole file; an empty file is refused. A shared view beyond the end makes the file grow. The view
    // does not need the file handle any more.
    bool Open(const FileHandle& file, size_t size, View view);
    // Another view of the same bytes, of the same size or smaller (0: the same); lives on when the first is closed.
    bool OpenSecondView(const FileMapping& other, size_t size);
    void Close();

    uint8_t* Data() const { return data; }
    size_t Size() const { return size; }

  private:
    uint8_t* data = nullptr;
    size_t size = 0;
    View view = View::Read;
};

// After a read or write behind the end that a mapped file has got: puts zeros there. False when the address belongs to
// no view.
bool FillLostPage(void* address);

}  // namespace platform
