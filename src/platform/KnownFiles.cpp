/*
 * Remembers for a while which paths exist. The free function asks the innermost living object of
 * its thread, or the disk when there is none.
 */
#include "platform/KnownFiles.h"

#include <utility>

#include "platform/DirectoryCache.h"
#include "platform/Files.h"

namespace platform {

static thread_local KnownFiles* current = nullptr;

bool Exists(const std::string& path) {
    return current ? current->Exists(path) : GetFileInfo(path).has_value();
}

KnownFiles::KnownFiles() : changes(CountOwnChanges()), outer(std::exchange(current, this)) {}

// Objects must go in the reverse order of their making, on the same thread.
KnownFiles::~KnownFiles() {
    current = outer;
}

bool KnownFiles::Exists(const std::string& path) {
    if (const uint64_t now = CountOwnChanges(); now != changes) {
        answers.clear();
        changes = now;
    }
    const auto [answer, isNew] = answers.try_emplace(path);
    if (isNew) answer->second = GetFileInfo(path).has_value();
    return answer->second;
}

}  // namespace platform
