#pragma once

#include <cstdint>
#include <string>

// Puts a file that came in a package into its directory, in place of an older one: whoever shows that one shows the new
// one from then on. Where this is not possible, the next start installs it. Without install it only looks whether the
// file is in either place. The copy in the given package is preferred.
//
// False when the file is missing, or holds damaged texts, or a damaged image in place of a sound one. An older one
// stays when the new one cannot be written.
bool InstallDependencyFile(std::string name, int32_t directoryKind, bool install, const std::string& parentFile);

// While many files are installed: what takes long is done once, at the end.
class DependencyBatch {
  public:
    DependencyBatch();
    ~DependencyBatch();
    DependencyBatch(const DependencyBatch&) = delete;
    DependencyBatch& operator=(const DependencyBatch&) = delete;
};
