/*
 * The tests send creatures from world to world and check that their pasts, photographs and genomes
 * go with them and that nothing is lost or mixed up. Leave exports a creature, Visit saves the
 * world and loads another, and Arrive imports her there; the order is needed, as each step relies
 * on the one before. All worlds share one Genetics and one Images folder, so many tests go back
 * and forth several times to see whether one world removes or changes what another still uses. The
 * game already runs in Hill when a test begins.
 */
#include <gtest/gtest.h>
#include <signal.h>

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
        // The game may be further on when it is asked again, so this waits for at least that many
        // ticks: from 40, a count of 2 ends at 42 or later.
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
        // The two answers are printed without a space, so the text is 0 followed by the moniker.
        // It also proves that the one who arrived is the one who was asked for.
        EXPECT_EQ(game.Run("outv pray impo \"" + creature + "\" 1 0 mvft 900 850 outs gtos 0"), "0" + creature);
    }
    // An event with a photograph of that name.
    void Remember(const std::string& creature, const std::string& photo) {
        // Events are numbered from 0, so the count taken before the new one is added is its
        // number, and the photograph is attached to that.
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

TEST_F(Journeys, AreNotForgotten) {
    const std::string ann = MakeCreature();
    game.Run("hist name \"" + ann + "\" \"Ann\"");
    Remember(ann, "childhood");
    Leave(ann);
    Visit("Pond");
    // Pond has not met her yet, so she has no name there before she arrives.
    EXPECT_EQ(game.Run("outs hist name \"" + ann + "\""), "");
    Arrive(ann);
    game.Run("hist name \"" + ann + "\" \"Bea\"");
    Remember(ann, "swim");
    Leave(ann);
    Visit("Hill");
    // While she is away, and of the day on which she left.
    Remember(ann, "empty bed");
    // Event 3 is the leaving: 2, 3 and the 101 with "childhood" come before it as events 0 to 2.
    game.Run("snap \"farewell\" 900 800 50 50 100 hist foto \"" + ann + "\" 3 \"farewell\"");
    Arrive(ann);
    EXPECT_EQ(game.Run("outs hist name \"" + ann + "\""), "Bea");
    // Leaving adds a 5 and arriving a 6. What Pond added and what Hill added while she was away
    // are joined into one past, in which the empty bed stands between the second leaving and the
    // return.
    const std::string past = "2 3 101childhood 5farewell 6 101swim 5 101empty bed 6 ";
    EXPECT_EQ(GetPast(ann), past);
    Leave(ann);
    Visit("Pond");
    Arrive(ann);
    EXPECT_EQ(game.Run("outs hist name \"" + ann + "\""), "Bea");
    EXPECT_EQ(GetPast(ann), past + "5 6 ");
    // What one world gives up is still the other one's.
    Visit("Hill");
    game.Run("hist wipe \"" + ann + "\"");
    // Several changes of world give each of them the chance to clear away what it no longer needs.
    // They end in Pond, whose past still has all four photographs.
    for (const char* const world : {"Pond", "Hill", "Pond", "Hill", "Pond"}) Visit(world);
    EXPECT_EQ(game.Run("outv snax \"childhood\" outv snax \"swim\" outv snax \"empty bed\" outv snax \"farewell\""),
              "1111");
    Leave(ann);
}

// Scripts use their names again, and all worlds share a folder.
TEST_F(Journeys, ChangeNoPhotographs) {
    const std::string ann = MakeCreature();
    const auto takeAnew = [&](const std::string& width) { game.Run("snap \"smile\" 900 800 " + width + " 50 100"); };
    // Shows the photograph of event 2, the one that Remember added, as the picture of a
    // short-lived agent and gives its width. The width tells the photographs apart, since all have
    // the same name.
    const auto getWidth = [&] {
        return game.Run("new: simp 1 1 1 hist foto \"" + ann + "\" 2 1 0 0 outv wdth kill targ");
    };
    Remember(ann, "smile");
    Leave(ann);
    Visit("Pond");
    Arrive(ann);
    Visit("Hill");
    // Taken anew in Hill, which then shows 60, while Pond must keep the 50 that she brought along.
    takeAnew("60");
    EXPECT_EQ(getWidth(), "60");
    Visit("Pond");
    EXPECT_EQ(getWidth(), "50");
    takeAnew("70");
    EXPECT_EQ(getWidth(), "70");
    Visit("Hill");
    EXPECT_EQ(getWidth(), "60");
    // In the other form, which comes first.
    game.Run("sn32 \"smile\" 900 800 80 50 100");
    Visit("Pond");
    EXPECT_EQ(getWidth(), "70");
    Leave(ann);
    Visit("Lake");
    Arrive(ann);
    EXPECT_EQ(getWidth(), "70");
}

// The game of a friend may take them in the other form.
TEST_F(Journeys, TakeAlongThePhotographsThatAreShown) {
    const std::string ann = MakeCreature();
    game.Run("sn32 \"smile\" 900 800 50 50 100 hist foto \"" + ann + "\" 1 \"smile\"");
    Leave(ann);
    Visit("Pond");
    // The file that she was photographed in is gone, so what Pond shows can only come from what
    // she carried.
    std::filesystem::remove(game.GetDirectory() + "/Images/smile.s32");
    Arrive(ann);
    Visit("Lake");
    // Other worlds use the name again, in the other form: 60 in Lake, then 70 in Pond. Coming back
    // to Pond must give 70, and she must take that one on to Sea.
    game.Run("snap \"smile\" 900 800 60 50 100");
    Visit("Pond");
    game.Run("snap \"smile\" 900 800 70 50 100");
    Visit("Lake");
    Visit("Pond");
    const std::string getWidth = "new: simp 1 1 1 hist foto \"" + ann + "\" 1 1 0 0 outv wdth kill targ";
    EXPECT_EQ(game.Run(getWidth), "70");
    Leave(ann);
    Visit("Sea");
    Arrive(ann);
    EXPECT_EQ(game.Run(getWidth), "70");
}

TEST_F(Journeys, MayBeginBeforeBirth) {
    const std::string father = MakeCreature(), mother = MakeCreature();
    // The child is so far only a genome in slot 1 of the mother, but it already has a moniker,
    // which is what this gives.
    const std::string child = Ask(
        mother, "seta va00 targ seta va01 mtoc \"" + father + "\" gene cros va00 1 va00 0 va01 0 0 0 0 0 outs gtos 1");
    Leave(mother);
    Visit("Pond");
    Arrive(mother);
    // The mother has carried the genome to Pond, and the child is made from it there.
    Ask(mother, "seta va00 targ new: crea 4 va00 1 1 1 mvft 900 850 born");
    Leave(child);
    Visit("Hill");
    Arrive(child);
    Leave(father);
    Visit("Pond");
    Arrive(father);
    EXPECT_EQ(GetPast(father), "2 3 5 10 6 ");
}

TEST_F(Journeys, EndTheLeadingByTheHand) {
    constexpr const char* isLed = "outv crea hhld";
    const std::string creature = MakeCreature();
    // The leading does not begin at once, so it is asked for until it has.
    const auto lead = [&] {
        Ask(creature, "mesg writ targ 13");
        while (!HasFailure() && game.Run(isLed) != "1") continue;
    };
    lead();
    Leave(creature);
    EXPECT_EQ(game.Run(isLed), "0");
    Arrive(creature);
    EXPECT_EQ(Ask(creature, "outv zomb"), "0");
    // After the journey she can be led again, and this second leading is the one that her death
    // must end.
    lead();
    // The last journey.
    Ask(creature, "dead");
    EXPECT_EQ(game.Run(isLed), "0");
}

TEST_F(Journeys, MayBeCutOff) {
    const std::string creature = MakeCreature();
    Leave(creature);
    Arrive(creature);
    Leave(creature);
    // Saved while she is away. The arrival after it is lost when the game is killed, so after the
    // restart she must be able to arrive once more.
    game.Run("save");
    RunTicks(2);
    Arrive(creature);
    game.SendSignal(SIGKILL);
    game.WaitForEnd();
    Start();
    Arrive(creature);
}

// Whoever was taken into a world that was not saved then, was never there.
TEST_F(Journeys, DoNotEndWithAWorldThatWasNotSaved) {
    const std::string ann = MakeCreature();
    Leave(ann);
    Visit("Pond");
    Arrive(ann);
    // Loaded without a save, so Pond does not keep her. Her package must then still be valid in
    // Hill.
    game.Run("load \"Hill\"");
    WaitForWorld("Hill");
    game.Run("delw \"Pond\"");
    Arrive(ann);
    Leave(ann);
    Visit("Pond");
    Arrive(ann);
    Visit("Hill");
    // This time Pond was saved with her in it by Visit, so she goes with it, and the import gives
    // 2 instead of 0.
    game.Run("delw \"Pond\"");
    EXPECT_EQ(game.Run("outv pray impo \"" + ann + "\" 1 0"), "2");
}

TEST_F(Journeys, MayBeginAsAnEggInABlob) {
    // The genome is kept in a variable and the egg is removed, so no agent holds it any more.
    game.Run("new: simp 2 7 1 \"egg\" 6 0 0 gene load targ 1 \"meadling\" tobl game \"egg\" targ kill targ");
    for (const char* const world : {"Pond", "Hill", "Pond", "Hill", "Pond", "Hill"}) Visit(world);
    // The visits end in Hill, where the variable is. A genome file that was cleared away in the
    // meantime would leave nothing to make the creature from.
    EXPECT_EQ(game.Run("seta va00 frbl game \"egg\" new: crea 4 va00 1 2 1 outv crea targ"), "1");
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
        // She lives in Hill, but Pond has known her too. Neither of them may remove the shared
        // genome when it is loaded or left.
        EXPECT_TRUE(std::filesystem::exists(game.GetDirectory() + "/Genetics/" + creature + ".gen")) << world;
    }
    Leave(creature);
}

// By a player who puts back the copy of a world.
TEST_F(Journeys, MayLeadIntoThePast) {
    const std::string ann = MakeCreature();
    Remember(ann, "childhood");
    const std::string past = GetPast(ann);
    Visit("Pond");
    const std::string worlds = game.GetDirectory() + "/My Worlds/";
    // Hill was saved when it was left, so the copy is complete and holds her alive.
    std::filesystem::copy(worlds + "Hill", worlds + "Copy", std::filesystem::copy_options::recursive);
    Visit("Hill");
    Ask(ann, "kill targ");
    game.Run("hist wipe \"" + ann + "\"");
    // Ends in Pond, so the folder of Hill is not in use when it is replaced below.
    for (const char* const world : {"Pond", "Hill", "Pond", "Hill", "Pond"}) Visit(world);
    // Genome and photograph must really be gone from the shared folders first; otherwise finding
    // them later would not show that the copy brought them back.
    ASSERT_FALSE(std::filesystem::exists(game.GetDirectory() + "/Genetics/" + ann + ".gen"));
    ASSERT_EQ(game.Run("outv snax \"childhood\""), "0");

    std::filesystem::remove_all(worlds + "Hill");
    std::filesystem::rename(worlds + "Copy", worlds + "Hill");
    Visit("Hill");
    EXPECT_EQ(GetPast(ann), past);
    EXPECT_EQ(game.Run("outv snax \"childhood\""), "1");
    // Exporting her is the last check that the old world can still use her genome.
    Leave(ann);
}
