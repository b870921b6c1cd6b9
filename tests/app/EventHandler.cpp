/*
 * Feeds hand-made SDL events straight to HandleEvent and checks what they leave behind: entries in
 * theInputQueue, or changes to the clock, the tick requests, the zoom and the scale of the
 * interface. Nothing passes through SDL's own queue, so each effect can be checked as soon as the
 * call returns. All of this state is global, as are the modifiers that the handler remembers
 * between events. The fixture therefore puts most of it back, and tests restore the rest
 * themselves.
 */
#include "app/input/EventHandler.h"

#include <gmock/gmock.h>
#include <SDL3/SDL.h>

#include <thread>

#include "app/App.h"
#include "app/input/InputQueue.h"
#include "common/GameClock.h"
#include "common/TickRequests.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "world/World.h"

namespace {

class EventHandling : public testing::Test {
  protected:
    EventHandling() {
        SDL_Init(SDL_INIT_VIDEO);
        theInputQueue.Clear();
        GetMainCamera().SetDisabled(false);
    }
    ~EventHandling() override {
        // The handler keeps the last modifiers it was told of, so a test that ends with Ctrl down
        // would otherwise turn the next one's wheel into a zoom.
        Hold({});
        theWorld.reset();
        theInputQueue.Clear();
        theClock.myWorldTickInterval = 50;
        theClock.myWorldRunning = true;
        theClock.mySingleStepRequested = theTickRequests.myTerminationSignalled = theTickRequests.myViewResized = false;
        GetDisplayEngine().SetZoom(1);
        GetMainCamera().SetDisabled(true);
        SDL_Quit();
    }

    // As SDL tells it with each key. Nothing is held any more by the time at which the events are handled.
    void Hold(std::initializer_list<SDL_Keymod> modifiers) {
        // Wheel and text events carry no modifiers, so the handler has to learn them from a key
        // event. The release of an unknown key tells it without pressing anything. Clearing the
        // queue afterwards hides that release, but also drops whatever was queued before, so look
        // at events before calling this.
        held = SDL_KMOD_NONE;
        for (const SDL_Keymod modifier : modifiers) held |= modifier;
        SendKey(SDL_EVENT_KEY_UP, SDL_SCANCODE_UNKNOWN, false);
        theInputQueue.Clear();
    }
    void Press(SDL_Scancode key, bool isRepeat = false) { SendKey(SDL_EVENT_KEY_DOWN, key, isRepeat); }
    void SendKey(SDL_EventType type, SDL_Scancode key, bool isRepeat) {
        SDL_Event event{};
        event.type = type;
        event.key.scancode = key;
        // The key is looked up without modifiers, as for an unshifted key. A sign that needs its
        // own key code has to be sent by hand.
        event.key.key = SDL_GetKeyFromScancode(key, SDL_KMOD_NONE, true);
        event.key.mod = held;
        event.key.down = type == SDL_EVENT_KEY_DOWN;
        event.key.repeat = isRepeat;
        HandleEvent(event);
    }
    static void Type(const char* text) {
        SDL_Event event{};
        event.type = SDL_EVENT_TEXT_INPUT;
        // The event only borrows the text, which must live until HandleEvent returns.
        event.text.text = text;
        HandleEvent(event);
    }
    static void Wheel(float x, float y, SDL_MouseWheelDirection direction = SDL_MOUSEWHEEL_NORMAL) {
        SDL_Event event{};
        event.type = SDL_EVENT_MOUSE_WHEEL;
        event.wheel.x = x;
        event.wheel.y = y;
        event.wheel.direction = direction;
        HandleEvent(event);
    }
    // Kind and code of all that was queued: "1:65".
    static std::string TakeEvents() {
        // Lists events from oldest to newest and empties the queue, so each call shows only what
        // came since the last. Kind 1 is a key going down, 2 a key going up and 64 a character.
        std::string text;
        for (const InputEvent& event : theInputQueue.GetEvents())
            text += (text.empty() ? "" : " ") + std::to_string(event.kind) + ":" + std::to_string(event.code);
        theInputQueue.Clear();
        return text;
    }

    App& app = GetApp();
    // What SendKey puts into each key event. Tests set it directly when an event should contradict
    // what the handler has been told.
    SDL_Keymod held = SDL_KMOD_NONE;
};

}  // namespace

TEST_F(EventHandling, QueuesKeysAndCharacters) {
    Press(SDL_SCANCODE_A);
    EXPECT_EQ(TakeEvents(), "1:65");
    // A letter's character comes with a separate text event, but Backspace brings none, so the
    // handler queues character 8 itself.
    Press(SDL_SCANCODE_BACKSPACE);
    EXPECT_EQ(TakeEvents(), "1:8 64:8");
    EXPECT_EQ(theInputQueue.GetLastCharacter(), 8);
    Hold({SDL_KMOD_LALT});
    Press(SDL_SCANCODE_TAB);
    EXPECT_EQ(TakeEvents(), "");

    Hold({});
    // Letters with accents are one byte for scripts; the euro sign and a smiley are none.
    Type("a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80\x7F!");
    // The bytes C3 A9 encode 233, which fits into one byte, while the euro sign and the smiley lie
    // above 255. 7F is a control character and is dropped too.
    EXPECT_EQ(TakeEvents(), "64:97 64:233 64:33");
    // With Ctrl held, typed text is ignored and Return sends its key without the character 13.
    Hold({SDL_KMOD_RCTRL});
    Type("a");
    Press(SDL_SCANCODE_RETURN);
    EXPECT_EQ(TakeEvents(), "1:13");
}

// Nobody who fills the screen means to send what he is writing.
TEST_F(EventHandling, TheKeyForTheFullScreenIsNoReturn) {
    theWorld = std::make_unique<World>();
    for (const SDL_Scancode key : {SDL_SCANCODE_RETURN, SDL_SCANCODE_KP_ENTER}) {
        Hold({SDL_KMOD_LALT});
        Press(key);
        // Alt is let go first while the other key still repeats. The repeat must not turn into a
        // Return with a character, so both events are bare keys.
        held = SDL_KMOD_NONE;
        Press(key, true);
        // Reading the flag also resets it, so the next key starts from false.
        EXPECT_TRUE(std::exchange(theTickRequests.myViewResized, false));
        EXPECT_EQ(TakeEvents(), "1:13 1:13");
    }
    Hold({SDL_KMOD_LALT});
    // What is no number counts as 0.
    ZELKVar& isAllowed = theWorld->gameVariables.Get("engine_full_screen_toggle");
    for (const bool isNumber : {true, false}) {
        // Once the game forbids the switch, the same keys are an ordinary Return again, character
        // included.
        isNumber ? isAllowed.SetInteger(0) : isAllowed.SetBlob("an agent");
        Press(SDL_SCANCODE_RETURN);
        EXPECT_FALSE(theTickRequests.myViewResized);
        EXPECT_EQ(TakeEvents(), "1:13 64:13");
    }
    GetDisplayEngine().Shutdown();
}

// On a French keyboard the dollar has a key of its own, and for scripts that has the number of Home.
TEST_F(EventHandling, SignsAreTypedAndDoNothingElse) {
    Hold({SDL_KMOD_LSHIFT});
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    // The sign and the Home key share code 36. Scripts get that code, but the queued key is 0,
    // which keeps the sign from acting as Home.
    event.key.key = '$';
    event.key.mod = SDL_KMOD_LSHIFT;
    event.key.down = true;
    HandleEvent(event);
    EXPECT_FALSE(theTickRequests.myViewResized) << "full screen";
    ASSERT_EQ(theInputQueue.GetEvents().size(), 1u);
    EXPECT_EQ(theInputQueue.GetEvents()[0].key, 0);
    EXPECT_EQ(TakeEvents(), "1:36");
}

// The player may have something to save: scripts decide.
TEST_F(EventHandling, ClosingTheWindowIsEscape) {
    SDL_Event event{};
    event.type = SDL_EVENT_QUIT;
    HandleEvent(event);
    EXPECT_EQ(theInputQueue.GetKinds(), RawKeyDown | RawTranslatedChar | RawKeyUp);
    // Closing the window is queued as a complete stroke of Escape: key down, character, key up.
    EXPECT_EQ(TakeEvents(), "1:27 64:27 2:27");
    EXPECT_FALSE(theTickRequests.myTerminationSignalled || theTickRequests.myWindowClosed);

    // With the world stopped no script would get to see the Escape, so the request to close is
    // raised at once.
    theClock.myWorldRunning = false;
    HandleEvent(event);
    EXPECT_TRUE(std::exchange(theTickRequests.myWindowClosed, false)) << "scripts stand still";

    theClock.myWorldRunning = true;
    // A thousand million milliseconds are about eleven and a half days, too long to wait for a
    // script.
    theClock.myBaseTickInterval = 1'000'000'000;
    HandleEvent(event);
    // Put back here because the fixture restores only the interval of the world, not this one.
    theClock.myBaseTickInterval = 50;
    EXPECT_TRUE(std::exchange(theTickRequests.myWindowClosed, false)) << "the next tick comes in days";
}

TEST_F(EventHandling, ControlKeysChangeTheSpeedInSteps) {
    Hold({SDL_KMOD_LCTRL});
    struct Case {
        int32_t before;
        int32_t faster;
        int32_t slower;
    };
    // Shorter intervals mean a faster world. A value between two steps goes to its neighbour, so 7
    // becomes 5 or 10. One beyond the ends is never moved the wrong way: 3 stays 3 when made
    // faster, and 1000 stays 1000 when made slower.
    for (const Case& test : {Case{50, 40, 75}, {5, 5, 10}, {200, 100, 200}, {7, 5, 10}, {1000, 200, 1000}, {3, 3, 5}}) {
        theClock.myWorldTickInterval = test.before;
        Press(SDL_SCANCODE_PAGEUP);
        // A repeated key must not take another step: 50 goes to 40 and stays there. Home below
        // works on a repeat as well, as it always leads to 50.
        Press(SDL_SCANCODE_PAGEUP, true);
        EXPECT_EQ(theClock.myWorldTickInterval, test.faster) << test.before;
        theClock.myWorldTickInterval = test.before;
        Press(SDL_SCANCODE_PAGEDOWN);
        EXPECT_EQ(theClock.myWorldTickInterval, test.slower) << test.before;
        Press(SDL_SCANCODE_HOME, true);
        EXPECT_EQ(theClock.myWorldTickInterval, 50);
    }
    EXPECT_EQ(TakeEvents(), "");

    // A key that was chosen for it replaces the usual one.
    theUserSettings.mySpeedFasterKey = {'Q', 0, 0};
    Press(SDL_SCANCODE_Q);
    EXPECT_EQ(theClock.myWorldTickInterval, 40);
    EXPECT_EQ(TakeEvents(), "");
    // No longer a shortcut, the key leaves the speed alone and reaches the queue as code 33.
    Press(SDL_SCANCODE_PAGEUP);
    EXPECT_EQ(theClock.myWorldTickInterval, 40);
    EXPECT_EQ(TakeEvents(), "1:33");
    // The fixture does not restore user settings, so Page Up is put back here.
    theUserSettings.mySpeedFasterKey = {33, 0, 0};
}

TEST_F(EventHandling, ZoomsByKeysAndWheel) {
    DisplayEngine& display = GetDisplayEngine();
    Hold({SDL_KMOD_LCTRL});
    Press(SDL_SCANCODE_EQUALS);
    EXPECT_FLOAT_EQ(display.GetZoom(), 1.25f);
    Press(SDL_SCANCODE_KP_MINUS);
    // Minus has undone the first step, so two notches from 1 give 1.25 * 1.25 = 1.5625.
    Wheel(0, 2);
    EXPECT_FLOAT_EQ(display.GetZoom(), 1.5625f);
    Press(SDL_SCANCODE_0);
    EXPECT_EQ(display.GetZoom(), 1);
    // With Shift added, the same keys scale the interface and leave the zoom of the view at 1.
    // Backspace resets that scale, which the fixture would not do.
    Hold({SDL_KMOD_LCTRL, SDL_KMOD_LSHIFT});
    Press(SDL_SCANCODE_EQUALS);
    EXPECT_EQ(display.GetZoom(), 1);
    EXPECT_FLOAT_EQ(display.GetInterfaceScale(), 1.25f);
    Press(SDL_SCANCODE_BACKSPACE);
    EXPECT_EQ(display.GetInterfaceScale(), 1);
    EXPECT_EQ(TakeEvents(), "");
}

// Modifiers that were pressed or released while another program had the keyboard come late, and belie themselves.
TEST_F(EventHandling, ModifierKeysAreWhatTheyTell) {
    // Shows whether the handler believes Ctrl is down: only then does a notch of the wheel change
    // the zoom.
    const auto zooms = [] {
        GetDisplayEngine().SetZoom(1);
        Wheel(0, 1);
        return GetDisplayEngine().GetZoom() != 1;
    };
    theWorld = std::make_unique<World>();
    // The event says that Ctrl goes down while its modifiers are still empty. The key itself has
    // to count.
    SendKey(SDL_EVENT_KEY_DOWN, SDL_SCANCODE_LCTRL, false);
    EXPECT_TRUE(zooms());
    // The opposite case: the modifiers still claim the key that is just being released.
    held = SDL_KMOD_LCTRL;
    SendKey(SDL_EVENT_KEY_UP, SDL_SCANCODE_LCTRL, false);
    EXPECT_FALSE(zooms());
    held = SDL_KMOD_LCTRL | SDL_KMOD_RCTRL;
    SendKey(SDL_EVENT_KEY_UP, SDL_SCANCODE_RCTRL, false);
    EXPECT_TRUE(zooms()) << "the left one is still held";
}

TEST_F(EventHandling, PauseKeyEndsTheProgramOrStopsTheWorld) {
    theWorld = std::make_unique<World>();
    // Tells whether the program was asked to end and clears the request, so one press cannot
    // answer for the next. The modifiers stay held afterwards.
    const auto press = [&](std::initializer_list<SDL_Keymod> keys) {
        Hold(keys);
        Press(SDL_SCANCODE_PAUSE);
        return std::exchange(theTickRequests.myTerminationSignalled, false);
    };
    EXPECT_FALSE(press({}));
    EXPECT_TRUE(press({SDL_KMOD_RALT}));
    EXPECT_TRUE(press({SDL_KMOD_LCTRL, SDL_KMOD_RSHIFT}));
    theWorld->gameVariables.Get("engine_debug_keys").SetInteger(0);
    EXPECT_FALSE(press({SDL_KMOD_LSHIFT}));
    EXPECT_TRUE(theClock.myWorldRunning);
    theWorld->gameVariables.Get("engine_debug_keys").SetInteger(1);
    // The debug keys are on but the world still runs, so Space asks for no step. It does so once
    // the world is stopped.
    Press(SDL_SCANCODE_SPACE);
    EXPECT_FALSE(theClock.mySingleStepRequested);
    EXPECT_FALSE(press({SDL_KMOD_LSHIFT}));
    EXPECT_FALSE(theClock.myWorldRunning);
    Press(SDL_SCANCODE_SPACE);
    EXPECT_TRUE(theClock.mySingleStepRequested);
    // Without debug keys Shift and Pause cannot stop a running world, as shown above, but can
    // still start a stopped one.
    theWorld->gameVariables.Get("engine_debug_keys").SetInteger(0);
    EXPECT_FALSE(press({SDL_KMOD_LSHIFT}));
    EXPECT_TRUE(theClock.myWorldRunning) << "the window of an error stops it as well";
}

TEST_F(EventHandling, KnowsWhereTheMouseIsHoweverOftenTheViewIsZoomed) {
    SDL_Event event{};
    event.type = SDL_EVENT_MOUSE_MOTION;
    event.motion.x = 797;
    event.motion.y = 599;
    HandleEvent(event);
    Hold({SDL_KMOD_LCTRL});
    // The zoom changes which pixel of the view lies under a resting mouse. After each turn the
    // stored position must already equal what a new event from the same place in the window gives.
    // The notches add up to 0, so the last round is back at the first zoom and position.
    for (const float notches : {3.0f, 2.0f, -1.0f, -4.0f, -2.0f, 2.0f}) {
        Wheel(0, notches);
        const Point place = theInputQueue.GetMousePosition();
        HandleEvent(event);
        EXPECT_EQ(theInputQueue.GetMousePosition(), place) << GetDisplayEngine().GetZoom();
    }
    EXPECT_EQ(theInputQueue.GetMousePosition(), (Point{797, 599}));
}

// With most zooms not each pixel of the view begins with one of the window, or has one at all.
TEST_F(EventHandling, LeavesTheMouseWhereAScriptHasPutIt) {
    SDL_Event moved{};
    moved.type = SDL_EVENT_MOUSE_MOTION;
    SDL_Event pressed{};
    pressed.type = SDL_EVENT_MOUSE_BUTTON_DOWN;
    pressed.button.button = SDL_BUTTON_LEFT;
    for (const float zoom : {0.4f, 0.5f, 1.0f, 1.25f, 1.7f, 3.0f}) {
        GetDisplayEngine().SetZoom(zoom);
        for (int32_t x = 50; x < 70; ++x) {
            const Point wanted = {x, 2 * x + 1};
            theInputQueue.SetMousePosition(wanted);
            // The script's pixel is turned into a place in the window and sent back as SDL would
            // report it. Converting it again could land one pixel off, and the handler must then
            // keep the script's position, for movements and clicks alike.
            const Vector2 pixel = ViewToWindow({float(wanted.x), float(wanted.y)});
            moved.motion.x = pressed.button.x = pixel.x;
            moved.motion.y = pressed.button.y = pixel.y;
            for (const SDL_Event& event : {moved, pressed, moved}) {
                HandleEvent(event);
                EXPECT_EQ(theInputQueue.GetMousePosition(), wanted) << zoom;
                EXPECT_EQ(theInputQueue.GetEvents().back().position, wanted) << zoom;
            }
        }
        // From the last position, x = 69, this is ten pixels of the view, which gives 79. Rounding
        // at odd zooms accounts for the tolerance of 2.
        moved.motion.x += 10 * zoom;
        HandleEvent(moved);
        EXPECT_NEAR(theInputQueue.GetMousePosition().x, 79, 2) << "the user has moved it";
    }
}

TEST_F(EventHandling, QueuesTheMouseInPixelsOfTheView) {
    SDL_Event corner{};
    corner.type = SDL_EVENT_MOUSE_MOTION;
    GetDisplayEngine().SetZoom(1.2f);
    for (int32_t x = 0; x < 200; ++x) {
        // At a zoom of 1.2, window pixel 6 * x is exactly 5 * x in the view, for example 42
        // becomes 35. As 1.2 has no exact float, the quotient may fall just short, and cutting it
        // off would then give 34.
        corner.motion.x = 6 * float(x);
        HandleEvent(corner);
        EXPECT_EQ(theInputQueue.GetEvents().back().position.x, 5 * x);
    }
    theInputQueue.Clear();
    GetDisplayEngine().SetZoom(2);
    SDL_Event event{};
    event.type = SDL_EVENT_MOUSE_MOTION;
    event.motion.x = 31;
    event.motion.y = 40;
    HandleEvent(event);
    // At a zoom of 2, 31 becomes 15.5 and is cut to 15.
    EXPECT_EQ(theInputQueue.GetMousePosition(), (Point{15, 20}));

    std::vector<int32_t> buttons;
    event = {};
    event.type = SDL_EVENT_MOUSE_BUTTON_DOWN;
    event.button.down = true;
    // Buttons 4 and 5 are the side buttons of the mouse, which queue no press.
    for (event.button.button = 1; event.button.button <= 5; ++event.button.button) HandleEvent(event);
    for (const InputEvent& queued : theInputQueue.GetEvents())
        if (queued.kind == RawMouseDown) buttons.push_back(queued.button);
    EXPECT_THAT(buttons, testing::ElementsAre(LeftButton, MiddleButton, RightButton));
    theInputQueue.Clear();

    // A wheel event without movement queues nothing, so two events remain. A full notch counts 120
    // and half a notch 60, one event carries both axes, and a flipped direction changes the sign.
    Wheel(0, 0);
    Wheel(0.5f, 1);
    Wheel(0, 1, SDL_MOUSEWHEEL_FLIPPED);
    ASSERT_EQ(theInputQueue.GetEvents().size(), 2u);
    EXPECT_EQ(theInputQueue.GetEvents()[0].wheelY, 120);
    EXPECT_EQ(theInputQueue.GetEvents()[0].wheelX, 60);
    EXPECT_EQ(theInputQueue.GetEvents()[1].wheelY, -120);
}

// Whoever drags the edge of the window makes a hundred sizes.
TEST_F(EventHandling, WaitsForTheLastSizeOfTheWindow) {
    SDL_Event event{};
    event.type = SDL_EVENT_WINDOW_RESIZED;
    constexpr uint64_t Second = 1'000'000'000;
    // The sizes 700, 701 and 702 arrive at one, two and three seconds, in nanoseconds as SDL
    // counts them. Each replaces the one before.
    for (event.window.data1 = 700; event.window.data1 < 703; ++event.window.data1) {
        event.window.timestamp += Second;
        HandleEvent(event);
    }
    // A tenth of a second after the last change is too soon. After a whole second the size is
    // handed out, and only once. Its height is 0 because data2 was never set.
    EXPECT_FALSE(TakeSettledWindowSize(event.window.timestamp + Second / 10));
    EXPECT_EQ(TakeSettledWindowSize(event.window.timestamp + Second), (Size{702, 0}));
    EXPECT_FALSE(TakeSettledWindowSize(event.window.timestamp + Second));
}
