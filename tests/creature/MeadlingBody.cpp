/*
 * Puts creatures of the sample game, with the bodies their genes describe, into a small world and
 * checks how they walk, grow, see and are drawn. The fixture copies the game's files, builds a
 * long room and lets one creature settle on its floor. Tests then start a script on it and call
 * Tick, which updates that creature alone, until the script should have had its effect. The last
 * test turns a simpler skeleton through its poses.
 */
#include <algorithm>
#include <filesystem>

#include "common/GameClock.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/faculties/MotorFaculty.h"
#include "platform/Process.h"
#include "tests/creature/SkeletonTest.h"
#include "tests/script/CreatureWordTest.h"

namespace {

// A creature of the sample game with the body that its genes describe, on a long floor.
class MeadlingBody : public CreatureWordTest {
  protected:
    MeadlingBody() {
        const auto meadow = std::filesystem::path(platform::GetProgramPath()).parent_path() / "games/meadow";
        for (const char* const folder : {"Images", "Body Data", "Overlay Data", "Genetics"})
            std::filesystem::copy(
                meadow / folder, folder,
                std::filesystem::copy_options::recursive | std::filesystem::copy_options::skip_existing);
        ClearBodyPartFileCaches();
        DirectoryManager::ReadFromConfigurationFiles();
        // The room is 3000 wide with its floor at 800. The creature is put at 1000 700, so the 50
        // ticks give it time to come down before a test begins.
        RunThrough("mapk mapd 4000 2000 setv va00 addm 0 0 3000 1000 \"\" setv va00 addr 0 0 3000 0 0 800 800");
        held = AddMeadling();
        Tick(50);
        EXPECT_TRUE(Get().IsResting());
    }
    ~MeadlingBody() override { ClearBodyPartFileCaches(); }

    static AgentHandle AddMeadling() {
        // The genome is loaded into slot 1 of an egg, and the creature is made from that slot.
        Agent& egg = AddAgent({2, 7, 1});
        EXPECT_TRUE(egg.GetGenomeSlots().Load(1, "Genetics/meadling.gen", "meadling.gen"));
        const AgentHandle added = GetAgentManager().CreateCreature(4, egg.GetSelfHandle(), 1, 1, 0);
        SkeletalCreature& creature = added.AsSkeletalCreature();
        while (!creature.IsGrown() && creature.ExpressOwnSkeletalGenes()) continue;
        GetAgentManager().RegisterCreature(added);
        EXPECT_EQ(Ask(creature, "attr 192 accg 3 mvft 1000 700 motr 0"), "");
        return added;
    }
    SkeletalCreature& Get() const { return held.AsSkeletalCreature(); }
    void Tick(int count) {
        for (; count > 0; --count) Update(Get());
    }
    void Run(const std::string& source) {
        // The script is installed for the creature's own classifier and started by its number; it
        // goes on as Tick updates the creature.
        Install(700, source, Get().GetClassifier());
        Start(Get(), 700);
    }

    AgentHandle held;
};

}  // namespace

TEST_F(MeadlingBody, WalksWhereItLooks) {
    // With its "it" ignored, walk follows the direction it faces and not a thing.
    Get().SetItIgnored(true);
    Run("dirn 2 walk");
    Tick(200);
    // It starts at 1000 and goes about 220 in 120 ticks, so 200 ticks bring it to roughly 1370,
    // and as many bring it back.
    EXPECT_GT(Get().GetDownFoot().x, 1200);
    EXPECT_TRUE(Get().IsResting());
    Run("dirn 3 walk");
    Tick(200);
    EXPECT_LT(Get().GetDownFoot().x, 1200);
    EXPECT_NEAR(Get().GetDownFoot().y, 800, 1);
}

// Others can take it in then, whatever program they play with.
TEST_F(MeadlingBody, IsExportedInTheCompatibleVersion) {
    EXPECT_FALSE(Get().NeedsExtendedFormat());
    Get().threat = 1;
    EXPECT_TRUE(Get().NeedsExtendedFormat());
}

TEST_F(MeadlingBody, GoesToAThingAndTouchesIt) {
    // The first place lies to the right of the start. The second is 600 back to the left, about
    // 330 ticks of walking, which fits into the 500.
    for (const float place : {1300.0f, 700.0f}) {
        agent.MoveTo({place, 780});
        Get().SetItAgent(handle);
        Run("appr testnote 1 touc testnote 2");
        Tick(500);
        EXPECT_EQ(TakeNotes(), (std::vector<int32_t>{1, 2})) << place;
        EXPECT_NEAR(Get().GetDownFoot().x, place, Get().GetWidth());
    }
}

TEST_F(MeadlingBody, WalksUpAndDownAsFastAsOnTheLevel) {
    // The floor is level up to 1000, climbs 140 over the next 500 and falls 168 over the last 600,
    // a slope of 0.28 both ways. The starts at 500, 1200 and 1750 lie on one part each, and the
    // doors let it pass between them.
    RunThrough(
        "setv va00 addm 0 1000 3000 1000 \"\" "
        "setv va01 addr va00 0 1000 1000 1000 1800 1800 "
        "setv va02 addr va00 1000 1500 1000 1000 1800 1660 "
        "setv va03 addr va00 1500 2100 1000 1000 1660 1828 "
        "door va01 va02 100 door va02 va03 100");
    Get().SetItIgnored(true);
    for (const char* const walk : {"dirn 2 walk", "dirn 3 walk"})
        for (const float start : {500.0f, 1200.0f, 1750.0f}) {
            // A foot at 1600 is above the floor at all three starts, so it has to drop first; a
            // walk measured from the air would come out wrong.
            EXPECT_EQ(Ask(Get(), "mvft " + std::to_string(start) + " 1600"), "");
            Tick(50);
            ASSERT_TRUE(Get().IsResting()) << start;
            const float before = Get().GetDownFoot().x;
            Run(walk);
            Tick(120);
            // The distance is measured along x alone, so a slope must not shorten it.
            EXPECT_NEAR(std::abs(Get().GetDownFoot().x - before), 220, 12) << walk << " from " << start;
        }
}

TEST_F(MeadlingBody, GoesOnTheSameWayWhenItGrows) {
    Get().SetItIgnored(true);
    Run("dirn 2 walk");
    Tick(50);
    const float before = Get().GetDownFoot().x;
    // Growing exchanges the body in the middle of the walk, and neither the direction nor the
    // script may be lost with it.
    EXPECT_EQ(Ask(Get(), "ages 2"), "");
    Tick(300);
    EXPECT_EQ(Get().GetFacing(), Facing::East);
    EXPECT_GT(Get().GetDownFoot().x, before + 400);
}

// They take turns, and each one has its turn.
TEST_F(MeadlingBody, GrowsAmongManyOthersOfItsAge) {
    std::vector<AgentHandle> crowd = {held};
    while (crowd.size() < 12) crowd.push_back(AddMeadling());
    for (const AgentHandle& meadling : crowd) EXPECT_EQ(Ask(meadling.AsAgent(), "ages 1"), "");
    // The age of the tail tip tells which body it has. The new body is not there right after
    // "ages", so at first they all still look young.
    const auto isYoung = [](const AgentHandle& meadling) {
        return meadling.AsSkeletalCreature().GetBodyPart(BodyPart::TailTip)->kind.age == 0;
    };
    EXPECT_TRUE(std::ranges::all_of(crowd, isYoung));
    for (int tick = 0; tick < 3000 && std::ranges::any_of(crowd, isYoung); ++tick) {
        // The creatures are updated directly here, so the clock has to be moved on by hand.
        ++theClock.myTickCount;
        for (const AgentHandle& meadling : crowd) meadling.AsAgent().Update();
    }
    EXPECT_TRUE(std::ranges::none_of(crowd, isYoung));
}

TEST_F(MeadlingBody, StaysHiddenHoweverItsBodyIsMadeAnew) {
    EXPECT_EQ(Ask(Get(), "show 0"), "");
    EXPECT_TRUE(Get().RebuildBody());
    EXPECT_FALSE(Get().IsShown());
    // A twin of a hidden creature must be hidden too, as must the one that is loaded from the
    // saved world.
    EXPECT_EQ(Ask(Get(), "seta ov00 twin targ 0"), "");
    EXPECT_FALSE(Get().variables[0].GetAgent().AsAgent().IsShown());
    const uint32_t id = Get().uniqueId;
    ASSERT_TRUE(theWorld->Save());
    ASSERT_TRUE(WorldTest::Load()) << loadError;
    // The creature is looked up by its id, because the handle belongs to the world before loading.
    const AgentHandle loaded = GetAgentManager().FindByUniqueId(id);
    EXPECT_FALSE(loaded.AsAgent().IsShown());
    EXPECT_EQ(Ask(loaded.AsAgent(), "show 1"), "");
    EXPECT_TRUE(loaded.AsAgent().IsShown());
}

TEST_F(MeadlingBody, SeesWhatIsAroundIt) {
    const auto sees = [&] { return Get().CanSee(handle); };
    agent.MoveTo({1100, 780});
    EXPECT_TRUE(sees());
    agent.MoveTo({1100, 500});
    EXPECT_FALSE(sees()) << "far above";
    agent.MoveTo({1700, 780});
    EXPECT_FALSE(sees()) << "too far away";
    // Back where it was seen before, so that the cabin alone makes the difference.
    agent.MoveTo({1100, 780});
    // Out of a cabin it sees only when that is an open one.
    const AgentHandle lift = GetAgentManager().CreateVehicle({3, 8, 1}, look);
    Get().carrier = lift;
    EXPECT_FALSE(sees());
    lift.AsAgent().attributes = Agent::OpenAirCabin;
    EXPECT_TRUE(sees());
    Get().carrier.Clear();
    agent.attributes = Agent::Invisible;
    EXPECT_FALSE(sees());
}

TEST_F(MeadlingBody, ShowsItsFilesAfterTheyWereReplaced) {
    const auto getHeadWidth = [&] { return Get().GetBodyPart(BodyPart::HeadPart)->imageSize.width; };
    const int32_t before = getHeadWidth();
    for (const std::string variant : {"a", "b"})
        std::filesystem::copy("Images/a04" + variant + ".c16", "Images/a00" + variant + ".c16",
                              std::filesystem::copy_options::overwrite_existing);
    GetAgentManager().RebuildCreatureBodies({{"kite.c16", ImagesDirectory}});
    // The picture on disk has already changed, but the file named here is none of its own, so the
    // body is left as it was.
    EXPECT_EQ(getHeadWidth(), before);
    GetAgentManager().RebuildCreatureBodies({{"a00a.c16", ImagesDirectory}, {"a00b.c16", ImagesDirectory}});
    EXPECT_GT(getHeadWidth(), before);
    // A few updates later the new head must still be there and not have given way to the old one.
    Tick(5);
    EXPECT_GT(getHeadWidth(), before);
}

TEST_F(SkeletonTest, TurnsFromEverySideToEveryOther) {
    constexpr int firstPose = 20, sideCount = 4;
    std::vector<TestGene> genes;
    for (int side = 0; side < sideCount; ++side)
        genes.push_back(
            {CreatureGene, PoseGene, 0, std::string{char(firstPose + side), char('0' + side)} + std::string(14, 'X')});
    SkeletalCreature& creature = MakeSkeleton(genes);
    for (int from = 0; from < sideCount; ++from)
        for (int to = 0; to < sideCount; ++to)
            for (const int side : {from, to}) {
                EXPECT_TRUE(creature.ShowPose(firstPose + side, 0));
                for (int tick = 0; tick < 12; ++tick) Update(creature);
                EXPECT_EQ(int(creature.GetFacing()), side) << "from " << from << " to " << to;
            }
}
