/*
 * Sets up a game folder with a catalogue and a world called Meadow, and gives the tests their
 * helpers for loading worlds and adding agents and scripts. The texts must be in place before the
 * catalogue is refreshed, and the world is made after that.
 */
#include "tests/world/WorldTest.h"

#include "app/App.h"
#include "platform/Files.h"
#include "script/compiler/MacroScript.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/world/GameTexts.h"

WorldTest::WorldTest() {
    std::filesystem::create_directory("Catalogue");
    std::filesystem::copy(GetSourcePath("games/meadow/catalogue/engine.catalogue"), "Catalogue");
    game.Write("Catalogue/game.catalogue", MakeGameTexts());
    EXPECT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    EXPECT_TRUE(GetApp().RefreshCatalogue());
    MakeWorld();
    theWorld->name = "Meadow";
    platform::MakeDirectory("My Worlds/Meadow");
}

void WorldTest::MakeWorld() {
    // The old world is gone before the new one is constructed, so the two never exist side by
    // side.
    theWorld.reset();
    theWorld = std::make_unique<World>();
    theWorld->ResetToNewWorld();
}

bool WorldTest::Load(const std::string& name, bool useBackup) {
    MakeWorld();
    try {
        return theWorld->Load(name, useBackup, false);
    } catch (const std::exception& error) {
        // An exception becomes a plain false, and its text is kept for the test's message.
        loadError = error.what();
        return false;
    }
}

Agent& WorldTest::AddAgent(const Classifier& kind, Vector2 position) {
    auto* const agent = new Agent;
    agent->classifier = kind;
    agent->position = position;
    agent->unplaced = false;
    GetAgentManager().RegisterAgent(agent->GetSelfHandle());
    return *agent;
}

void WorldTest::InstallScript(const Classifier& kind, const std::string& source) {
    std::unique_ptr<MacroScript> script = Compile(source);
    script->SetClassifier(kind);
    ASSERT_TRUE(theWorld->GetScriptorium().InstallScript(script));
}

bool WorldTest::Exists(const std::string& path) {
    // Folders count as well as files.
    return platform::GetFileInfo(path).has_value();
}
