#pragma once

#include <string>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "tests/persistence/GameFolder.h"
#include "tests/script/ScriptTest.h"
#include "world/World.h"

// A game in a folder of its own, and an empty world with the name "Meadow".
class WorldTest : public ScriptTest {
  protected:
    WorldTest();
    ~WorldTest() override { theWorld.reset(); }

    // Instead of the present one: a new world, as every load begins.
    static void MakeWorld();
    // Into a new world; false also when it throws. The text of the error is kept.
    bool Load(const std::string& name = "Meadow", bool useBackup = false);
    // At the given place of the map.
    static Agent& AddAgent(const Classifier& kind, Vector2 position = {100, 100});
    static void InstallScript(const Classifier& kind, const std::string& source);
    static bool Exists(const std::string& path);

    GameFolder game;
    std::string loadError;
    const std::string archive = "My Worlds/Meadow/VozudOvaRidAzevUzUdeDozev";
};
