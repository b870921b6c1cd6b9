#include "tests/world/WorldTest.h"

#include "app/App.h"
#include "platform/Files.h"
#include "script/compiler/MacroScript.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/scriptorium/Scriptorium.h"

WorldTest::WorldTest() {
    LoadLanguage();
    std::filesystem::create_directory("Catalogue");
    std::filesystem::copy(GetSourcePath("games/meadow/catalogue/engine.catalogue"), "Catalogue");
    std::string texts =
        "ARRAY \"Navigable CA Indices\" 1\n\"6\"\nARRAY \"World Friendly Name\" 1\n\"place\"\n"
        "ARRAY \"Agent Categories\" 0\nARRAY \"Agent Classifiers\" 0\n";
    for (const char* tag : {"Action Script To Neuron Mappings", "Decision Offsets to Expected Agent Script"}) {
        texts += "ARRAY \"" + std::string(tag) + "\" 14\n";
        for (int i = 0; i < 14; ++i) texts += "\"" + std::to_string(i) + "\"\n";
    }
    game.Write("Catalogue/game.catalogue", texts);
    DirectoryManager::ReadFromConfigurationFiles();
    GetApp().RefreshCatalogue();
    MakeWorld();
    theWorld->name = "Meadow";
    platform::MakeDirectory("My Worlds/Meadow");
}

void WorldTest::MakeWorld() {
    theWorld.reset();
    theWorld = std::make_unique<World>();
    theWorld->ResetToNewWorld();
}

bool WorldTest::Load(const std::string& name, bool useBackup) {
    MakeWorld();
    try {
        return theWorld->Load(name, useBackup, false);
    } catch (const std::exception& error) {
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
    std::unique_ptr<MacroScript> script = ZELKCompiler().Compile(source);
    ASSERT_TRUE(script);
    script->SetClassifier(kind);
    ASSERT_TRUE(theWorld->GetScriptorium().InstallScript(script));
}

bool WorldTest::Exists(const std::string& path) {
    return platform::GetFileInfo(path).has_value();
}
