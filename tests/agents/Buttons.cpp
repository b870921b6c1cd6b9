/*
 * Tests buttons on a panel that stands at (100, 100), clicked through a pointer or by another
 * agent. A click queues a message, the message runs script 1000, and that script notes the
 * button's number, so the notes tell which buttons were hit and in which order. Messages must be
 * delivered between the click and the reading of the notes. Other tests tick a button by hand and
 * look at its current image, to see how it chooses between its pose, its own animation and the one
 * for the pointer.
 */
#include <gmock/gmock.h>

#include "agents/kinds/PointerAgent.h"
#include "agents/parts/UIButton.h"
#include "display/engine/DisplayEngine.h"
#include "tests/agents/PartTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Buttons : public PartTest {
  protected:
    Buttons() {
        game.Write("Images/hand.s16", MakeSpriteFile(1, {MakePlainImage(8, std::vector<uint16_t>(64, 5))}));
        DirectoryManager::ReadFromConfigurationFiles();
        hand = GetAgentManager().CreatePointer();
        Install(1000, "testnote _P1_", {2, 3, 5});
        panel.attributes = Agent::Mouseable | Agent::Activateable;
    }
    std::unique_ptr<UIButton> Make(Vector2 offset, bool pixelHitOnly = false) const {
        // With six images the poses 0 to 5 exist. The animation for the pointer shows 1 and 2, and
        // the closing 255 starts it again.
        return std::make_unique<UIButton>(GalleryFilePath("door"), 0, 6, offset, 1, std::vector<uint8_t>{1, 2, 255},
                                          1000, pixelHitOnly);
    }
    // The hotspot is what points, so the agent itself is put that much further up and left.
    void Point(Vector2 place) { Hand().position = place - Hand().hotspot; }
    PointerAgent& Hand() const { return hand.AsPointerAgent<PointerAgent>(); }
    std::vector<int32_t> ClickAt(Vector2 place, int32_t param = 0) {
        Point(place);
        Click(hand, param);
        theWorld->DeliverMessages();
        return TakeNotes();
    }

    AgentHandle hand;
};

}  // namespace

TEST_F(Buttons, SendTheirNumber) {
    // The buttons reach from 150 and 155 over 10 pixels, so 157 lies in both and presses both, the
    // lower number first.
    Add(3, Make({50, 0}));
    Add(5, Make({55, 0}));
    EXPECT_THAT(ClickAt({149, 101}), IsEmpty());
    EXPECT_THAT(ClickAt({151, 101}), ElementsAre(3));
    EXPECT_THAT(ClickAt({157, 101}), ElementsAre(3, 5));
    EXPECT_THAT(ClickAt({165, 104}), ElementsAre(5)) << "the image is 10 pixels wide";
    EXPECT_THAT(ClickAt({166, 101}), IsEmpty());
    // Neither a click with parameter 1 nor one that comes from no agent presses the button.
    EXPECT_THAT(ClickAt({151, 101}, 1), IsEmpty());
    Click(AgentHandle());
    theWorld->DeliverMessages();
    EXPECT_THAT(TakeNotes(), IsEmpty());
}

// Whoever clicks inside a button must not find it dead there.
TEST_F(Buttons, ReachAsFarWhenScaled) {
    Add(3, Make({50, 0}));
    // Doubled about its centre at 155, the button reaches from 145 to 165 instead of 150 to 160.
    panel.ChangeImages(3, Agent::Reach::Images, [](EntityImage& image) { image.SetScale(2, true); });
    EXPECT_THAT(ClickAt({144, 101}), IsEmpty());
    EXPECT_THAT(ClickAt({145, 101}), ElementsAre(3)) << "it grows from its centre";
    EXPECT_THAT(ClickAt({165, 101}), ElementsAre(3));
    EXPECT_THAT(ClickAt({166, 101}), IsEmpty());
}

// The pointer is at the left end of the metaroom when the view shows what comes after the right one.
TEST_F(Buttons, WorkAcrossTheSeam) {
    MakeWrappingRoom();
    // The button begins at 960 + 50 = 1010, so a pointer at 11 meets it one room width further on,
    // and at 25 it is past the button's 10 pixels.
    panel.MoveTo({960, 100});
    UIButton& button = Add(3, Make({50, 0}));
    EXPECT_THAT(ClickAt({11, 101}), ElementsAre(3));
    button.Animate();
    button.Animate();
    EXPECT_EQ(button.image->currentImage, 1u);
    EXPECT_THAT(ClickAt({25, 101}), IsEmpty());
}

// What floats is twice as large as the world here.
TEST_F(Buttons, ArePressedByOtherAgentsWhereTheyAreSeen) {
    GetDisplayEngine().SetInterfaceScale(2);
    panel.SetAttributes(Agent::Floatable);
    panel.floatOffset = {100, 100};
    panel.UpdateFloatingPosition();
    Add(3, Make({50, 0}));
    Agent& presser = AddAgent({2, 3, 6});
    const auto press = [&](Vector2 place) {
        presser.MoveTo(place);
        Click(presser.GetSelfHandle());
        theWorld->DeliverMessages();
        return TakeNotes();
    };
    // At scale 2 the button at 150 is seen at 300: 304 / 2 = 152 lies inside it, while 152 itself
    // is far to its left.
    EXPECT_THAT(press({304, 202}), ElementsAre(3));
    EXPECT_THAT(press({152, 101}), IsEmpty());
    GetDisplayEngine().SetInterfaceScale(1);
}

TEST_F(Buttons, AnimateUnderThePointer) {
    UIButton& button = Add(3, Make({50, 0}));
    const auto showsAt = [&](Vector2 place) {
        Point(place);
        button.Animate();
        button.Animate();
        return button.image->currentImage;
    };
    EXPECT_TRUE(button.SetAnimation(std::vector<uint8_t>{4, 255}));
    EXPECT_EQ(showsAt({0, 0}), 4u);
    EXPECT_EQ(showsAt({152, 102}), 1u);
    // Image 9 is beyond the six, so this list is refused.
    EXPECT_FALSE(button.SetAnimation(std::vector<uint8_t>{9, 255}));
    EXPECT_TRUE(button.SetAnimation(std::vector<uint8_t>{5, 255}));
    // Stored while the pointer is over the button, so the copy must keep both the animation set
    // meanwhile and the one being shown.
    const std::unique_ptr<UIButton> copy = Store(button, QuillarksArchive::CurrentVersion);
    EXPECT_EQ(showsAt({0, 0}), 5u);

    // The button was stored by itself, so the copy has to be given its agent by hand.
    copy->agent = &panel;
    copy->Animate();
    copy->Animate();
    EXPECT_EQ(copy->image->currentImage, 5u);
    Point({152, 102});
    copy->Animate();
    copy->Animate();
    EXPECT_EQ(copy->image->currentImage, 1u) << "the animation for the pointer is kept";
}

TEST_F(Buttons, GoBackWhenThePointerLeaves) {
    const std::vector<uint8_t> endless = {1, 2, 255}, once = {1, 2}, none = {255}, own = {4, 255};
    // What is shown before the pointer comes and after it has left. An animation of its own goes
    // on with 4; without one, or with a list of just 255, pose 3 returns. In the last case the
    // pointer's list has no 255, so it has ended on 2 by the time the pointer leaves, and 2 stays.
    const struct {
        std::vector<uint8_t> hover, animation;
        uint32_t before, after;
    } cases[] = {{endless, own, 4, 4}, {endless, {}, 3, 3}, {endless, none, 3, 3}, {once, own, 4, 4}, {once, {}, 3, 2}};
    const auto animate = [](UIButton& button) {
        for (int tick = 0; tick < 4; ++tick) button.Animate();
        return button.image->currentImage;
    };
    int32_t number = 0;
    for (const auto& [hover, animation, before, after] : cases) {
        SCOPED_TRACE(++number);
        UIButton& button = Add(
            number, std::make_unique<UIButton>(GalleryFilePath("door"), 0, 6, Vector2{50, 0}, 1, hover, 1000, false));
        button.ShowPose(3);
        if (!animation.empty()) button.SetAnimation(animation);
        Point({0, 0});
        EXPECT_EQ(animate(button), before);
        Point({152, 102});
        const uint32_t lit = animate(button);
        EXPECT_NE(lit, before);
        // The world is saved by a click on it.
        const std::unique_ptr<UIButton> copy = Store(button, QuillarksArchive::CurrentVersion);
        // Storing leaves the lit button as it is, while the copy already shows what remains
        // without the pointer.
        EXPECT_EQ(button.image->currentImage, lit);
        EXPECT_EQ(copy->image->currentImage, after);
        Point({0, 0});
        copy->agent = &panel;
        EXPECT_EQ(animate(*copy), after);
        EXPECT_EQ(animate(button), after);
        panel.RemovePart(number);
    }
}

TEST_F(Buttons, WorkWithoutAPointer) {
    UIButton& button = Add(3, Make({0, 0}));
    // From here on Hand() has no agent to return, and Animate has to do without one.
    GetAgentManager().KillAgent(hand);
    button.Animate();
    EXPECT_EQ(button.image->currentImage, 0u);
}
