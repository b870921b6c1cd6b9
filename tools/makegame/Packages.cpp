#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <regex>
#include <set>

#include "app/assets/AgentDependencies.h"
#include "common/Lexer.h"
#include "common/LocalisedFiles.h"
#include "common/pray/PrayBuilder.h"
#include "common/pray/PrayManager.h"
#include "platform/Process.h"
#include "tools/makegame/BodyDrawing.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

namespace fs = std::filesystem;

namespace {

// What the packages are made of, as the engine reads it. Gone with the object: it is no part of the game.
class Parts {
  public:
    explicit Parts(const fs::path& sources) : Parts() {
        MadeFolder made(folder, platform::GetProgramPath());
        for (const fs::path& file : ListSources(sources, ".pic"))
            IsBodyDrawing(file) ? MakeBody(file, made) : MakePicture(file, "Images", made);
        MakeFonts(sources, made);
        MakeSounds(sources, made);
        MakeGenomes(sources, made);
        MakeShaders(sources, made);
        // Packages name files without their folders. Each may have its own copy of what several need.
        std::map<std::string, std::string> texts;
        const auto add = [&](const fs::path& file, const std::string& text) {
            const std::string name = file.filename().string();
            if (const auto [other, isNew] = texts.emplace(name, text); !isNew && other->second == text) return;
            made.Needs(name, {file});
            made.Write(name, text);
        };
        for (const fs::path& file : ListSources(sources, ".zlk")) add(file, ReadScripts(file));
        for (const fs::path& file : ListSources(sources, ".catalogue")) add(file, ReadCatalogue(file));
        for (const fs::path& file : ListSources(sources, ".pray")) add(file, ReadText(file));
        made.PutInPlace();
        const std::vector<fs::path> all(fs::recursive_directory_iterator(folder), {});
        for (const fs::path& file : all)
            if (fs::is_regular_file(file)) fs::rename(file, folder / file.filename());
    }
    ~Parts() {
        std::error_code ignored;
        fs::remove_all(folder, ignored);
    }
    Parts(const Parts&) = delete;
    Parts& operator=(const Parts&) = delete;

    const fs::path& GetFolder() const { return folder; }

  private:
    // The folder goes also when something is wrong with what comes into it.
    Parts() : folder(MakeTemporaryFolder()) {}

    static std::string MakeTemporaryFolder() {
        std::string name = (fs::temp_directory_path() / "makegame.XXXXXX").string();
        if (!mkdtemp(name.data())) throw SourceError(name, "cannot be made");
        return name;
    }

    fs::path folder;
};

// What is wrong with the list, as in "Script Count" and "Script 1"; empty when nothing is. Else the tag to look at,
// too.
std::string FindFaultOfList(const StringIntGroup& agent, const std::string& item, std::string& tag) {
    tag = item + " Count";
    int32_t count = 0;
    if (!agent.GetInteger(tag, count)) return "\"" + tag + "\" is missing";
    for (int32_t i = 1; i <= count; ++i)
        if (const std::string name = item + " " + std::to_string(i); !agent.stringTags.contains(name))
            return "\"" + tag + "\" is " + std::to_string(count) + ", but there is no \"" + name + "\"";
    if (const std::string name = item + " " + std::to_string(count + 1); agent.stringTags.contains(name))
        return "\"" + tag + "\" is " + std::to_string(count) + ", but there is \"" + name + "\" too";
    return "";
}

std::string FindFaultOfAgent(const StringIntGroup& agent, std::string& tag) {
    for (const char* const item : {"Script", "Dependency"})
        if (const std::string fault = FindFaultOfList(agent, item, tag); !fault.empty()) return fault;
    int32_t count = 0;
    agent.GetInteger("Dependency Count", count);
    for (int32_t i = 1; i <= count; ++i) {
        tag = "Dependency Category " + std::to_string(i);
        int32_t category = -1;
        if (!agent.GetInteger(tag, category)) return "\"" + tag + "\" is missing";
        if (GetDependencyDirectory(category) == NoDirectory)
            return std::to_string(category) + " is no category of files: FILE EXST in the manual has them";
    }
    return "";
}

// Of two with one name the game would see the last. No comment is endless: the package has been built.
void CheckNames(const fs::path& source) {
    const std::string text = ReadText(source);
    Lexer lexer(text);
    std::string token;
    const auto read = [&] {
        Lexer::TokenType type = lexer.GetToken(token);
        while (type == Lexer::SymbolOrKeyword && token == "(-") {
            do type = lexer.GetToken(token);
            while (type != Lexer::SymbolOrKeyword || token != "-)");
            type = lexer.GetToken(token);
        }
        return type;
    };
    std::set<std::string> names;
    while (const Lexer::TokenType type = read()) {
        if (type != Lexer::SymbolOrKeyword || token == "@") continue;
        read();
        read();
        if (!names.insert(token).second)
            PrintHint(source, lexer.GetTokenLine(), "\"" + token + "\" is in the package already");
    }
}

// Only players would meet these mistakes. The sources of all agents are noted.
void CheckAgents(const fs::path& source, const fs::path& package, std::map<std::string, fs::path>& agents) {
    PrayManager packages;
    packages.resourceDirectories = {package.parent_path().string()};
    packages.SetFileExtensions({package.extension().string().substr(1)});
    packages.Refresh();
    const std::string text = ReadText(source);
    // Of "kite.agents" and "kite-de.agents" a game reads one only.
    const auto getNeutralName = [](const fs::path& file) {
        const std::string name = file.stem().string();
        return name.substr(0, name.find('-'));
    };
    for (const std::string_view name : packages.GetChunkNamesOfType("AGNT")) {
        const auto [other, isNew] = agents.emplace(name, source);
        if (!isNew && getNeutralName(source) != getNeutralName(other->second))
            PrintHint(source, 0,
                      "a game shows one \"" + other->first + "\" only, and " + other->second.string() + " has it, too");
        const StringIntGroup agent = packages.GetTags(name);
        std::string tag;
        const std::string fault = agent.integerTags.contains("Agent Type") ? FindFaultOfAgent(agent, tag) : "";
        if (fault.empty()) continue;
        const size_t start = text.find("\"" + std::string(name) + "\"");
        const size_t place = text.find("\"" + tag + "\"", start);
        const auto end = text.begin() + ptrdiff_t(std::min(place == std::string::npos ? start : place, text.size()));
        throw SourceError(source, 1 + int(std::count(text.begin(), end, '\n')), fault);
    }
}

// Of files whose names differ only behind a dash the game reads one, and players have packages of others, too.
void CompareNames(std::vector<fs::path> files) {
    std::erase_if(files, [](const fs::path& file) {
        const std::string language = GetLanguageOfFile(file.string());
        if (language.empty() || IsLanguageCode(language)) return false;
        const std::string name = file.filename().string(), start = name.substr(0, name.find('-'));
        PrintHint(file, 0,
                  "the game takes \"" + language + "\" for a language, and reads only one of all files \"" + start +
                      "\" and \"" + start + "-...\", whoever made them");
        return true;
    });
    CompareLanguages(files);
}

std::string CompilePackage(const fs::path& source, const fs::path& parts, std::map<std::string, fs::path>& agents) {
    // In a folder of its own: others may hold agents of the same name.
    const fs::path package = parts / source.stem() / source.stem().concat(".agents");
    fs::create_directories(package.parent_path());
    const PRAYBuilder builder((parts / source.filename()).string(), package.string(), parts.string());
    // It counts lines in its own way.
    static const std::regex place(" ?(Error )?on line [0-9]+\\.? ?|\n");
    if (!builder.succeeded) throw SourceError(source, builder.line, std::regex_replace(builder.problem, place, " "));
    if (!fs::exists(package)) throw SourceError(source, "nothing is in this package: no \"group\", and no \"inline\"");
    CheckNames(source);
    CheckAgents(source, package, agents);
    return ReadSource(package);
}

}  // namespace

void MakePackages(const fs::path& folder, MadeFolder& made) {
    std::vector<fs::path> sources;
    for (const char* const extension : packageSources)
        std::ranges::copy(ListSources(folder, extension), std::back_inserter(sources));
    std::ranges::copy(ListFolders(folder), std::back_inserter(sources));
    // Genomes and the size of packages are checked against the texts of the game.
    const fs::path catalogue = folder.parent_path() / "catalogue";
    std::ranges::copy(ListSources(catalogue, ".catalogue"), std::back_inserter(sources));
    std::ranges::copy(ListFolders(catalogue), std::back_inserter(sources));
    for (const char* const extension : {".pray", ".catalogue"}) CompareNames(ListSources(folder, extension));
    std::vector<fs::path> changed;
    for (const fs::path& source : ListSources(folder, ".pray")) {
        std::vector<fs::path> own = {source};
        std::ranges::copy(sources, std::back_inserter(own));
        if (made.Needs("My Agents/" + source.stem().string() + ".agents", own)) changed.push_back(source);
    }
    if (changed.empty()) return;
    const Parts parts(folder);
    std::map<std::string, fs::path> agents;
    for (const fs::path& source : changed)
        made.Write("My Agents/" + source.stem().string() + ".agents",
                   CompilePackage(source, parts.GetFolder(), agents));
}
