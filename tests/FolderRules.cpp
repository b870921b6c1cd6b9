/*
 * Finds for each file below src the folder whose rule governs it, and reports each quoted include
 * that leads neither into that folder nor into one its rule lists. Files under no rule are passed
 * over. Includes are found as text at the very beginning of a line, so inactive branches count
 * too.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <vector>

#include "tests/Support.h"

namespace fs = std::filesystem;

namespace {

// What the sources of a folder may include besides their own folder's headers. The longest name that fits a source
// counts; the folders that are missing here are free.
const std::map<std::string, std::vector<std::string>> rules = {
    {"platform", {}},
    {"common", {"platform"}},
    {"persistence", {"common", "platform"}},
    {"sound", {"common", "persistence", "platform"}},
    {"network/client", {"platform"}},
    {"world", {"agents", "common", "creature", "display", "network", "persistence", "platform", "script", "sound"}},
    {"world/map", {"common", "persistence"}},
    {"script/compiler", {"common", "persistence", "script/language"}},
    {"creature/brain", {"common", "creature", "persistence"}},
    {"display", {"agents", "app/input", "common", "creature", "persistence", "platform", "world"}},
    {"display/engine", {"common", "display/images", "platform"}},
    {"display/images", {"common", "display/engine", "persistence", "platform"}},
    {"display/galleries", {"common", "display/engine", "display/images", "persistence", "platform"}},
    {"display/renderer", {"common", "display/engine", "display/images", "platform"}},
    {"display/gpu", {"common", "display/engine", "display/images", "display/scene", "platform"}},
};

// The slash keeps apart names that begin alike: display/engine holds display/engine/A.h but not
// display/engines/A.h. Deeper folders count as inside.
bool IsInside(const std::string& path, const std::string& folder) {
    return path.starts_with(folder + "/");
}

}  // namespace

TEST(FolderRules, AreKeptByAllSources) {
    const fs::path root = GetSourcePath("src");
    size_t checked = 0;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(root)) {
        const std::string source = entry.path().lexically_relative(root).string();
        // Points at a key of the constant map. The last match wins: display/gpu/A.cpp gets
        // display, then display/gpu.
        const std::string* folder = nullptr;
        // In ascending order: a folder comes before those in it.
        for (const auto& [name, allowed] : rules)
            if (IsInside(source, name)) folder = &name;
        if (!folder || !entry.is_regular_file()) continue;
        ++checked;
        std::ifstream text(entry.path());
        const std::string beginning = "#include \"";
        int number = 1;
        for (std::string line; std::getline(text, line); ++number) {
            if (!line.starts_with(beginning)) continue;
            // In #include "common/Geometry.h" the last quote is at 27, and 27 - 10 leaves the
            // path's 17 characters.
            const std::string header = line.substr(beginning.size(), line.rfind('"') - beginning.size());
            // Made by the build.
            if (header.find('/') == std::string::npos) continue;
            // A narrower rule replaces the wider one: a source in world/map may not include
            // world/A.h.
            EXPECT_TRUE(IsInside(header, *folder) ||
                        std::ranges::any_of(rules.at(*folder),
                                            [&](const std::string& allowed) { return IsInside(header, allowed); }))
                << "src/" << source << ":" << number << ": " << *folder << " may not include " << header;
        }
    }
    // Without this, a tree where no file falls under a rule would pass.
    EXPECT_GT(checked, 0u);
}
