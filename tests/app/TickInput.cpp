/*
 * Checks what a tick makes of queued input: characters for the target that has the focus, mouse
 * drags for the main camera and keys meant for authors. The tests post events to theInputQueue and
 * run App::RunTick; the helper then clears the queue, so no event is left for the next tick. Shift
 * takes another way, through SDL's key table.
 */
#include <gtest/gtest.h>
#include <SDL3/SDL.h>

#include "agents/parts/KeyboardFocus.h"
#include "app/App.h"
#include "app/input/InputQueue.h"
#include "app/input/KeyCodes.h"
#include "common/AuthorSettings.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "tests/world/WorldTest.h"
#include "world/map/Map.h"

namespace {

class Notepad : public TranslatedCharTarget {
  public:
    bool OnTranslatedChar(int32_t character) override {
        text += char(character);
        return true;
    }
    bool LetterScrollKeysScroll() const override { return lettersScroll; }

    std::string text;
    bool lettersScroll = true;
};

class TickInput : public WorldTest {
  protected:
    TickInput() { SDL_Init(SDL_INIT_VIDEO); }
    // Shift, queue and camera are shared by the tests and are put back here. SDL_Quit comes last
    // because HoldShift still needs SDL's key table.
    ~TickInput() override {
        HoldShift(false);
        theInputQueue.Clear();
        GetMainCamera().SetDisabled(true);
        GetMainCamera().MoveTo({0, 0});
        SDL_Quit();
    }

    // SDL has no way to press a key, but it reads them from this table.
    static void HoldShift(bool isHeld) {
        const_cast<bool*>(SDL_GetKeyboardState(nullptr))[SDL_SCANCODE_LSHIFT] = isHeld;
    }
    void Tick() {
        app.RunTick();
        theInputQueue.Clear();
    }
    void Press(int32_t key) {
        theInputQueue.PostKeyDown(key);
        Tick();
    }

    App app;
};

TEST_F(TickInput, LettersThatScrollAreNotTyped) {
    Notepad notepad;
    TranslatedCharTarget::SetFocus(&notepad);
    const auto type = [&] {
        for (const char character : {'w', 'e', 'A', '%', '&'}) theInputQueue.PostTranslatedChar(character);
        Tick();
        return std::exchange(notepad.text, {});
    };
    EXPECT_EQ(type(), "weA%&") << "the arrow keys have the numbers of other characters";
    theUserSettings.myScrollKeys = {'A', 'D', 'W', 'S'};
    // The scroll keys are given in upper case but match both cases: 'w' and 'A' are held back,
    // while 'e', '%' and '&' are typed.
    EXPECT_EQ(type(), "e%&");
    notepad.lettersScroll = false;
    EXPECT_EQ(type(), "weA%&");
}

TEST_F(TickInput, TheWorldIsNotDraggedWhileAScriptKeepsTheView) {
    MainCamera& camera = GetMainCamera();
    camera.SetDisabled(false);
    camera.MoveTo({500, 500});
    // Updates the camera directly, without a tick, and returns its x. The world follows the
    // pointer: from 100 to 90 the camera moves 10 to the right, from 500 to 510.
    const auto drag = [&](int32_t x) {
        theInputQueue.PostMouseMove({x, 100});
        camera.Update(50, true, false);
        return camera.GetPosition().x;
    };
    theInputQueue.PostMouseButton(RawMouseDown, {100, 100}, MiddleButton);
    Tick();
    EXPECT_EQ(drag(90), 510);
    camera.SetInputEnabled(false);
    EXPECT_EQ(drag(60), 510);
    camera.SetInputEnabled(true);
    // The pointer was followed while input was off, so only the step from 60 to 50 counts.
    // Measured from 90, the camera would jump by 40.
    EXPECT_EQ(drag(50), 520);
    camera.SetInputEnabled(false);
    theInputQueue.PostMouseButton(RawMouseUp, {50, 100}, MiddleButton);
    Tick();
    camera.SetInputEnabled(true);
    EXPECT_EQ(drag(20), 520) << "the button was released";
}

TEST_F(TickInput, KeysForAuthorsNeedTheWorldsConsent) {
    Map& map = theWorld->GetMap();
    int32_t id;
    for (const int32_t left : {1000, 2000, 3000}) ASSERT_TRUE(map.AddMetaRoom(left, 5000, 900, 900, "", id));
    // Leaves a gap in the ids: rooms 0, 1 and 3 remain.
    ASSERT_TRUE(map.DeleteMetaRoom(2));
    ASSERT_TRUE(theWorld->SetMetaRoom(1, 0, -1, -1));
    theWorld->gameVariables.Get("engine_debug_keys") = ZELKVar(0);

    Press(Keypad0 + 3);
    EXPECT_EQ(theAuthorSettings.myPermissionHighlight, 0u);
    theWorld->gameVariables.Get("engine_debug_keys") = ZELKVar(1);
    Press(Keypad0 + 3);
    EXPECT_EQ(theAuthorSettings.myPermissionHighlight, 8u);
    Press(PageDownKey);
    EXPECT_EQ(map.GetCurrentMetaRoomId(), 1) << "without Shift";

    HoldShift(true);
    Press(Keypad0 + 6);
    // With Shift held the keypad digit changes nothing; without it, at the end, the same key sets
    // the highlight to 0.
    EXPECT_EQ(theAuthorSettings.myPermissionHighlight, 8u);
    // PageDown goes up through the ids and PageUp down. Both skip the deleted 2 and wrap round at
    // the ends: 1, 3, 1, 0, 3, 0.
    for (const auto& [key, expected] :
         {std::pair(PageDownKey, 3), {PageUpKey, 1}, {PageUpKey, 0}, {PageUpKey, 3}, {PageDownKey, 0}}) {
        Press(key);
        EXPECT_EQ(map.GetCurrentMetaRoomId(), expected);
    }
    // From one that is no more.
    map.SetCurrentMetaRoomId(2);
    // The search starts from the id even though its room is gone, and finds 1 as the next lower
    // one.
    Press(PageUpKey);
    EXPECT_EQ(map.GetCurrentMetaRoomId(), 1);
    Press(DeleteKey);
    EXPECT_TRUE(theAuthorSettings.myShowAttentionHighlight);

    HoldShift(false);
    Press(Keypad0 + 6);
    EXPECT_EQ(theAuthorSettings.myPermissionHighlight, 0u);
}

}  // namespace
