/*
 * Checks or installs the files that an agent's package lists. It first reads the whole list and
 * stops at the first mistake, and only then touches files, so a faulty list changes nothing. The
 * number returned tells both the kind of fault and the place in the list.
 */
#include "app/assets/AgentDependencies.h"

#include <set>
#include <utility>
#include <vector>

#include "app/assets/AssetInstaller.h"
#include "common/FileNames.h"
#include "common/pray/PrayManager.h"

DirectoryKind GetDependencyDirectory(int32_t category) {
    switch (category) {
        case SoundsDirectory:
        case ImagesDirectory:
        case GeneticsDirectory:
        case BodyDataDirectory:
        case OverlayDataDirectory:
        case BackgroundsDirectory:
        case CatalogueDirectory:
        case ExportedQuillarksDirectory:
        case ResourceFilesDirectory:
            return DirectoryKind(category);
        // The one number that is not itself the directory's value and has to be translated.
        case 12:
            return ShadersDirectory;
        default:
            return NoDirectory;
    }
}

int32_t ScanAgentDependencies(const std::string& agentName, bool install) {
    // The list and the files come from the same version of the package.
    GetPrayManager().UpdatePackageOf(agentName);
    const StringIntGroup tags = GetPrayManager().GetTags(agentName);
    int32_t agentType = 0;
    int32_t count = 0;
    if (!tags.GetInteger("Agent Type", agentType)) return -1;
    if (!tags.GetInteger("Dependency Count", count)) return -2;

    std::vector<std::pair<std::string, DirectoryKind>> files;
    // The counter is wider than count, so it can pass even the largest count without overflowing.
    // A count of zero or less skips the loop, and the result is 0.
    for (int64_t n = 1; n <= count; ++n) {
        std::string name;
        int32_t category = 0;
        // With a count of 3 and a fault at file 2, a missing name gives -4, a missing category -10
        // and an unknown category 8.
        if (!tags.GetString("Dependency " + std::to_string(n), name)) return int32_t(-(n + 2));
        if (!tags.GetInteger("Dependency Category " + std::to_string(n), category))
            return int32_t(-2 * int64_t(count) - (n + 2));
        const DirectoryKind directory = GetDependencyDirectory(category);
        if (directory == NoDirectory) return int32_t(2 * int64_t(count) + n);
        SanitiseFileName(name);
        files.emplace_back(std::move(name), directory);
    }

    const std::string package = GetPrayManager().GetChunkParentFile(agentName);
    // While this lives, rebuilding creature bodies and reloading shaders wait; its end does them
    // once for all files, also on an early return.
    const DependencyBatch batch;
    // A list may name the same large file a hundred thousand times, each time in another spelling.
    std::set<std::pair<std::string, DirectoryKind>> done;
    // Repeated entries are skipped but still counted: for A, A, B with B missing the result is 3.
    // Files installed before the missing one stay.
    for (size_t i = 0; i < files.size(); ++i)
        if (done.insert(files[i]).second && !InstallDependencyFile(files[i].first, files[i].second, install, package))
            return int32_t(i + 1);
    return 0;
}
