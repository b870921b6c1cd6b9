#include <algorithm>
#include <clocale>
#include <map>
#include <set>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "app/App.h"
#include "app/assets/NeededTexts.h"
#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "common/LocalisedFiles.h"
#include "common/pray/PrayManager.h"
#include "creature/AgentCategories.h"
#include "persistence/FilePath.h"
#include "platform/KnownFiles.h"

namespace {

// The language may be chosen for this game alone, or by the user for all of them.
void ReadLanguageSetting(const std::string& key, std::string& value) {
    UserConfig().GetString(key, value);
    ConfigFile ofGame;
    ofGame.Load("language.cfg");
    ofGame.GetString(key, value);
    ofGame.DropChanges();
}

// Times are written in the user's language. Numbers are not: scripts and files have them in one form only.
void SetLocale() {
    std::string locale = "english";
    ReadLanguageSetting("LanguageCLibrary", locale);
    std::setlocale(LC_TIME, locale.c_str());
    std::setlocale(LC_NUMERIC, "C");
}

// By the directory to which each of them belongs: that of the installed file which it hides, else the main one.
std::map<std::string, std::vector<std::string>> FindTextsOfUser() {
    std::map<std::string, std::vector<std::string>> files;
    const std::string ofUser = DirectoryManager::GetUserDirectory(CatalogueDirectory);
    if (ofUser.empty()) return files;
    std::vector<std::string> directories = {DirectoryManager::GetMainDirectory(CatalogueDirectory)};
    for (int32_t i = 0; i < DirectoryManager::GetDirectoryCount(CatalogueDirectory); ++i)
        directories.push_back(DirectoryManager::GetDirectory(CatalogueDirectory, i, false));
    std::vector<std::string> names;
    ListFilesInDirectory(ofUser, names, "*.catalogue");
    for (const std::string& name : names) {
        const auto place = std::ranges::find_if(
            directories, [&](const std::string& directory) { return platform::Exists(directory + name); });
        files[place == directories.end() ? directories.front() : *place].push_back(ofUser + name);
    }
    return files;
}

// Texts that came with the world. Whatever is wrong with them, the world can be played.
void AddWorldTexts(Catalogue& all, const std::string& language) {
    std::string directory;
    std::vector<std::string> files;
    if (!DirectoryManager::GetWorldDirectoryVersion(CatalogueDirectory, directory, false) ||
        !ListLocalisedFiles(directory, language, "*.catalogue", files))
        return;
    if (Catalogue::GetLoad(files) > Catalogue::MostLoad) {
        FlightRecorder::Log(FlightRecorder::Error, "The texts in %s are not used: there are too many", directory);
        return;
    }
    Catalogue texts;
    try {
        texts.AddDir(directory, language);
    } catch (const Catalogue::Err& error) {
        FlightRecorder::Log(FlightRecorder::Error, "%s", error.what());
    }
    const Catalogue ofGame = all;
    for (const std::string& tag : all.AddTags(texts, IsRuleForPackages))
        FlightRecorder::Log(FlightRecorder::Error, "The texts \"%s\" in %s are not used: the game has its own", tag,
                            directory);
    const std::string lost = FindLostTexts(ofGame, all);
    if (lost.empty()) return;
    FlightRecorder::Log(FlightRecorder::Error, "The texts in %s are not used: the game would lack some of \"%s\"",
                        directory, lost);
    all = ofGame;
}

// The game says which files are packages. What a package may hold stands in the catalogue too.
void RefreshPackages() {
    constexpr const char* tag = "Pray System File Extensions";
    if (!theCatalogue.HasTag(tag)) return;
    std::vector<std::string> extensions;
    for (int32_t i = 0; i < theCatalogue.GetCount(tag); ++i) extensions.push_back(theCatalogue.GetText(tag, i));
    extensions.insert(extensions.end(), {"lxagent", "lxcreature"});
    GetPrayManager().SetFileExtensions(std::move(extensions));
    GetPrayManager().Refresh();
}

}  // namespace

Catalogue App::ReadGameTexts(const std::string& language) {
    auto ofUser = FindTextsOfUser();
    Catalogue all;
    for (int32_t i = 0; i < DirectoryManager::GetDirectoryCount(CatalogueDirectory); ++i) {
        const std::string directory = DirectoryManager::GetDirectory(CatalogueDirectory, i, false);
        Catalogue texts;
        texts.AddDir(directory, language, ofUser[directory]);
        all.CheckTagsAgainst(texts);
        all.Merge(std::move(texts));
    }
    return all;
}

std::map<std::string, std::vector<std::string>> App::ListTextsBeside(const std::string& newFile,
                                                                     const std::set<std::string>& languages) {
    auto ofUser = FindTextsOfUser();
    const auto list = [&](const std::string& language, bool isThere) {
        std::vector<std::string> paths;
        for (int32_t i = 0; i < DirectoryManager::GetDirectoryCount(CatalogueDirectory); ++i) {
            const std::string directory = DirectoryManager::GetDirectory(CatalogueDirectory, i, false);
            std::vector<std::string> others = ofUser[directory];
            // In front: of copies that fit equally well, the first is read.
            if (isThere) others.insert(others.begin(), newFile);
            ListLocalisedFiles(directory, language, "*.catalogue", paths, others);
        }
        std::ranges::sort(paths);
        return paths;
    };
    const bool isTranslation = IsLanguageCode(GetLanguageOfFile(newFile));
    std::map<std::string, std::vector<std::string>> files;
    for (const std::string& language : languages) {
        std::vector<std::string> present = list(language, false);
        const std::vector<std::string> future = list(language, true);
        // The new one may also hide another that has its name in other letter case, such as "de-AT" or "EN".
        if (!isTranslation || future != present || std::ranges::count(future, newFile) > 0)
            files[language] = std::move(present);
    }
    return files;
}

std::string App::GetLanguage() {
    std::string language = "en";
    ReadLanguageSetting("Language", language);
    return language;
}

bool App::RefreshCatalogue() {
    SetLocale();
    const std::string language = GetLanguage();
    Catalogue texts = ReadGameTexts(language);
    if (!theAgentCategories.Read(texts)) {
        ShowErrorMessage(texts.GetText("creature_error", 1), "SensoryFaculty::SetupStaticVariablesFromCatalogue");
        return false;
    }
    // The categories may be others now.
    GetAgentManager().ForEachAgent([](Agent& agent) { agent.derivedCategory = -2; });
    AddWorldTexts(texts, language);
    theCatalogue.Swap(texts);
    RefreshPackages();
    return true;
}
