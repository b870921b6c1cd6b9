#include <gtest/gtest.h>

#include <filesystem>

#include "tests/engine/RunningGame.h"

namespace {

// Meadlings that go from world to world. Every world has one room.
class Journeys : public testing::Test {
  protected:
    Journeys() {
        std::filesystem::remove_all(game.GetDirectory() + "/Bootstrap");
        game.Write("Bootstrap/000 Switcher/start.zlk", "load \"Hill\"\n");
        game.Write("Bootstrap/010 room/room.zlk",
                   "mapk mapd 2000 1000 setv va00 addm 0 0 2000 1000 \"\" setv va00 addr va00 0 2000 0 0 900 900\n");
        Start();
    }
    void Start() {
        game.Start();
        WaitForWorld("Hill");
    }
    void WaitForWorld(const std::string& world) {
        while (!HasFailure() && game.Run("outs wnam") != world) continue;
    }
    // The world that is left is saved.
    void Visit(const std::string& world) {
        game.Run("inst save load \"" + world + "\"");
        WaitForWorld(world);
    }
    void RunTicks(int count) {
        const int end = std::stoi(game.Run("outv wtik")) + count;
        while (!HasFailure() && std::stoi(game.Run("outv wtik")) < end) continue;
    }

    // They are known by their monikers.
    std::string MakeCreature() {
        return game.Run(
            "new: simp 2 7 1 \"egg\" 6 0 0 gene load targ 1 \"meadling\" seta va00 targ "
            "new: crea 4 va00 1 2 1 mvft 900 850 born outs gtos 0 kill va00");
    }
    std::string Ask(const std::string& creature, const std::string& script) {
        return game.Run("targ mtoc \"" + creature + "\" " + script);
    }
    void Leave(const std::string& creature) { EXPECT_EQ(Ask(creature, "outv pray expo \"\""), "0"); }
    void Arrive(const std::string& creature) {
        EXPECT_EQ(game.Run("outv pray impo \"" + creature + "\" 1 0 mvft 900 850 outs gtos 0"), "0" + creature);
    }
    // An event with a photograph of that name.
    void Remember(const std::string& creature, const std::string& photo) {
        game.Run("snap \"" + photo + "\" 900 800 50 50 100 setv va00 hist coun \"" + creature + "\" hist evnt \"" +
                 creature + "\" 101 \"\" \"\" hist foto \"" + creature + "\" va00 \"" + photo + "\"");
    }
    // The types of the events, each followed by the photograph.
    std::string GetPast(const std::string& creature) {
        return game.Run("setv va00 0 reps hist coun \"" + creature + "\" outv hist type \"" + creature +
                        "\" va00 outs hist foto \"" + creature + "\" va00 outs \" \" addv va00 1 repe");
    }

    RunningGame game{"games/meadow"};
};

}  // namespace

TEST_F(Journeys, EndTheLeadingByTheHand) {
    constexpr const char* isLed = "outv crea hhld";
    const std::string creature = MakeCreature();
    const auto lead = [&] {
        Ask(creature, "mesg writ targ 13");
        while (!HasFailure() && game.Run(isLed) != "1") continue;
    };
    lead();
    Leave(creature);
    EXPECT_EQ(game.Run(isLed), "0");
    Arrive(creature);
    EXPECT_EQ(Ask(creature, "outv zomb"), "0");
    lead();
    // The last journey.
    Ask(creature, "dead");
    EXPECT_EQ(game.Run(isLed), "0");
}

TEST_F(Journeys, TakeNoGenomeFromAnotherWorld) {
    const std::string creature = MakeCreature();
    Leave(creature);
    Visit("Pond");
    Arrive(creature);
    Leave(creature);
    Visit("Hill");
    Arrive(creature);
    for (const char* const world : {"Pond", "Hill", "Pond", "Hill", "Pond", "Hill"}) {
        Visit(world);
        EXPECT_TRUE(std::filesystem::exists(game.GetDirectory() + "/Genetics/" + creature + ".gen")) << world;
    }
    Leave(creature);
}
