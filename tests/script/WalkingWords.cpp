/*
 * Checks the script words that place, move, steer and stretch a walking creature, each against the
 * creature's state after the script. Short scripts go through Ask, which returns what they print,
 * with any failure text in between, and which cannot wait. Words that take several ticks go
 * through Run, which starts an installed script and updates the creature; testnote then tells how
 * far the script came. The fixture turns hand-made pose and gait genes into the skeleton that the
 * tests share by reference. Several tests also depend on the wrap of a meta room or on the
 * interface scale.
 */
#include <set>
#include <utility>

#include "agents/kinds/PointerAgent.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "display/engine/DisplayEngine.h"
#include "tests/creature/SkeletonTest.h"
#include "world/map/Map.h"

namespace {

class WalkingWords : public SkeletonTest {
  protected:
    // The pose's number is the first byte of the gene's data, before the letters of the pose
    // itself.
    static TestGene MakePose(int number, const std::string& pose) {
        return {CreatureGene, PoseGene, 0, char(number) + pose};
    }
    // Its own script runs for some ticks, and nothing else moves it.
    void Run(const std::string& source, int ticks) {
        creature.GetMotorFaculty().active = false;
        // Installed under the creature's own classifier, so that Start finds it there as event
        // 700.
        Install(700, source, creature.GetClassifier());
        Start(creature, 700);
        for (; ticks > 0; --ticks) Update(creature);
    }

    // The poses that reach out are the first twelve; two more are there to walk with.
    static std::vector<TestGene> MakeGenes() {
        // A gait gene begins with the gait's number, then come its poses. Gait 0 goes between 13
        // and 14, while gait 5 has 14 alone and so gives no movement.
        std::vector<TestGene> genes = {MakePose(13, "2XX0XX3XXXXXXXX"),
                                       MakePose(14, "2XX3XX0XXXXXXXX"),
                                       {CreatureGene, GaitGene, 0, {0, 13, 14, 0, 0, 0, 0, 0, 0}},
                                       {CreatureGene, GaitGene, 0, {5, 14, 0, 0, 0, 0, 0, 0, 0}}};
        // All twelve are alike, so the arm goes to the same posture whichever of them is chosen
        // for a reach.
        for (int pose = 0; pose < 12; ++pose) genes.push_back(MakePose(pose, "XXXXXXXXX3333XX"));
        return genes;
    }

    SkeletalCreature& creature = MakeSkeleton(MakeGenes());
};

}  // namespace

TEST_F(WalkingWords, PlaceTheFoot) {
    // The second script fails to move the foot, so dftx still gives the 300 left by the first one.
    CheckFor(creature, {{"mvft 300 390 outv dftx outv dfty", "300.000000390.000000"},
                        {"mvft 1500 400 outv dftx", Fail(RunError::NoRoomThere, 1500.0f, 400.0f) + "300.000000"}});
    // With the wrap on, a place past the right edge counts from the left again: 1250 - 1000 = 250.
    ASSERT_TRUE(theWorld->GetMap().SetMetaRoomWrap(0, true));
    EXPECT_EQ(Ask(creature, "mvft 1250 390 outv dftx"), "250.000000");
    Creature& plain = MakeCreature();
    // This creature takes mvft as its own place: posb becomes 300 and posx 200.
    EXPECT_EQ(Ask(plain, "mvft 200 300 outv posb outv posx"), "300.000000200.000000");
    EXPECT_EQ(Ask(creature, "attr 32 mvft 350 380"), "");
    Update(creature);
    EXPECT_NEAR(creature.GetDownFoot().x, 350, 1);
    EXPECT_NEAR(creature.GetDownFoot().y, 380, 1);
}

// It stays on the foot that it has just stepped on.
TEST_F(WalkingWords, MoveItInTheMiddleOfAStep) {
    EXPECT_EQ(Ask(creature, "walk"), "");
    for (int tick = 0; tick < 30; ++tick) {
        Update(creature);
        // Read after the update, because the update may move the foot or change which foot is
        // down. Only the shift by mvby is compared.
        const Vector2 foot = creature.GetDownFoot();
        EXPECT_EQ(Ask(creature, "mvby -1 0"), "");
        ASSERT_EQ(creature.GetDownFoot(), foot - (Vector2{1, 0})) << tick;
    }
}

// Its other foot stands behind the seam.
TEST_F(WalkingWords, PlaceItBesideTheSeamOfAnotherMetaRoom) {
    // The new meta room gets number 1 and its room number 2, printed together as 12. It spans 2000
    // to 3000, so the places below lie at either side of its seam.
    EXPECT_EQ(RunThrough("outv addm 2000 0 1000 500 \"\" outv addr 1 2000 3000 0 0 400 400"), "12");
    ASSERT_TRUE(theWorld->GetMap().SetMetaRoomWrap(1, true));
    for (const char* const place : {"2999.9", "2999", "2998", "2001", "2000"}) {
        // Each round goes back to 500 first, so that the creature comes from the other meta room
        // every time.
        EXPECT_EQ(Ask(creature, "mvft 500 390 mvft " + std::string(place) + " 390"), "") << place;
        EXPECT_EQ(creature.GetMetaRoom(), 1) << place;
        EXPECT_TRUE(creature.TestCurrentPosition(false)) << place;
    }
}

// To where numbers end.
TEST_F(WalkingWords, ThrowItOutOfTheWorld) {
    // Three squarings take 1e9 to 1e18, to 1e36 and then past the largest float. The creature must
    // outlive three ticks at that speed.
    EXPECT_EQ(
        Ask(creature, "setv va00 1000000000.0 reps 3 mulv va00 va00 repe negv va00 attr 192 motr 0 accg 0 velo 0 va00"),
        "");
    for (int tick = 0; tick < 3; ++tick) Update(creature);
    EXPECT_EQ(Ask(creature, "outv dead"), "0");
}

TEST_F(WalkingWords, SteerIt) {
    // A refused dirn leaves the direction at 2. Refused words do not end the script, so later
    // words of the same line still take effect.
    CheckFor(creature,
             {{"dirn 2 outv dirn dirn 4 dirn -1 outv dirn",
               "2" + Fail(RunError::NoDirection) + Fail(RunError::NoDirection) + "2"},
              {"gait 16 gait -1", Fail(RunError::NoGait) + Fail(RunError::NoGait)},
              {"ltcy 8 1 1 ltcy 2 10 10 ltcy 3 20 15 done outv invo", Fail(RunError::NoInvoluntaryAction) + "-1"}});
    const auto& actions = creature.GetMotorFaculty().involuntary;
    EXPECT_EQ(actions[2].latency, 10);
    // The bounds were given as 20 and 15, the larger one first, and still make a range from 15 to
    // 20.
    EXPECT_GE(actions[3].latency, 15);
    EXPECT_LE(actions[3].latency, 20);
    // The one gait has a single pose. Scripts cannot tell which.
    creature.GetMotorFaculty().active = false;
    for (const auto& [gait, moves] : {std::pair("gait 5", false), {"walk", true}}) {
        EXPECT_EQ(Ask(creature, std::string(gait) + " outv pose"), "0");
        std::set<int32_t> poses;
        for (int tick = 0; tick < 20; ++tick) {
            Update(creature);
            // The first ten ticks are left out, since the change into the gait's first pose would
            // look like movement even for gait 5.
            if (tick >= 10) poses.insert(creature.GetBodyPart(BodyPart::LeftThigh)->pose);
        }
        EXPECT_EQ(poses.size() > 1, moves) << gait;
    }
    // A creature from MakeCreature lets these words pass without a failure, but its direction
    // stays 0.
    EXPECT_EQ(Ask(MakeCreature(), "walk gait 1 dirn 2 outv dirn"), "0");
}

TEST_F(WalkingWords, ReachForIt) {
    // A script that may not wait.
    EXPECT_EQ(Ask(creature, "touc outv 1"), Fail(RunError::CannotWait) + "1");
    agent.MoveTo({900, 390});
    creature.SetItAgent(handle);
    creature.SetItIgnored(false);
    EXPECT_EQ(Ask(creature, "outv byit"), "0");
    Run("touc testnote 1", 1);
    Run("touc testnote 2", 2);
    // With the agent out of reach at 900, touc does not hold the script up and the note behind it
    // comes within two ticks.
    EXPECT_EQ(TakeNotes().back(), 2);
    agent.MoveTo({502, 390});
    creature.SetItAgent(handle);
    EXPECT_EQ(Ask(creature, "outv byit"), "1");
    Run("touc testnote 3", 2);
    // Now the agent is within reach, so touc keeps the script waiting while the arm moves. The
    // note follows within the next 20 ticks.
    EXPECT_EQ(TakeNotes(), std::vector<int32_t>());
    for (int tick = 0; tick < 20; ++tick) Update(creature);
    EXPECT_EQ(TakeNotes(), std::vector<int32_t>{3});
}

// It is seen beside the creature, wherever its position would lie on the map.
TEST_F(WalkingWords, ReachForWhatFloats) {
    GetDisplayEngine().SetInterfaceScale(2);
    agent.SetAttributes(Agent::Floatable);
    // Twice this offset is 502, 380, close to the place where ReachForIt finds the agent within
    // reach.
    agent.floatOffset = {251, 190};
    // The offset was written directly to the field, so the position has to be brought up to date
    // by hand.
    agent.UpdateFloatingPosition();
    EXPECT_TRUE(creature.CanSee(handle));
    EXPECT_LT(creature.GetDistanceTo(handle), 20);
    creature.SetItAgent(handle);
    creature.SetItIgnored(false);
    Run("touc testnote 1", 2);
    EXPECT_EQ(TakeNotes(), std::vector<int32_t>()) << "it stretches its arm";
    for (int tick = 0; tick < 20; ++tick) Update(creature);
    EXPECT_EQ(TakeNotes(), std::vector<int32_t>{1});
    // The display engine outlives this test, so the scale goes back to 1 for the others.
    GetDisplayEngine().SetInterfaceScale(1);
}

// It floats on the screen, before the room on the right.
TEST_F(WalkingWords, SmellWhereItIsSeen) {
    constexpr int32_t smell = 5, firstSmellChemical = 165;
    ASSERT_TRUE(theWorld->GetMap().SetRoomProperty(1, smell, 0.5f));
    GetDisplayEngine().SetInterfaceScale(2);
    EXPECT_EQ(Ask(creature, "attr 32 velo 0 0 flto 300 100"), "");
    // Only the senses are updated, not the whole creature, so the concentration can be compared
    // exactly with the room's 0.5. Its chemical is 165 + 5 = 170.
    creature.GetSensoryFaculty().Update();
    EXPECT_EQ(creature.GetBiochemistry().GetConcentration(firstSmellChemical + smell), 0.5f);
    GetDisplayEngine().SetInterfaceScale(1);
}

// Its partner stands at the seam, and it hangs over that.
TEST_F(WalkingWords, TellWhereItsBodyIsInTheMetaRoom) {
    ASSERT_TRUE(theWorld->GetMap().SetMetaRoomWrap(0, true));
    agent.MoveTo({990, 300});
    creature.variables[0].SetAgent(handle);
    EXPECT_EQ(Ask(creature, "attr 32 frel ov00 flto 40 0"), "");
    // The stored position really lies beyond the seam, at about 990 + 40 = 1030. Without that the
    // loop below would prove nothing, as it expects the words to give about 30.
    ASSERT_GT(creature.position.x, 1000);
    for (const char* const word : {"posx", "mthx", "hedx 0", "prtx 1", "prtl 0", "dftx", "uftx"}) {
        const float x = std::stof(Ask(creature, "outv " + std::string(word)));
        EXPECT_TRUE(x > 0 && x < 100) << word << ": " << x;
    }
}

TEST_F(WalkingWords, ApproachIt) {
    agent.MoveTo({900, 390});
    creature.SetItAgent(handle);
    EXPECT_EQ(Ask(creature, "appr outv 1"), Fail(RunError::CannotWait) + "1");
    Run("appr testnote 1", 20);
    EXPECT_EQ(TakeNotes(), std::vector<int32_t>());
    // The agent is brought to the creature's foot, so the waiting appr can end without a longer
    // walk.
    agent.MoveTo({creature.GetDownFoot().x, 390});
    for (int tick = 0; tick < 8; ++tick) Update(creature);
    EXPECT_EQ(TakeNotes(), std::vector<int32_t>{1});
    // Once the creature is there, appr has nothing to wait for and passes even in a script that
    // may not wait.
    EXPECT_EQ(Ask(creature, "appr outv 1"), "1");
}

TEST_F(WalkingWords, LetGoOfTheHand) {
    const AgentHandle pointer = MakePointer();
    // Neither a missing target nor, in the next line, a creature that holds no hand makes nohh
    // fail.
    EXPECT_EQ(RunThrough("targ null nohh doif hhld eq null outv 1 endi"), "1");
    EXPECT_EQ(Ask(creature, "nohh"), "");
    Message message;
    message.from = ZELKVar(pointer);
    creature.HandleHoldHands(message);
    EXPECT_TRUE(creature.IsUnderDirectControl());
    // While its hand is held, mvft does not take it to 300: dftx gives 504.000000, and the 4 after
    // it is the family.
    EXPECT_EQ(Ask(creature, "mvft 300 400 outv dftx targ hhld outv fmly"), "504.0000004");
    // Adding 7 to _p1_ gives the note 7 only if _p1_ is the number 0.
    Install(ScriptEvent::StopHoldHands, "setv va00 _p1_ addv va00 7 testnote va00 testnote 14",
            creature.GetClassifier());
    EXPECT_EQ(Ask(creature, "nohh doif hhld eq null outv 1 endi"), "1");
    EXPECT_FALSE(creature.IsUnderDirectControl());
    EXPECT_TRUE(creature.GetLifeFaculty().IsAwake());
    // nohh only sets the script going; this update gives it the time to write both notes.
    Update(creature);
    EXPECT_EQ(TakeNotes(), (std::vector<int32_t>{7, 14}));
}
