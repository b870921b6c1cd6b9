#include <algorithm>
#include <array>
#include <cstdio>
#include <map>
#include <set>
#include <span>
#include <sstream>
#include <vector>

#include "app/assets/NeededTexts.h"
#include "common/CatalogueTextError.h"
#include "common/ConfigLine.h"
#include "common/FileNames.h"
#include "common/LocalisedFiles.h"
#include "platform/Files.h"
#include "platform/Process.h"
#include "platform/TextEncoding.h"
#include "script/compiler/MacroScript.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/scriptorium/ScriptFileReader.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

namespace fs = std::filesystem;

namespace {

// "zelk" stands for all of the engine's own messages.
constexpr NeededTexts neededTags[] = {{"zelk", 0},
                                      {"World Friendly Name", 1},
                                      {"Pointer Information", 3},
                                      {"Navigable CA Indices", 0},
                                      {"Agent Categories", 0},
                                      {"Agent Classifiers", 0},
                                      {"Action Script To Neuron Mappings", 14},
                                      {"Decision Offsets to Expected Agent Script", 14}};

ScriptFile ReadScriptText(const std::string& text) {
    std::istringstream input(text);
    return ReadScriptFile(input);
}

// The compiler gets each script as one line. The line of the file is the first one with which the script reaches as far
// as the place.
template <typename GetScript>
int FindLine(const std::string& text, GetScript getScript, size_t place) {
    std::vector<size_t> lineEnds;
    for (size_t end = 0; end < text.size(); lineEnds.push_back(end))
        end = std::min(text.find('\n', end), text.size()) + 1;
    const size_t length = std::min(place + 1, getScript(ReadScriptText(text)).size());
    const auto line = std::ranges::partition_point(
        lineEnds, [&](size_t end) { return getScript(ReadScriptText(text.substr(0, end))).size() < length; });
    return 1 + int(line - lineEnds.begin());
}

// What the game would pass over without a word.
void CheckHeadings(const fs::path& file, const std::string& text) {
    std::istringstream lines(text);
    int number = 0;
    bool isRemoval = false, isOver = false;
    std::set<std::array<int, 4>> classifiers;
    for (std::string line; std::getline(lines, line);) {
        ++number;
        std::istringstream words(line);
        std::string word;
        if (!(words >> word) || word[0] == '*') continue;
        if (isOver) throw SourceError(file, number, "nothing can follow the script for the removal (rscr)");
        isRemoval |= word == "rscr";
        isOver = isRemoval && word == "endm";
        if (word != "scrp") continue;
        std::array<int, 4> classifier;
        for (int& item : classifier)
            if (!(words >> item))
                throw SourceError(file, number, "four numbers must follow scrp: family, genus, species and event");
        if (!classifiers.insert(classifier).second)
            PrintHint(file, number, "this script takes the place of one above, which has the same numbers");
    }
}

// The others are files that the catalogue holds already: each tag stands in one of them.
std::string AddCatalogue(const fs::path& file, Catalogue& catalogue, std::span<const std::string> others = {}) {
    std::string text = ReadText(file);
    try {
        catalogue.ReadText(text, file.string());
    } catch (const CatalogueTextError& error) {
        const std::string tag = error.GetTag();
        const auto other = std::ranges::find_if(others, [&tag](const std::string& candidate) {
            Catalogue alone;
            AddCatalogue(candidate, alone);
            return alone.HasTag(tag);
        });
        throw SourceError(file, error.GetLine(),
                          error.GetProblem() + (tag.empty() ? "" : ": \"" + tag + "\"") +
                              (other == others.end() ? "" : " stands in " + *other + " already"));
    }
    return text;
}

// Who plays in another language gets "words-de.catalogue" in place of "words.catalogue": what it lacks is missing then.
void ReportMissingTranslations(const fs::path& file, const fs::path& first) {
    Catalogue own, complete;
    AddCatalogue(file, own);
    AddCatalogue(first, complete);
    for (const std::string_view tag : complete.FindTags(""))
        if (!own.HasTag(tag) || own.GetCount(tag) < complete.GetCount(tag))
            PrintHint(file, 0,
                      "\"" + std::string(tag) + "\" is not complete, as it is in " + first.filename().string());
}

// The game runs what lies in the folders of "scripts". Without a "000 Switcher" it begins with the files beside them,
// and BOOT reads one folder deeper.
void ReportIdleScripts(const fs::path& folder, const std::vector<fs::path>& files) {
    std::vector<std::string> places;
    for (const fs::path& file : files) places.push_back(ToLower(file.lexically_relative(folder).string()));
    const bool hasSwitcher =
        std::ranges::any_of(places, [](const std::string& place) { return place.starts_with("000 switcher/"); });
    for (size_t i = 0; i < files.size(); ++i) {
        const std::string& place = places[i];
        const auto depth = std::ranges::count(place, '/');
        const bool isRead = depth == 1 || (depth == 0 && !hasSwitcher) || (depth == 2 && place.starts_with("subboot "));
        const bool isHidden = place.starts_with('.') || place.find("/.") != std::string::npos;
        if (!isRead && !isHidden)
            PrintHint(files[i], 0,
                      "it never runs: the game reads what lies in a folder of \"scripts\", and nothing deeper");
    }
}

// The engine writes into the made file when somebody has played, so that this may be newer than a source with more in
// it.
std::string AddNewSettings(std::string text, const std::map<std::string, std::string>& settings) {
    // What is chosen in the game.
    static const std::set<std::string> ofPlayer = {"FullScreen", "InterfaceScale"};
    std::map<std::string, std::string> present;
    std::istringstream lines(text);
    for (std::string line, key, value; std::getline(lines, line);)
        if (ReadConfigLine(line, key, value)) present[key] = value;
    ConfigChanges changes;
    for (const auto& [key, value] : settings) {
        const auto old = present.find(key);
        if (old == present.end() || (old->second != value && !ofPlayer.contains(key))) changes[key] = value;
    }
    return changes.empty() ? text : ChangeConfigText(text, changes);
}

// By the folder that they lie in.
const std::map<std::string, std::set<std::string>> sourceKinds = {
    {"catalogue", {".catalogue"}},
    {"scripts", {".zlk"}},
    {"sprites", {".pic", ".font"}},
    {"scenes", {".pic"}},
    {"body", {".pic"}},
    {"shaders", {".frag", ".glsl"}},
    {"sounds", {".tune"}},
    {"music", {".music", ".tune"}},
    {"genetics", {".genome"}},
    {"packages", {std::begin(packageSources), std::end(packageSources)}},
};

// A link may lead to itself.
bool IsFolder(const fs::directory_entry& entry) {
    std::error_code leadsNowhere;
    return entry.is_directory(leadsNowhere);
}

bool IsLeftByEditor(const fs::directory_entry& entry) {
    const std::string name = entry.path().filename().string();
    return name.starts_with('.') || name.ends_with('~') || (name.starts_with('#') && name.ends_with('#'));
}

// Named like the source that it lies beside: the lock of Emacs on a file with unsaved changes, a link that leads
// nowhere, and what macOS puts beside each file on disks of other systems.
bool IsBesideSource(const fs::directory_entry& entry) {
    const std::string name = entry.path().filename().string();
    return name.starts_with(".#") || name.starts_with("._");
}

// The file is a source, or the folder holds some. A game that was made there has texts of the same kinds.
bool HasSources(const fs::directory_entry& entry) {
    if (!IsFolder(entry))
        return std::ranges::any_of(sourceKinds, [extension = entry.path().extension().string()](const auto& kind) {
            return kind.second.contains(extension);
        });
    const std::vector<fs::directory_entry> content(
        fs::recursive_directory_iterator(entry.path(), fs::directory_options::skip_permission_denied), {});
    return std::ranges::any_of(content, [](const auto& inner) { return !IsFolder(inner) && HasSources(inner); }) &&
           std::ranges::none_of(content,
                                [](const auto& inner) { return inner.path().filename() == MadeFolder::ListName; });
}

}  // namespace

void PrintHint(const fs::path& file, int line, const std::string& text) {
    std::fprintf(stderr, "%s\n", SourceError(file, line, "hint: " + text).what());
}

void CompareLanguages(const std::vector<fs::path>& files) {
    const auto split = [](const fs::path& file) {
        const std::string name = file.filename().string();
        return std::pair(name.substr(0, name.find_first_of("-.")), GetLanguageOfFile(name));
    };
    for (const fs::path& file : files) {
        const auto [name, code] = split(file);
        if (code.empty()) continue;
        const bool isTranslation = IsLanguageCode(code);
        const auto other = std::ranges::find_if(files, [&](const fs::path& candidate) {
            const auto [otherName, otherCode] = split(candidate);
            return otherName == name && (isTranslation ? otherCode.empty() : candidate.filename() != file.filename());
        });
        if (other == files.end()) continue;
        if (!isTranslation)
            PrintHint(file, 0,
                      "the game takes \"" + code + "\" for a language, and reads either this file or " +
                          other->filename().string());
        else if (file.extension() == ".catalogue")
            ReportMissingTranslations(file, *other);
    }
}

std::string ReadSource(const fs::path& file) {
    auto text = platform::ReadWholeFile(file.string());
    if (!text) throw SourceError(file, "cannot be read");
    if (text->starts_with(byteOrderMark)) text->erase(0, byteOrderMark.size());
    return *text;
}

std::string ReadText(const fs::path& file) {
    const std::string text = ReadSource(file);
    if (!platform::IsUtf8(text)) return text;
    std::string letters = platform::FromUtf8(text);
    const std::string known = platform::ToUtf8(letters);
    const auto unknown = std::ranges::mismatch(text, known).in1;
    if (unknown == text.end()) return letters;
    const auto end = std::find_if(unknown + 1, text.end(), [](char byte) { return (byte & 0xC0) != 0x80; });
    throw SourceError(file, 1 + int(std::count(text.begin(), unknown, '\n')),
                      "the game has no letter \"" + std::string(unknown, end) + "\"");
}

std::string ReadScripts(const fs::path& file) {
    const std::string text = ReadText(file);
    CheckHeadings(file, text);
    const ScriptFile scripts = ReadScriptText(text);
    const auto test = [&](auto getScript) {
        const std::string source = getScript(scripts);
        ZELKCompiler compiler;
        if (!source.empty() && !compiler.Compile(source))
            throw SourceError(file, FindLine(text, getScript, size_t(compiler.GetErrorPosition())),
                              compiler.GetErrorText());
    };
    for (size_t i = 0; i < scripts.eventScripts.size(); ++i)
        test([i](const ScriptFile& part) {
            return i < part.eventScripts.size() ? part.eventScripts[i].source : std::string();
        });
    for (size_t i = 0; i < scripts.installScripts.size(); ++i)
        test([i](const ScriptFile& part) {
            return i < part.installScripts.size() ? part.installScripts[i] : std::string();
        });
    test([](const ScriptFile& part) { return part.removalScript; });
    return text;
}

std::string ReadCatalogue(const fs::path& file) {
    Catalogue alone;
    return AddCatalogue(file, alone);
}

std::vector<fs::path> ListSources(const fs::path& folder, const std::string& extension) {
    std::vector<fs::path> files;
    if (!fs::exists(folder)) return files;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (entry.path().extension() != extension || IsBesideSource(entry) || IsFolder(entry)) continue;
        if (std::error_code ignored; !entry.exists(ignored))
            throw SourceError(entry.path(), "is a link that leads nowhere");
        files.push_back(entry.path());
    }
    std::ranges::sort(files);
    return files;
}

std::vector<fs::path> ListFolders(const fs::path& folder) {
    if (!fs::exists(folder)) return {};
    std::vector<fs::path> folders = {folder};
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (IsFolder(entry)) folders.push_back(entry.path());
    return folders;
}

void MakeSettings(const fs::path& game, MadeFolder& made) {
    const std::string machineFile = "machine.cfg", serverFile = "server.cfg";
    for (const std::string& name : {machineFile, std::string("user.cfg"), serverFile}) {
        if (name == serverFile && !fs::exists(fs::symlink_status(game / name))) continue;
        const std::string text = ReadText(game / name);
        std::istringstream lines(text);
        std::string line, key, value;
        std::map<std::string, std::string> settings;
        for (int number = 1; std::getline(lines, line); ++number) {
            if (!ReadConfigLine(line, key, value))
                throw SourceError(game / name, number,
                                  "a line holds a name and a value, in quotes if they have blanks");
            if (!key.empty()) settings[key] = value;
        }
        for (const char* const needed : {"Game Name", "Main Directory"})
            if (name == machineFile && !settings.contains(needed))
                throw SourceError(game / name, "the line \"" + std::string(needed) + "\" is missing");
        const std::string present = made.Read(name);
        const bool isOld = made.Needs(name, {game / name});
        const std::string wanted = isOld ? text : AddNewSettings(present, settings);
        if (isOld || wanted != present) made.Write(name, wanted);
    }
}

void MakeCatalogues(const fs::path& folder, MadeFolder& made) {
    const std::vector<fs::path> sources = ListSources(folder, ".catalogue");
    for (const fs::path& file : sources) {
        const std::string text = ReadCatalogue(file);
        const std::string name = "Catalogue/" + file.filename().string();
        if (made.Needs(name, {file})) made.Write(name, text);
    }
    // Together, as the game reads them: from one folder. What else lies there is none of them.
    std::vector<std::string> files;
    ListLocalisedFiles(folder.string(), "en", "", files, {sources.begin(), sources.end()});
    std::ranges::sort(files);
    theCatalogue.Clear();
    for (size_t i = 0; i < files.size(); ++i) AddCatalogue(files[i], theCatalogue, std::span(files).first(i));
    for (const auto& [tag, count] : neededTags)
        if (!theCatalogue.HasTag(tag) || theCatalogue.GetCount(tag) < count)
            throw SourceError(folder, "no game starts without the tag \"" + std::string(tag) + "\"" +
                                          (count > 0 ? " and its " + std::to_string(count) + " texts" : "") +
                                          ": see the catalogues of games/least");
    if (theCatalogue.GetCount("Agent Categories") != theCatalogue.GetCount("Agent Classifiers"))
        throw SourceError(folder, "no game starts without as many \"Agent Classifiers\" as \"Agent Categories\"");
    CompareLanguages(sources);
}

void MakeScripts(const fs::path& folder, MadeFolder& made) {
    const std::vector<fs::path> files = ListSources(folder, ".zlk");
    ReportIdleScripts(folder, files);
    for (const fs::path& file : files) {
        const std::string name = "Bootstrap/" + file.lexically_relative(folder).string();
        if (made.Needs(name, {file})) made.Write(name, ReadScripts(file));
    }
}

std::vector<fs::path> FindIdleFiles(const fs::path& source) {
    std::vector<fs::path> idle;
    for (const auto& [folder, extensions] : sourceKinds) {
        if (!fs::exists(source / folder)) continue;
        for (const auto& entry : fs::recursive_directory_iterator(source / folder)) {
            // What lies behind a link to a folder is not looked for.
            if ((IsFolder(entry) && !entry.is_symlink()) || IsLeftByEditor(entry)) continue;
            if (!extensions.contains(entry.path().extension().string())) idle.push_back(entry.path());
        }
    }
    // Beside these folders lies whatever the author likes. But a source there is in the wrong place, or its folder has
    // the wrong name.
    for (const auto& entry : fs::directory_iterator(source))
        if (!sourceKinds.contains(entry.path().filename().string()) && !IsLeftByEditor(entry) && HasSources(entry))
            idle.push_back(entry.path());
    std::ranges::sort(idle);
    return idle;
}

size_t MakeGame(const fs::path& source, const fs::path& target) {
    MadeFolder made(target, platform::GetProgramPath());
    MakeSettings(source, made);
    MakeCatalogues(source / "catalogue", made);
    MakeScripts(source / "scripts", made);
    MakePictures(source / "sprites", "Images", made);
    MakeFonts(source / "sprites", made);
    MakePictures(source / "scenes", "Backgrounds", made);
    MakeBodies(source / "body", made);
    MakeShaders(source / "shaders", made);
    MakeSounds(source / "sounds", made);
    MakeMusic(source / "music", made);
    ReportMissingTexts(source / "genetics");
    MakeGenomes(source / "genetics", made);
    MakePackages(source / "packages", made);
    const size_t newCount = made.PutInPlace();
    made.RemoveOthers();
    return newCount;
}
