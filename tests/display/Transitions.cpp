/*
 * Plays the transitions on an engine made of letters, so that whole frames can be compared as
 * text. Begin keeps the outgoing picture; a Play method takes the incoming one, draws frame after
 * frame and waits on the engine's clock. The kept picture is then used up, so another Begin has to
 * precede the next Play. The clock moves only when the engine waits or presents, which makes the
 * number of frames exact: 100 ms in steps of 25 ms give frames at 0, 25, 50, 75 and 100.
 */
#include "display/engine/Transitions.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "display/images/Bitmap.h"
#include "platform/Threads.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint64_t FrameMillisecond = 1'000'000;

// An engine whose pictures are single letters: o for the outgoing world, i for the incoming one, # for an image, a dot
// for black. Keeps the frames as texts, and has a clock of its own.
class LetterSteps : public TransitionSteps {
  public:
    explicit LetterSteps(Size size) : size(size) {}

    // Both pictures get the size that is set at the moment of the call, so a test resizes the
    // window by changing size between Begin and Play. An empty size means that there is no
    // picture.
    Size CapturePicture(Picture) override { return size; }
    void ReleasePictures() override { released = true; }
    // Question marks stay where a transition paints nothing, so a gap between its areas shows up
    // in the compared rows.
    void BeginTransitionFrame() override { frame.assign(size_t(size.height), std::string(size_t(size.width), '?')); }
    void DrawPicture(Picture slot, const FloatRect& source, const FloatRect& destination) override {
        const FloatRect whole = {0, 0, float(size.width), float(size.height)};
        // A picture is drawn either unscaled, each part at its own place, or as a whole that is
        // squeezed into the destination.
        EXPECT_TRUE(source == destination || source == whole);
        Paint(destination, slot == Picture::Outgoing ? 'o' : 'i');
    }
    void DrawImage(Bitmap&, const FloatRect& destination) override { Paint(destination, '#'); }
    void FillBlack(std::span<const FloatRect> areas) override {
        for (const FloatRect& area : areas) Paint(area, '.');
    }
    void PresentTransitionFrame() override {
        frames.push_back(frame);
        // Lets presenting itself take time, as on a display that blocks.
        time += presentTime;
    }
    uint64_t GetTime() override { return time; }
    // A moment that has already passed does not turn the clock back.
    void WaitUntil(uint64_t until) override { time = std::max(time, until); }
    // The window is minimised after the second frame.
    uint64_t GetFramePeriod() override { return isMinimised && frames.size() > 2 ? 20 * FrameMillisecond : 0; }

    // One row of each frame.
    std::vector<std::string> GetRows(size_t row) const {
        std::vector<std::string> rows;
        for (const auto& shown : frames) rows.push_back(shown[row]);
        return rows;
    }

    Size size;
    // Not zero: code that took the clock for the time elapsed would begin a transition of 100 ms
    // at 77 percent.
    uint64_t time = 77 * FrameMillisecond;
    uint64_t presentTime = 0;
    bool isMinimised = false;
    std::vector<std::vector<std::string>> frames;
    bool released = false;

  private:
    void Paint(const FloatRect& area, char letter) {
        // Empty or inverted areas fail here, so a transition has to leave out a part that has no
        // width or height, as happens in its first and last frames.
        EXPECT_LT(area.left, area.right);
        EXPECT_LT(area.top, area.bottom);
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                // A pixel belongs to an area if its centre does, counting the left and top edges
                // but not the right and bottom ones. Two areas that share an edge therefore cannot
                // both paint a pixel: with an edge at 1.5, pixel 1 goes to the area on the right.
                const bool isInside =
                    x + 0.5f >= area.left && x + 0.5f < area.right && y + 0.5f >= area.top && y + 0.5f < area.bottom;
                if (isInside) frame[size_t(y)][size_t(x)] = letter;
            }
        }
    }

    std::vector<std::string> frame;
};

// Five frames for each phase.
constexpr Transitions::Timing Timing = {100 * FrameMillisecond, 25 * FrameMillisecond};

TEST(Transitions, ClosesAndOpensACurtain) {
    LetterSteps steps({8, 4});
    Transitions transitions;
    transitions.Begin(steps);
    EXPECT_TRUE(transitions.PlayCurtain(steps, Timing, true));
    // Each half loses one of its four columns per step. Closing and opening both include their
    // ends, so the black frame comes twice.
    EXPECT_THAT(steps.GetRows(3), ElementsAre("oooooooo", ".oooooo.", "..oooo..", "...oo...", "........",  //
                                              "........", "...ii...", "..iiii..", ".iiiiii.", "iiiiiiii"));
    steps.frames.clear();
    transitions.Begin(steps);
    // Steps of 50 ms leave three frames for each phase. With false the curtain comes from above
    // and below, and at half time it covers one of the two rows on each side.
    EXPECT_TRUE(transitions.PlayCurtain(steps, {Timing.duration, 50 * FrameMillisecond}, false));
    ASSERT_EQ(steps.frames.size(), 6u);
    EXPECT_THAT(steps.frames[1], ElementsAre("........", "oooooooo", "oooooooo", "........"));
    EXPECT_THAT(steps.frames[4], ElementsAre("........", "iiiiiiii", "iiiiiiii", "........"));
}

TEST(Transitions, WipesFromTheLeft) {
    LetterSteps steps({8, 2});
    Transitions transitions;
    transitions.Begin(steps);
    EXPECT_TRUE(transitions.PlayWipe(steps, Timing));
    EXPECT_THAT(steps.GetRows(0), ElementsAre("oooooooo", "iioooooo", "iiiioooo", "iiiiiioo", "iiiiiiii"));
}

TEST(Transitions, KeepsItsPaceWhenTheDisplayNoLongerDoes) {
    LetterSteps steps({8, 2});
    steps.isMinimised = true;
    Transitions transitions;
    transitions.Begin(steps);
    EXPECT_TRUE(transitions.PlayWipe(steps, {100 * FrameMillisecond, 1 * FrameMillisecond}));
    // Three frames 1 ms apart, then the period of 20 ms takes over: 0, 1, 2, 22, 42, 62, 82 and
    // the end make eight. At the old pace there would be about a hundred.
    EXPECT_EQ(steps.frames.size(), 8u);
}

TEST(Transitions, ShrinksTowardsAPoint) {
    LetterSteps steps({8, 4});
    Transitions transitions;
    const Transitions::Timing threeFrames = {100 * FrameMillisecond, 50 * FrameMillisecond};
    const struct {
        Vector2 point;
        std::vector<std::string> half;
    } cases[] = {
        {{0, 0}, {"ooooiiii", "ooooiiii", "iiiiiiii", "iiiiiiii"}},
        {{0.5f, 0.5f}, {"iiiiiiii", "iiooooii", "iiooooii", "iiiiiiii"}},
        {{-3, 70}, {"iiiiiiii", "iiiiiiii", "ooooiiii", "ooooiiii"}},  // outside: the nearest corner
    };
    // At half time the picture measures 4 by 2 and keeps its relative point in place: for 0.5, 0.5
    // it lies in columns 2 to 5 and rows 1 and 2. The last point is first brought into the range
    // from 0 to 1, which makes it 0, 1, the lower left corner.
    for (const auto& [point, half] : cases) {
        steps.frames.clear();
        transitions.Begin(steps);
        EXPECT_TRUE(transitions.PlayShrink(steps, threeFrames, point));
        ASSERT_EQ(steps.frames.size(), 3u);
        EXPECT_EQ(steps.frames[0][0], "oooooooo");
        EXPECT_EQ(steps.frames[1], half);
        EXPECT_EQ(steps.frames[2][3], "iiiiiiii");
    }
}

TEST(Transitions, CoversWithStripesThatAreSpreadOut) {
    LetterSteps steps({18, 2});  // five stripes, the last one cut
    Transitions transitions;
    transitions.Begin(steps);
    EXPECT_TRUE(transitions.PlayStripes(steps, Timing));
    // The stripes are 4 wide, the last one 2, and they turn black in the order 0, 4, 2 and then
    // the rest, so neighbours do not follow each other. The number is rounded down: 75 percent of
    // five is 3.75, which gives three. Opening takes them away in the reverse order, so 0 is the
    // last to go.
    EXPECT_THAT(steps.GetRows(0), ElementsAre("oooooooooooooooooo",  //
                                              "....oooooooooooooo",  //
                                              "....oooooooooooo..",  //
                                              "....oooo....oooo..",  //
                                              "..................",  //
                                              "..................",  //
                                              "....iiii....iiii..",  //
                                              "....iiiiiiiiiiii..",  //
                                              "....iiiiiiiiiiiiii",  //
                                              "iiiiiiiiiiiiiiiiii"));
    LetterSteps narrow({4, 4});
    transitions.Begin(narrow);
    // A width of 4 has room for a single stripe, and the effect refuses.
    EXPECT_FALSE(transitions.PlayStripes(narrow, Timing));
}

TEST(Transitions, ZoomsIntoAnImageThatIsSmallerThanTheScreen) {
    LetterSteps steps({8, 4});
    Transitions transitions;
    Bitmap image;
    image.SetSize(2, 2);
    transitions.Begin(steps);
    EXPECT_TRUE(transitions.PlayZoom(steps, {100 * FrameMillisecond, 50 * FrameMillisecond}, [&] { return &image; }));
    ASSERT_EQ(steps.frames.size(), 3u);
    // The first frame already shows the image, at its own size in the middle: columns 3 and 4,
    // rows 1 and 2.
    EXPECT_THAT(steps.frames[0], ElementsAre("oooooooo", "ooo##ooo", "ooo##ooo", "oooooooo"));
    // Halfway between 3 to 5 and 0 to 8 lies 1.5 to 6.5, which holds the centres of pixels 1 to 5.
    // The top has come from 1 to 0.5 and just reaches row 0.
    EXPECT_EQ(steps.frames[1][0], "o#####oo");
    EXPECT_EQ(steps.frames[2][0], "########");

    steps.frames.clear();
    image.SetSize(8, 4);
    transitions.Begin(steps);
    // An image of the screen's own size leaves nothing to zoom, and without an image there is
    // nothing to show. Both are refused before a frame is presented. Begin is repeated so that a
    // lacking picture cannot be the reason.
    EXPECT_FALSE(transitions.PlayZoom(steps, Timing, [&] { return &image; }));
    transitions.Begin(steps);
    EXPECT_FALSE(transitions.PlayZoom(steps, Timing, [] { return nullptr; }));
    EXPECT_THAT(steps.frames, IsEmpty());
}

TEST(Transitions, EndsByTimeAlone) {
    LetterSteps steps({8, 4});
    Transitions transitions;
    transitions.Begin(steps);
    // A frame takes longer than the whole transition.
    steps.presentTime = 300 * FrameMillisecond;
    EXPECT_TRUE(transitions.PlayWipe(steps, Timing));
    // After the first frame the clock is 300 ms on, beyond the end. The steps between are dropped,
    // but the final picture is still shown.
    EXPECT_THAT(steps.GetRows(0), ElementsAre("oooooooo", "iiiiiiii"));
    // It takes no time at all.
    steps.frames.clear();
    transitions.Begin(steps);
    // With no duration there is no fraction to compute, and only the final state appears.
    EXPECT_TRUE(transitions.PlayWipe(steps, {0, 0}));
    EXPECT_THAT(steps.GetRows(0), ElementsAre("iiiiiiii"));
}

TEST(Transitions, NeedsTwoPicturesOfOneSizeEachTime) {
    LetterSteps steps({8, 4});
    Transitions transitions;
    EXPECT_FALSE(transitions.PlayWipe(steps, Timing)) << "nothing was kept";
    transitions.Begin(steps);
    EXPECT_TRUE(transitions.PlayWipe(steps, Timing));
    EXPECT_FALSE(transitions.PlayWipe(steps, Timing)) << "one picture serves one transition";
    transitions.Begin(steps);
    // Begin has kept a picture of 8 by 4, which no longer fits the incoming one of 16 by 4.
    steps.size = {16, 4};
    EXPECT_FALSE(transitions.PlayWipe(steps, Timing)) << "the window was resized";
    transitions.Begin(steps);
    // End gives up the kept picture, so a Play after it fails like one without Begin.
    transitions.End(steps);
    EXPECT_TRUE(steps.released);
    EXPECT_FALSE(transitions.PlayWipe(steps, Timing));
    steps.size = {};
    transitions.Begin(steps);
    EXPECT_FALSE(transitions.PlayWipe(steps, Timing)) << "no frame has been drawn";
}

}  // namespace

// A script that plays one after the other keeps the user waiting as if it worked.
TEST(Transitions, CountAsWork) {
    LetterSteps steps({4, 4});
    Transitions transitions;
    const auto before = platform::GetTimeOfWork();
    transitions.Begin(steps);
    // The engine's clock jumps through the 3000 ms in a moment of real time, so the three seconds
    // below have to come from what the transition itself reports as work.
    EXPECT_TRUE(transitions.PlayWipe(steps, {3000 * FrameMillisecond, FrameMillisecond}));
    EXPECT_GE(platform::GetTimeOfWork() - before, std::chrono::seconds(3));
}
