#include "tests/Support.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>

#include "app/input/InputQueue.h"
#include "common/AuthorSettings.h"
#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "common/Dialect.h"
#include "common/GameClock.h"
#include "common/TickRequests.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/galleries/TintedGalleryCache.h"
#include "persistence/QuillarksArchive.h"
#include "platform/LateWrites.h"
#include "platform/SystemInfo.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/language/ZELKDescription.h"
#include "sound/MidiPlayer.h"
#include "world/GameVariables.h"

namespace fs = std::filesystem;

TestFolder::TestFolder() {
    // What is told of files in it has no links in their paths.
    std::string name = (fs::canonical(fs::temp_directory_path()) / "lantern-test-XXXXXX").string();
    if (!mkdtemp(name.data())) throw std::runtime_error("no folder for the test");
    path = name;
}

TestFolder::~TestFolder() {
    std::error_code ignored;
    fs::remove_all(path, ignored);
    // Else the next test has these files to flush, too, and with many of them a save flushes the whole disk at once.
    platform::FlushWrites();
}

std::string TestFolder::Write(const std::string& name, const std::string& bytes) const {
    const std::string file = *this / name;
    fs::create_directories(fs::path(file).parent_path());
    std::ofstream(file, std::ios::binary) << bytes;
    return file;
}

std::string TestFolder::Read(const std::string& name) const {
    std::ostringstream bytes;
    bytes << std::ifstream(*this / name, std::ios::binary).rdbuf();
    return bytes.str();
}

std::string GetSourcePath(const std::string& name) {
    return std::string(LANTERN_SOURCE_DIR) + "/" + name;
}

void LoadEngineCatalogue(const std::string& language) {
    theCatalogue.Clear();
    Catalogue messages;
    messages.AddDir(GetSourcePath("games/meadow/catalogue"), language);
    theCatalogue.Swap(messages);
}

UserSetting::UserSetting(const std::string& key, const std::string& value) : key(key) {
    // Without a file it would keep nothing.
    if (UserConfig().GetFileName().empty()) UserConfig().Load(std::string(getenv("XDG_CONFIG_HOME")) + "/user.cfg");
    UserConfig().Set(key, value);
}

UserSetting::~UserSetting() {
    UserConfig().Remove(key);
}

void LoadLanguage() {
    if (!theZELKDescription.GetTables().empty()) return;
    RegisterLanguageTables(theZELKDescription, {Dialect::Standard, "2.296 (LX 7.16)", ""});
    RegisterNetworkWords(theZELKDescription);
    FillDispatchTables(theZELKDescription);
}

namespace {

// Each test begins as the program does, whatever ran before it in the same process.
class FreshState : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo& /*test*/) override {
        theClock = {};
        theTickRequests = {};
        theUserSettings = {};
        theAuthorSettings = {};
        theZureVariables = GameVariables("ZURE");
        theDialect = Dialect::Standard;
        theInputQueue = {};
        ClearTintedGalleries();
        QuillarksArchive::SetCompressionLevel(6);
        SetDisplayEngine(nullptr);
        MainCamera& camera = GetMainCamera();
        std::destroy_at(&camera);
        std::construct_at(&camera);
        std::destroy_at(&theMidiPlayer);
        std::construct_at(&theMidiPlayer);
        // No settings, and no key for secrets.
        for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            fs::remove_all(std::string(getenv(variable)) + "/quillarks");
        // SDL keeps the first answer until it is shut down: a test that has settings of its own must not be the first
        // to ask.
        platform::GetDocumentsDirectory();
    }
};

// Tests never open a dialog, and never touch the settings of whoever runs them.
class OwnSurroundings : public testing::Environment {
  public:
    void SetUp() override {
        testing::UnitTest::GetInstance()->listeners().Append(new FreshState);
        // Tests of signals mean the same under nohup.
        signal(SIGHUP, SIG_DFL);
        setenv("OZM_UNATTENDED", "1", 1);
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"}) {
            const std::string directory = folder / variable;
            fs::create_directories(directory);
            fs::permissions(directory, fs::perms::owner_all);
            setenv(variable, directory.c_str(), 1);
        }
        // What processes leave that a test has ended goes with this folder.
        fs::create_directories(folder / "TMPDIR");
        setenv("TMPDIR", (folder / "TMPDIR").c_str(), 1);
        fs::create_directories(folder / "Documents");
        folder.Write("XDG_CONFIG_HOME/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"" + folder / "Documents" + "\"\n");
        fs::create_directories(folder / "work");
        fs::current_path(folder / "work");
    }

  private:
    TestFolder folder;
};

const auto* const surroundings = testing::AddGlobalTestEnvironment(new OwnSurroundings);

}  // namespace
