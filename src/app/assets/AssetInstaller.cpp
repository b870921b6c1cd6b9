#include "app/assets/AssetInstaller.h"

#include "common/FileNames.h"
#include "common/pray/PrayManager.h"
#include "persistence/FilePath.h"
#include "platform/Files.h"

bool InstallDependencyFile(std::string name, int32_t directoryKind, bool install, const std::string& parentFile) {
    if (directoryKind < 0) return false;
    SanitiseFileName(name);
    if (name.empty()) return false;
    const bool isPacked = GetPrayManager().CheckChunk(name) != PrayManager::Missing;
    const FilePath file = FilePath(name, directoryKind).InLowerCase();
    if (file.Exists()) return true;
    if (!install || !isPacked) return isPacked;
    const PrayChunkPtr content = GetPrayManager().GetChunk(name, parentFile);
    return platform::WriteWholeFile(file.GetPathForNewFile(), *content, platform::Flush::Later);
}
