#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>

namespace platform {

// Is there a file or directory of that name?
bool Exists(const std::string& path);

// While it lives, its thread remembers what exists: whoever reads a saved world asks for the same few pictures
// thousands of times. Files that the program itself makes or deletes are seen at once, those of others afterwards.
class KnownFiles {
  public:
    KnownFiles();
    ~KnownFiles();
    KnownFiles(const KnownFiles&) = delete;
    KnownFiles& operator=(const KnownFiles&) = delete;

    bool Exists(const std::string& path);

  private:
    std::unordered_map<std::string, bool> answers;
    uint64_t changes;  // of our own, when these answers were given
    KnownFiles* const outer;
};

}  // namespace platform
