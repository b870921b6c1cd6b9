#include <algorithm>
#include <sstream>
#include <vector>

#include "common/Catalogue.h"
#include "common/Exceptions.h"
#include "platform/Files.h"
#include "script/compiler/MacroScript.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/scriptorium/ScriptFileReader.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

namespace fs = std::filesystem;

namespace {

void TestScript(const fs::path& file, const std::string& source) {
    ZELKCompiler compiler;
    if (!source.empty() && !compiler.Compile(source)) throw SourceError(file, compiler.DescribeError(source));
}

}  // namespace

std::string ReadSource(const fs::path& file) {
    const auto text = platform::ReadWholeFile(file.string());
    if (!text) throw SourceError(file, "cannot be read");
    return *text;
}

std::string ReadScripts(const fs::path& file) {
    const std::string text = ReadSource(file);
    std::istringstream input(text);
    const ScriptFile scripts = ReadScriptFile(input);
    for (const EventScript& script : scripts.eventScripts) TestScript(file, script.source);
    for (const std::string& script : scripts.installScripts) TestScript(file, script);
    TestScript(file, scripts.removalScript);
    return text;
}

std::vector<fs::path> ListSources(const fs::path& folder, const std::string& extension) {
    std::vector<fs::path> files;
    if (!fs::exists(folder)) return files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file() && entry.path().extension() == extension) files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

void MakeSettings(const fs::path& game, MadeFolder& made) {
    for (const char* const name : {"machine.cfg", "user.cfg"})
        if (made.Needs(name, {game / name})) made.Write(name, ReadSource(game / name));
}

void MakeCatalogues(const fs::path& folder, const fs::path& messages, MadeFolder& made) {
    std::vector<fs::path> files = ListSources(folder, ".catalogue");
    if (!messages.empty()) files.push_back(messages);
    bool isNew = false;
    for (const fs::path& file : files) {
        const std::string name = "Catalogue/" + file.filename().string();
        if (!made.Needs(name, {file})) continue;
        made.Write(name, ReadSource(file));
        isNew = true;
    }
    if (!isNew) return;
    try {
        Catalogue().AddDir((made / "Catalogue").string(), "en");
    } catch (const BasicException& error) {
        throw SourceError(folder, error.what());
    }
}

void MakeScripts(const fs::path& folder, MadeFolder& made) {
    for (const fs::path& file : ListSources(folder, ".zlk")) {
        const std::string name = "Bootstrap/" + fs::relative(file, folder).string();
        if (made.Needs(name, {file})) made.Write(name, ReadScripts(file));
    }
}
