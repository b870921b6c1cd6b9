/*
 * Tests what happens to scripts that run too long: one sent from outside while an agent is held by
 * the debugger, several files booted together, and one whose user is asked how to go on. The
 * script texts below are shared by the first two tests. The last test runs its script while a
 * second thread looks for the dialogs on a virtual screen and clicks their buttons.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <thread>

#include "tests/engine/RunningGame.h"
#include "tests/engine/VirtualScreen.h"

using testing::HasSubstr;

namespace {

// Two of these take longer than one script may.
const std::string work =
    "sets va00 \"text\" reps 16 adds va00 va00 repe setv va01 msec addv va01 3000 "
    "loop sets va02 uppa va00 untl msec gt va01 ";
const std::string endless = "loop setv va00 1 ever";

// The middles of the buttons of a dialog, from left to right: the upper edge of each is a long line of its colour.
std::vector<Point> FindButtons(const VirtualScreen& screen, const VirtualScreen::Window& dialog) {
    constexpr uint32_t buttonFace = 0xFFDEDEDE;
    constexpr int32_t shortest = 40, toMiddle = 8;
    const std::vector<uint32_t> pixels = screen.ReadWindow(dialog);
    std::vector<Point> buttons;
    // Here row is the offset of a line's first pixel, not its number. The search ends after the
    // first line with a hit, so no button is found twice.
    for (size_t row = 0; buttons.empty() && row < pixels.size(); row += size_t(dialog.size.width)) {
        int32_t length = 0;
        for (int32_t x = 0; x < dialog.size.width; ++x) {
            length = pixels[row + size_t(x)] == buttonFace ? length + 1 : 0;
            if (length == shortest) buttons.push_back({x, int32_t(row) / dialog.size.width + toMiddle});
        }
    }
    return buttons;
}

// Presses these buttons, one in each dialog with this title. A new window may miss a click.
void Answer(const VirtualScreen& screen, const std::string& title, std::vector<size_t> answers) {
    // Id of the dialog clicked last, or 0 while no click waits for its effect.
    unsigned long answered = 0;
    while (!testing::Test::HasFailure()) {
        const std::vector<VirtualScreen::Window> windows = screen.GetWindows();
        const auto dialog = std::ranges::find(windows, title, &VirtualScreen::Window::title);
        // An answer counts only when its dialog has gone or another has taken its place. Until
        // then it stays in the list and is clicked again.
        const bool isOver = answered != 0 && (dialog == windows.end() || dialog->id != answered);
        if (isOver) answers.erase(answers.begin());
        if (isOver) answered = 0;
        if (answers.empty()) return;
        if (dialog == windows.end()) continue;
        const std::vector<Point> buttons = FindButtons(screen, *dialog);
        // Too few buttons are visible yet, so look again.
        if (answers.front() >= buttons.size()) continue;
        screen.MoveMouse(buttons[answers.front()], dialog->id);
        screen.ClickMouse(1);
        answered = dialog->id;
        std::this_thread::sleep_for(std::chrono::seconds(1));
    }
}

}  // namespace

TEST(LongScripts, OfToolsLeaveADebuggerInCharge) {
    RunningGame game;
    game.Write("Bootstrap/000 Switcher/start.zlk", "scrp 2 3 4 9\naddv game \"steps\" 1\nendm\n");
    game.Start();
    game.Run("new: simp 2 3 4 \"dot\" 1 0 1 tick 1 dbg: tack targ");
    // Between two ticks, so short a script runs only when it is held.
    while (game.Run("enum 2 3 4 outv code next") != "9") continue;
    for (int i = 0; i < 2; ++i) game.Run(work);
    EXPECT_THAT(platform::SendRequest("Testgame", "execute\n" + endless, 300'000).text, HasSubstr("seemed frozen"));
    // The count is read before the same script lets the world go on, so 0 shows that the agent was
    // held throughout.
    EXPECT_EQ(game.Run("outv game \"steps\" dbg: play"), "0");
    while (game.Run("outv game \"steps\"") == "0") continue;
}

TEST(LongScripts, OfOneFileLeaveTheOthersTheirTime) {
    RunningGame game;
    const std::string note = "adds game \"done\" ";
    game.Write("Bootstrap/Subboot 1/1/a.zlk", work + note + "\"a\"");
    // Together a and b exceed the limit for one script, so both finish only if each file has its
    // own time.
    game.Write("Bootstrap/Subboot 1/1/b.zlk", work + note + "\"b\"");
    game.Write("Bootstrap/Subboot 1/1/c.zlk", endless);
    game.Write("Bootstrap/Subboot 1/1/d.zlk", note + "\"d\"");
    game.Start();
    // The missing c was stopped, yet d after it and the rest of the calling script still ran.
    EXPECT_EQ(game.Run("sets game \"done\" \"\" boot 1 1 0 reps 100 setv va00 1 repe outs game \"done\""), "abd");
    EXPECT_THAT(game.GetOutput(), HasSubstr("c.zlk\nThe script seemed frozen"));
}

TEST(LongScripts, GoOnForAsLongAsTheUserLikes) {
    // Positions from left to right, as FindButtons returns them.
    enum Button : size_t { Abort, Retry, Ignore };
    const VirtualScreen screen;
    RunningGame game;
    setenv("OZM_UNATTENDED", "0", 1);
    game.Start();
    // It would ask three times.
    const std::string script = "setv va00 0 loop addv va00 1 untl va00 = 1700000 outv va00";
    // Run waits for the script's answer, so the clicks need their own thread. Two answers suffice
    // only if Ignore prevents the third question.
    std::thread user([&] { Answer(screen, "ZELKMachine::UpdateVM", {Retry, Ignore}); });
    EXPECT_EQ(game.Run(script), "1700000");
    user.join();
    // The environment belongs to the whole process, so later tests would inherit the 0.
    setenv("OZM_UNATTENDED", "1", 1);
}
