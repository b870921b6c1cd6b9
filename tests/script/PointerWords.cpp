/*
 * Checks the words for clicks and for the pointer, first without a pointer, then with one. Most
 * checks print several answers in a row and compare the joined text. To test what lies under the
 * hand, the hand is held still while agents are moved beneath it, and the same questions are asked
 * after every change.
 */
#include "agents/kinds/CompoundAgent.h"
#include "agents/kinds/PointerAgent.h"
#include "agents/parts/CompoundPart.h"
#include "display/entity/EntityImage.h"
#include "tests/script/TargetTest.h"

namespace {

class PointerWords : public TargetTest {
  protected:
    // The image is written before the pointer is made. The handle is kept in `pointer`, so that a
    // script can also run for the hand itself.
    PointerAgent& MakePointer() {
        game.Write("Images/hand.s16", MakeSpriteFile(1, {MakePlainImage(8, std::vector<uint16_t>(64, 5))}));
        DirectoryManager::ReadFromConfigurationFiles();
        pointer = GetAgentManager().CreatePointer();
        return pointer.AsPointerAgent<PointerAgent>();
    }
    AgentHandle pointer;
};

}  // namespace

TEST_F(PointerWords, ChooseWhatAClickSends) {
    const std::string all = " outv clac outs \" \" outv clik 0 outv clik 1 outv clik 2 outv clik 3";
    // clac and clik replace each other, and the one not in force reads -2. After clik 10 20 30,
    // clac gives -2, clik 0 gives 1 for the set of three, and the messages follow: "1102030".
    // Three times -1 ends that set, and clac reads -1.
    CheckFor(handle, {{"clac 7" + all, "7 -2-2-2-2"},
                      {"clik 10 20 30" + all, "-2 1102030"},
                      {"clik 5 -1 -1" + all, "-2 15-1-1"},
                      {"clik -1 -1 -1" + all, "-1 -2-2-2-2"},
                      {"clac -2" + all, "-2 -1-2-2-2"},
                      {"outv clik 4 outv clik -1", Fail(RunError::NoClick) + Fail(RunError::NoClick)}});
    EXPECT_EQ(RunThrough("outv clik 4"), Fail(RunError::NoTarget));
}

TEST_F(PointerWords, DoNothingWithoutAPointer) {
    // Questions answer -1 or null and changes are ignored; only hand fails, both when set and when
    // read.
    CheckFor(handle, {{"pure 1 mous 1 outv pure outv hotp outv hota targ", "-1-1-1"},
                      {"doif hots eq null and hotr eq null outv 1 endi", "1"},
                      {"hand \"paw\" outs hand",
                       "[AHE0007: Attempt to access NULL handle][AHE0007: Attempt to access NULL handle]"}});
}

TEST_F(PointerWords, ChangeThePointer) {
    const PointerAgent& hand = MakePointer();
    EXPECT_EQ(RunThrough("outv pure pure 2 outv pure pure 1 outv pure pure 0 outv pure mous 258"), "1010");
    // 258 is 256 + 2, and only the lower byte is kept.
    EXPECT_EQ(hand.buttonMode, 2);
    EXPECT_EQ(RunThrough("hand \"Paw\" outs hand"), "Paw");
}

TEST_F(PointerWords, FindWhatIsUnderTheHand) {
    PointerAgent& hand = MakePointer();
    // Otherwise the mouse would move the hand away from the place set next.
    hand.followsMouse = false;
    hand.MoveTo({102, 100});
    // Prints in order what hots, hotr, hotp and hota find, so "itit44" is the agent twice and part
    // 4 twice.
    const std::string ask =
        "doif hots eq null outs \"none\" endi doif hots eq targ outs \"it\" endi "
        "doif hotr eq targ outs \"it\" endi outv hotp outv hota targ";
    const AgentHandle house = GetAgentManager().CreateCompoundAgent({2, 3, 5}, look);
    EXPECT_EQ(Ask(house, ask), "none-1-1");
    house.AsAgent().MoveTo({100, 100});
    EXPECT_EQ(Ask(house, ask), "itit00");
    for (const int32_t number : {2, 4})
        house.AsCompoundAgent<CompoundAgent>().AddPart(
            number, std::make_unique<CompoundPart>(GalleryFilePath("door"), 0, Vector2{1, 1}, 0, 2));
    EXPECT_EQ(Ask(house, ask), "itit44");
    house.AsAgent().attributes = Agent::ClickThrough;
    // Clicks now pass through: hots and hotp find nothing, while hotr and hota still see the agent
    // and its part 4.
    EXPECT_EQ(Ask(house, ask), "noneit-14");
    EXPECT_EQ(Ask(pointer, "outv hota targ outv hota null"), "-1-1");

    const AgentHandle door = GetAgentManager().CreateSimpleAgent({2, 3, 5}, look);
    door.AsAgent().MoveTo({100, 100});
    EXPECT_EQ(Ask(door, ask), "itit00");
}
