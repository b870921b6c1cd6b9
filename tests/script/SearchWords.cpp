#include "common/Random.h"
#include "tests/agents/KindTest.h"
#include "tests/common/RandomDraws.h"

namespace {

// Besides the pointer, of kind 2 1 1, and the agent of kind 2 3 4 there are three more of kind 5 1 1, 2 and 2.
class SearchWords : public KindTest {
  protected:
    SearchWords() { MakePointer(); }
    static Agent& AddBox(const Classifier& kind, float x) {
        Agent& box = AddAgent(kind, {x, 50});
        box.SetWidth(20);
        box.SetHeight(20);
        return box;
    }
    // As a script of the agent.
    std::vector<int32_t> RunAsOwner(const std::string& source) {
        Install(1000, "inst " + source);
        Start(agent, 1000);
        return TakeNotes();
    }

    Agent& first = AddBox({5, 1, 1}, 10);
    Agent& second = AddBox({5, 1, 2}, 25);
    Agent& third = AddBox({5, 1, 2}, 60);
};

TEST_F(SearchWords, TellWhoTheTargetIs) {
    agent.timerRate = 7;
    Check({{"rtar 2 3 4 outv fmly outv gnus outv spcs outv tick targ agnt unid outv spcs", "23474"},
           {"outv fmly outv gnus outv spcs outv unid outv tick",
            Fail(RunError::NoTarget) + Fail(RunError::NoTarget) + Fail(RunError::NoTarget) + Fail(RunError::NoTarget) +
                Fail(RunError::NoTarget)}});
    const std::string id = std::to_string(third.uniqueId);
    GetAgentManager().KillAgent(third.GetSelfHandle());
    Check({{"doif agnt " + id + " = null and agnt 0 = null outv 1 endi", "1"}});
}

TEST_F(SearchWords, TellAboutOthers) {
    Check({{"outv totl 5 0 0 outv totl 5 1 2 outv totl 5 2 0 outv totl 0 0 0", "3205"},
           {"targ pntr outv fmly outv gnus outv spcs", "211"},
           {"doif null = tovi outv 1 endi", "1"},
           {"setv va00 0 rtar 5 1 1 seta va00 targ rtar 2 3 4 outv touc va00 va00 outv touc va00 null outv seee null "
            "va00",
            "000"}});
    const std::string targets = "rtar 5 1 1 seta va00 targ seta va01 ncls null 5 1 2 seta va02 ncls va01 5 1 2 ";
    Check({{targets + "outv touc va00 va01 outv touc va01 va00 outv touc va00 va02", "110"},
           {targets + "outv seee va00 va02 outv seee va00 va00", "10"}});
    first.range = 20;
    Check({{targets + "outv seee va00 va02 outv seee va02 va00", "01"}});
}

TEST_F(SearchWords, TellWhoCarriesWhom) {
    Check({{"rtar 2 3 4 doif held = null and carr = null outv 1 endi", "1"}});
    agent.PickUp(first.GetSelfHandle());
    Check({{"rtar 2 3 4 targ held outv fmly targ carr outv fmly", "52"}, {"targ held", Fail(RunError::NoTarget)}});
}

TEST_F(SearchWords, TargetAnyAgentOfAKind) {
    SeedRandom(0);
    Check({{"rtar 6 0 0 doif targ = null outv 1 endi", "1"}});
    EXPECT_EQ(CountDrawsSince(0), 0);
    SeedRandom(0);
    // The first draw gives 1013904223: a bit less than a quarter of the range.
    Check({{"rtar 5 0 0 outv spcs", "1"}});
    EXPECT_EQ(CountDrawsSince(0), 1);
    SeedRandom(0);
    Check({{"rtar 2 3 4 outv spcs", "4"}});
    EXPECT_EQ(CountDrawsSince(0), 1);
    Check({{"star 5 0 0", Fail(RunError::NoOwner)}, {"ttar 5 0 0", Fail(RunError::NoOwner)}});
}

TEST_F(SearchWords, TargetWhatTheOwnerSeesOrTouches) {
    agent.position = {80, 60};
    agent.SetWidth(10);
    agent.SetHeight(10);
    EXPECT_EQ(RunAsOwner("ttar 5 0 0 doif targ = agnt " + std::to_string(third.uniqueId) + " testnote 1 endi"),
              std::vector{1});
    // The owner touches itself, but does not see itself.
    EXPECT_EQ(RunAsOwner("ttar 2 3 4 testnote spcs star 2 3 4 doif targ = null testnote 2 endi"), (std::vector{4, 2}));
    agent.range = 30;
    EXPECT_EQ(RunAsOwner("star 5 0 0 testnote spcs star 5 1 1 doif targ = null testnote 3 endi"), (std::vector{2, 3}));
}

TEST_F(SearchWords, StepThroughAKind) {
    Check({{"seta va00 null reps 4 seta va00 ncls va00 5 0 0 targ va00 outv posl outs \" \" repe",
            "10.000000 25.000000 60.000000 10.000000 "},
           {"seta va00 null reps 3 seta va00 pcls va00 5 0 0 targ va00 outv posl outs \" \" repe",
            "10.000000 60.000000 25.000000 "},
           {"rtar 2 3 4 targ pcls targ 5 0 0 outv posl", "10.000000"},
           // The newest first, whatever their kinds are.
           {"seta va00 null reps 5 seta va00 ncls va00 0 1 0 targ va00 outv fmly outv spcs outs \" \" repe",
            "21 52 52 51 21 "},
           {"seta va00 null reps 5 seta va00 pcls va00 0 1 0 targ va00 outv fmly outv spcs outs \" \" repe",
            "21 51 52 52 21 "},
           {"rtar 2 3 4 doif ncls targ 6 0 0 = null and pcls targ 6 0 0 = null outv 1 endi", "1"}});
}

TEST_F(SearchWords, TellTypes) {
    Check({{"outv type va00 outv type 1.5 outv type \"a\" outv type {1 2} outv type null outv type pntr", "0128-14"},
           {"rtar 2 3 4 outv type targ outv type velx", "-20"}});
    const std::pair<uint32_t, std::string> kinds[] = {{SimpleAgentKind, "3"},
                                                      {CompoundAgentKind, "5"},
                                                      {CompoundAgentKind | VehicleKind, "6"},
                                                      {CompoundAgentKind | CreatureKind, "7"}};
    for (const auto& [flags, type] : kinds) {
        agent.kindFlags = AnyAgentKind | flags;
        Check({{"rtar 2 3 4 outv type targ", type}});
    }
    agent.kindFlags = AnyAgentKind;
}

}  // namespace
