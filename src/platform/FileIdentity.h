#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Tells a file from another one that has taken its place. A file that was only moved stays itself.
class FileIdentity {
  public:
    FileIdentity() = default;  // of no file
    explicit FileIdentity(std::string_view path);

    bool IsAt(std::string_view path) const;

  private:
    uint64_t device = 0;
    uint64_t number = 0;
    int64_t size = -1;  // no file
    int64_t writeTime = 0;
};

}  // namespace platform
