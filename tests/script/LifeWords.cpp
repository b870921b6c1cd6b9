/*
 * Checks the script words for a creature's life: its state, ageing, birth, selection and making.
 * Creatures are made either at once or over many updates of the agent whose script asked for them,
 * and the later tests step those updates by hand to look at the time in between. Histories serve
 * as the record of what happened, read by moniker even when the creature is gone. Notes written by
 * test scripts show which scripts ran and in what order.
 */
#include <gmock/gmock.h>

#include "agents/ScriptEvents.h"
#include "creature/faculties/LifeFaculty.h"
#include "platform/Files.h"
#include "tests/creature/CreatureTest.h"

using testing::ElementsAre;

namespace {

class LifeWords : public CreatureTest {
  protected:
    LifeFaculty& GetLife() { return creature.AsCreature().GetLifeFaculty(); }

    // Has to stay above moniker, which is initialised from it.
    const AgentHandle creature = AddCreature();
    const std::string moniker = GetMoniker(creature);
};

}  // namespace

TEST_F(LifeWords, ChangeTheLifeState) {
    const std::string states = " outv zomb outv aslp outv uncs";
    // The cases build on each other. At most one state holds at a time, and a word with 0 ends
    // just its own: "uncs 0" does not wake a sleeper. A zombie stays one whatever aslp and uncs
    // say, until "zomb 0".
    CheckFor(creature, {
                           {"zomb 0" + states, "000"},
                           {"aslp 1" + states, "010"},
                           {"uncs 0" + states, "010"},
                           {"aslp 0" + states, "000"},
                           {"uncs 1" + states, "001"},
                           {"aslp 0" + states, "001"},
                           {"uncs 0" + states, "000"},
                           {"zomb 1" + states, "100"},
                           {"aslp 1 uncs 1" + states, "100"},
                           {"zomb 0" + states, "000"},
                       });
    // Dreaming counts as being asleep for aslp, and "aslp 1" turns it into plain sleep.
    GetLife().SetLifeState(LifeFaculty::Dreaming);
    CheckFor(creature, {{"outv aslp aslp 1", "1"}});
    EXPECT_EQ(GetLife().GetLifeState(), LifeFaculty::Asleep);
    // The dead have none of the three states, and setting one changes nothing.
    creature.AsCreature().GetLifeFaculty().Die();
    CheckFor(creature, {{"zomb 1 aslp 1 uncs 1" + states, "000"}});
    EXPECT_EQ(RunThrough("targ null zomb 1"), Fail(RunError::NoTarget));
    CheckSimple({{"aslp 1", Fail(RunError::TargetNotACreature)}, {"outv cage", Fail(RunError::TargetNotACreature)}});
}

TEST_F(LifeWords, AgeCreatures) {
    // Zero and negative counts do nothing. The huge count ends at stage 7 with the creature's
    // death, so it does not loop two thousand million times.
    CheckFor(creature, {
                           {"ages 0 ages -3 outv cage", "0"},
                           {"ages 2 outv cage outv tage outv bvar", "201"},
                           {"ages 2000000000 outv cage", "7"},
                       });
    EXPECT_TRUE(GetLife().IsDead());
    // One event 4 for each of the seven stages, two from "ages 2" and five from the last case.
    EXPECT_EQ(GetEvents(moniker), (std::vector<int32_t>{LifeEvent::Engineered, 4, 4, 4, 4, 4, 4, 4, LifeEvent::Died}));
}

TEST_F(LifeWords, AreBornOnce) {
    AgentHandle parent = AddCreature(Genome::Male);
    GenomeSlots& slots = creature.AsAgent().GetGenomeSlots();
    // Puts the child's genome into slot 1 of the mother, where the script below takes it from.
    slots.Cross(1, slots, 0, parent.AsAgent().GetGenomeSlots(), 0, 0, 0, 0, 0, true);
    const std::string father = GetMoniker(parent);
    EXPECT_EQ(Ask(creature, "new: crag 4 targ 1 2 1 \"door\" 5 1 100 outv crea targ outs gtos 0 born"),
              "1" + GetHistory(GetHistory(moniker).events.back().moniker1).moniker);
    // The mother's last event names the child first, which is how the test gets at its moniker.
    const std::string child = GetHistory(moniker).events.back().moniker1;
    EXPECT_THAT(GetEvents(child), ElementsAre(LifeEvent::Conceived, LifeEvent::Born));
    // The child's birth names the mother first and the father second.
    EXPECT_EQ(GetHistory(child).events[1].moniker1, moniker);
    EXPECT_EQ(GetHistory(child).events[1].moniker2, father);
    EXPECT_EQ(GetHistory(moniker).events.back().type, LifeEvent::ChildBorn);
    EXPECT_EQ(GetHistory(father).events.back().moniker2, moniker);

    const AgentHandle born = GetAgentManager().FindCreatureByMoniker(child);
    // A second birth is refused and must not leave another event.
    EXPECT_EQ(Ask(born, "born"), Fail(RunError::AlreadyBorn));
    EXPECT_EQ(GetEvents(child).size(), 2u);
}

TEST_F(LifeWords, ChooseACreature) {
    EXPECT_EQ(Ask(creature, "tovi targ outv crea null"), "0");
    EXPECT_EQ(theWorld->GetSelectedCreature(), creature);
    // An agent that is no creature is refused, and the earlier choice stays.
    CheckSimple({{"tovi targ", Fail(RunError::NotACreature)}});
    EXPECT_EQ(theWorld->GetSelectedCreature(), creature);
    EXPECT_EQ(RunThrough("tovi null"), "");
    EXPECT_FALSE(theWorld->GetSelectedCreature().IsValid());
}

TEST_F(LifeWords, MakeCreatures) {
    // Notes a 10 each time a creature 4 1 2 is constructed.
    Install(ScriptEvent::Constructor, "testnote 10", {4, 1, 2});
    const std::string noGenome = Fail(RunError::NoGenome);
    const std::string crag = " 4 targ 1 2 1 \"door\" 5 1 100 ";
    // Making a creature takes the genome out of the slot: gtos 1 is empty afterwards, so the
    // second case, with the same slot, finds none.
    CheckSimple({
        {"gene load targ 1 \"pip\" seta va00 targ new: crag" + crag +
             "outv fmly outv gnus outv spcs doif va00 ne targ targ va00 outs gtos 1 endi",
         "412"},
        {"new: crag" + crag, noGenome},
        {"new: crag 4 targ 0 2 1 \"door\" 5 1 100", noGenome},
        {"new: crea 4 null 0 2 1", Fail(RunError::NoAgent)},
        {"newc 4 null 0 2 1", Fail(RunError::NoAgent)},
        // Who cannot wait keeps the genome.
        {"gene load targ 1 \"pip\" newc 4 targ 1 2 1 doif gtos 1 ne \"\" outs \"kept\" endi",
         Fail(RunError::CannotWait) + "kept"},
    });
    // Several cases ask for a creature, but just the first gets one, so the constructor ran once.
    EXPECT_THAT(TakeNotes(), ElementsAre(10));
}

// An author who adds it can go on at once.
TEST_F(LifeWords, NameWhatACreatureCannotBeMadeWithout) {
    InstallMeadlings();
    // The digit written at the end tells whether targ is a creature after the attempt.
    const std::string make = "gene load targ 1 \"meadling\" new: crea 4 targ 1 1 1 outv crea targ";
    const auto moveTails = [](const std::string& from, const std::string& to) {
        std::filesystem::create_directory(to);
        for (const char* const name : {"m00a.c16", "m02a.c16", "m04a.c16", "m04a.s32"})
            std::filesystem::rename(from + "/" + name, to + "/" + name);
    };
    // Without the tail images the error names the first missing file, yet targ is a creature.
    moveTails("Images", "away");
    CheckSimple({{make, Fail(RunError::Message,
                             GetRunErrorText(RunError::NotExpressed) + "\nThere is no image file \"m00a.c16\"") +
                            "1"}});
    moveTails("away", "Images");
    CheckSimple({{make, "1"}});

    std::string texts = *platform::ReadWholeFile("Catalogue/meadow.catalogue");
    const std::string tag = "drive_chemical_numbers";
    // replace changes texts in place and returns it, so the file is written back with the tag
    // renamed. This time no creature is left in targ.
    game.Write("Catalogue/meadow.catalogue", texts.replace(texts.find(tag), tag.size(), "other"));
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    CheckSimple({{make, Fail(RunError::Message, "Catalogue Error: CLE0015: Couldn't find Tag \"" + tag + "\"") + "0"}});
}

TEST_F(LifeWords, GrowCreaturesWhileTheWorldGoesOn) {
    InstallMeadlings();
    Install(ScriptEvent::Constructor, "testnote 10", {4, 1, 2});
    // inst does not make newc finish within one update; the script goes on to testnote when the
    // creature is complete.
    Install(1000, "gene load ownr 1 \"meadling\" inst newc 4 ownr 1 2 1 testnote crea targ");
    Start(agent, 1000);
    int32_t steps = 0;
    for (; steps < 10; ++steps) Update(agent);
    // Whoever tidies up may not take its history away.
    EXPECT_EQ(RunThrough("outv ooww hist next \"\""), "2");
    // The limit of 1000 keeps a creature that is never finished from hanging the test. The
    // constructor's 10 ends the loop, and one more update lets the script write its 1.
    for (; notes.size() < 1 && steps < 1000; ++steps) Update(agent);
    Update(agent);
    EXPECT_THAT(TakeNotes(), ElementsAre(10, 1));
    EXPECT_GT(steps, 20);
    const AgentHandle grown = GetAgentManager().GetCreatures().back();
    EXPECT_EQ(grown.AsAgent().GetClassifier(), Classifier(4, 1, 2));

    // A body for the next stage takes its time, too.
    AddRoom();
    // Two stages are asked for, but cage is 1 at first; the second comes during the updates below,
    // when the new body is ready.
    EXPECT_EQ(Ask(grown, "mvsf 1300 1990 attr 192 accg 5 ages 2 outv cage"), "1");
    for (int tick = 0; tick < 1000 && grown.AsCreature().GetLifeFaculty().GetStage() < 2; ++tick) Update(*grown.Get());
    EXPECT_EQ(Ask(grown, "outv cage"), "2");
}

TEST_F(LifeWords, KeepTheHistoryOfACreatureThatGrowsOnAfterLoading) {
    InstallMeadlings();
    Install(1000, "gene load ownr 1 \"meadling\" newc 4 ownr 1 2 1");
    Agent& maker = AddAgent({2, 3, 4});
    Start(maker, 1000);
    for (int32_t steps = 0; steps < 10; ++steps) Update(maker);
    // While newc waits, targ of the maker's machine is already the unfinished creature. The
    // question is built as text now, so nothing after loading needs maker.
    const std::string askStatus = "outv ooww \"" + maker.GetMachine().targ.AsCreature().GetMoniker() + "\"";
    EXPECT_EQ(RunThrough(askStatus), "2");
    ASSERT_TRUE(theWorld->Save());
    ASSERT_TRUE(Load()) << loadError;
    // Loading must not turn the unfinished creature's status into 7, which it gets only once the
    // agents are killed.
    EXPECT_EQ(RunThrough(askStatus), "2");
    GetAgentManager().KillAllAgents();
    EXPECT_EQ(RunThrough(askStatus), "7");
}

TEST_F(LifeWords, EndCreaturesWhoseMakerIsGone) {
    InstallMeadlings();
    Install(1000, "gene load ownr 1 \"meadling\" newc 4 ownr 1 2 1");
    const int32_t before = Agent::GetLiveAgentCount();
    // A handle, unlike a reference, can still be asked whether the agent exists after it is gone.
    const AgentHandle maker = AddAgent({2, 3, 4}).GetSelfHandle();
    Start(maker.AsAgent(), 1000);
    for (int32_t steps = 0; steps < 10; ++steps) Update(maker.AsAgent());
    // The maker and its unfinished creature. Both have to be gone once the maker is killed and the
    // removals are flushed.
    EXPECT_EQ(Agent::GetLiveAgentCount(), before + 2);
    GetAgentManager().KillAgent(maker);
    GetAgentManager().FlushRemovals();
    EXPECT_FALSE(maker.IsValid());
    EXPECT_EQ(Agent::GetLiveAgentCount(), before);
}
