#include <gmock/gmock.h>

#include <cmath>
#include <set>
#include <string>
#include <utility>

#include "tests/engine/RunningGame.h"
#include "tests/engine/VirtualScreen.h"

using testing::HasSubstr;
using testing::Not;

namespace {

class Meadow : public testing::Test {
  protected:
    void Start() {
        game.Start();
        while (!HasFailure() && game.Run("outs wnam") != "Meadow") continue;
        game.Run("wspd 5");
    }
    // At least so many: the machine may be busy. While the world is stopped, exactly so many.
    void RunTicks(int count) {
        const std::string end = std::to_string(std::stoi(game.Run("outv wtik")) + count);
        const std::string step = "doif wtik lt " + end + " doif paws eq 1 dbg: tock endi else outv 1 endi";
        while (!HasFailure() && game.Run(step) != "1") continue;
    }
    // For what has to be seen at its moment.
    void StopWorld() { game.Run("dbg: paws"); }
    void LetWorldGoOn() { game.Run("dbg: play"); }
    // The first two are known as "first" and "second" from now on.
    void NameMeadlings() {
        while (!HasFailure() && std::stoi(game.Run("outv totl 4 0 0")) < 2) continue;
        game.Run(
            "rtar 4 0 0 seta game \"first\" targ "
            "enum 4 0 0 doif targ ne game \"first\" seta game \"second\" targ endi next");
    }
    // The first lies there, and no other is in its way.
    void LeaveFirstAloneAt(const std::string& place) {
        game.Run("enum 4 0 0 doif targ ne game \"first\" kill targ endi next targ game \"first\" zomb 1 mvsf " + place);
    }
    void WaitFor(const std::string& answer, const std::string& question) {
        while (!HasFailure() && game.Run(question) != answer) continue;
    }
    // The script puts the place into va00 and va01.
    void MoveHand(const std::string& place) {
        game.Run(place + " targ pntr mvto va00 va01");
        RunTicks(3);
    }
    void ClickAt(const VirtualScreen& screen, const std::string& place, int button) {
        MoveHand(place);
        screen.ClickMouse(button);
    }
    // Once the target of the script lies still.
    void TakeInHand(const VirtualScreen& screen, const std::string& target) {
        const std::string getPlace = target + "setv va00 posx setv va01 posy ";
        for (std::string place, last = "none"; !HasFailure() && place != last; RunTicks(10))
            last = std::exchange(place, game.Run(getPlace + "outv va00 outs \" \" outv va01"));
        ClickAt(screen, getPlace, right);
        WaitFor("1", target + "doif carr eq pntr outv 1 endi");
    }
    void PressButton(int number) { game.Run("enum 1 1 1 mesg wrt+ targ 1000 " + std::to_string(number) + " 0 0 next"); }

    static constexpr int left = 1, right = 3;  // buttons of the mouse
    static constexpr auto houseButton = "rtar 1 1 1 setv va00 posl addv va00 454 setv va01 post addv va01 24";
    // Puts into va00 from where on the panel hides the meadow.
    static constexpr auto getPanelEdge =
        "scam null 0 setv va00 wndh subv va00 56 mulv va00 uisc divv va00 wzom addv va00 wndt ";

    RunningGame game{"games/meadow"};
};

}  // namespace

// An agent whose script fails is gone, and the player stands there without it.
TEST_F(Meadow, LivesWithoutFailingScripts) {
    Start();
    constexpr int stop = 4, unfoldCard = 5, passGate = 8, keep = 11, leave = 12;
    PressButton(stop);
    PressButton(stop);
    for (int button = unfoldCard; button <= keep; ++button) {
        PressButton(button);
        RunTicks(20);
    }
    PressButton(passGate);
    RunTicks(400);
    PressButton(leave);
    EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();

    Start();
    RunTicks(100);
    EXPECT_EQ(game.Run("outv totl 1 1 1 outv totl 1 1 3 outv totl 1 1 4 outv totl 1 2 1"), "1111");
    EXPECT_THAT(game.Read("quillarks_engine_logfile.txt"), Not(HasSubstr("rror")));
}

// As authors do while they change it.
TEST_F(Meadow, KeepsItsKeeperWhenThePanelIsMadeAnew) {
    Start();
    const std::string count = "outv totl 1 1 1 outv totl 1 1 3";
    EXPECT_EQ(game.Run(count), "11");
    game.Run("ject \"panel.zlk\" 7");
    EXPECT_EQ(game.Run(count), "11");
}

// With the README's line for older meadows.
TEST_F(Meadow, GoesOnAsItWasWithANewPanel) {
    Start();
    NameMeadlings();
    LeaveFirstAloneAt("1700 700");
    constexpr int stop = 4, chooseNext = 6;
    PressButton(chooseNext);
    const std::string isFollowed = "scam null 0 doif trck eq game \"first\" outv 1 endi";
    WaitFor("1", isFollowed);
    PressButton(stop);
    WaitFor("1", "outv wpau");
    // Somebody writes on the card, to which the arrow keys belong meanwhile.
    const std::string getScrolling = "outv scol -1 0 [] []", scrolling = game.Run(getScrolling);
    game.Run("setv va00 scol -3 0 [] []");
    const std::string getZoom = "outv wzom", zoom = game.Run("wzom 1.5 -1 -1 " + getZoom);

    game.Run("ject \"view.zlk\" 7 ject \"hand.zlk\" 7 ject \"panel.zlk\" 7");
    const std::string start = game.Run("outv etik");
    WaitFor("1", "setv va00 etik subv va00 " + start + " doif va00 gt 50 outv 1 endi");
    EXPECT_EQ(game.Run(isFollowed), "1");
    EXPECT_EQ(game.Run(getScrolling), scrolling);
    EXPECT_EQ(game.Run(getZoom), zoom);
    EXPECT_EQ(game.Run("rtar 1 1 1 doif ov08 eq game \"first\" outv 1 endi"), "1");
    PressButton(stop);
    WaitFor("0", "outv wpau");
    WaitFor("0", "targ game \"first\" outv paus");
}

TEST_F(Meadow, GoesOnWhenMeadlingsFaintAndDie) {
    Start();
    while (!HasFailure() && game.Run("outv totl 4 0 0") == "0") continue;
    constexpr int unfoldCard = 5;
    PressButton(unfoldCard);
    // For a moment only, which a busy machine may miss.
    const std::string isUnconscious = "rtar 4 0 0 outv uncs";
    while (!HasFailure() && game.Run(isUnconscious) != "1") {
        game.Run("enum 4 0 0 mesg writ targ 70 next");
        RunTicks(5);
    }
    while (!HasFailure() && game.Run(isUnconscious) != "0") RunTicks(20);

    game.Run("enum 4 0 0 stpt dirn 1 dead next");
    RunTicks(100);
    EXPECT_EQ(game.Run("enum 4 0 0 doif dead eq 1 and dirn lt 2 outv 1 endi next"), "")
        << "seen from before they would seem to stand";
    EXPECT_EQ(game.Run("outv totl 1 1 4"), "1");
    EXPECT_THAT(game.Read("quillarks_engine_logfile.txt"), Not(HasSubstr("script has failed")));
}

// In the shed any place will do.
TEST_F(Meadow, SleepsLyingDown) {
    Start();
    NameMeadlings();
    const std::string first = "targ game \"first\" ";
    game.Run(first + "mvsf 4600 600");
    while (!HasFailure() && game.Run(first + "outv aslp") != "1") {
        game.Run(first + "doif code ne 69 stpt dirn 1 mesg writ targ 69 endi");
        RunTicks(10);
    }
    EXPECT_EQ(game.Run(first + "doif dirn lt 2 outv 1 endi"), "") << "seen from before it would seem to stand";
}

// With a sky that stands still the test decides when it is night, and it feeds them.
TEST_F(Meadow, SleepsWhileItIsDarkUnlessItIsHungry) {
    Start();
    NameMeadlings();
    game.Run("enum 1 2 1 kill targ next");
    const auto setLight = [&](const std::string& light) {
        game.Run("setv va00 0 loop prop va00 1 " + light + " addv va00 1 untl va00 gt 10");
    };
    const std::string feed = "chem 149 -1 chem 3 1 ", starve = "chem 149 1 ";
    const auto areAsleep = [&](const std::string& prepareFirst) {
        return game.Run("targ game \"first\" " + prepareFirst + "outv aslp targ game \"second\" " + feed + "outv aslp");
    };
    setLight("0.9");
    while (!HasFailure() && areAsleep(feed) != "00") RunTicks(20);
    const std::string holdsSomething = "targ game \"first\" doif held ne null outv 1 endi";
    constexpr auto getToy = "6 2 6 2";
    while (!HasFailure() && game.Run(holdsSomething) != "1") {
        // Whoever has it lets it go.
        game.Run(
            "rtar 2 6 1 seta va00 targ doif carr ne null targ carr drop endi "
            "targ game \"first\" mvsf 700 700 targ va00 mvsf 730 700 "
            "targ null urge writ game \"first\" " +
            std::string(getToy));
        RunTicks(40);
    }
    // In a long night they would have slept enough.
    StopWorld();
    setLight("0.1");
    while (!HasFailure() && areAsleep(feed) != "11") RunTicks(20);
    EXPECT_EQ(game.Run(holdsSomething), "") << "others want to play, too";
    // Whoever is hungry talks, and its name would wake the other one: that hears nobody.
    game.Run("targ game \"second\" rnge 2");
    for (std::string answer; !HasFailure() && answer != "01"; RunTicks(20)) {
        answer = areAsleep(starve);
        EXPECT_EQ(answer.substr(1), "1") << "only the hungry one wakes";
    }
    LetWorldGoOn();
    setLight("0.9");
    while (!HasFailure() && areAsleep(feed) != "00") RunTicks(20);
}

TEST_F(Meadow, HasMothsThatFlutterOffWhenTheyArePushedOrPulled) {
    Start();
    game.Run("rtar 2 5 2 seta game \"moth\" targ tick 0 accg 0 avel 0 fvel 0 svel 0 mvto 700 500");
    game.Run("enum 2 5 2 doif targ ne game \"moth\" kill targ endi next");
    StopWorld();
    constexpr int push = 0, pull = 1;
    const auto read = [&](const std::string& value) { return std::stof(game.Run("targ game \"moth\" outv " + value)); };
    const auto send = [&](int message) {
        game.Run("mesg writ game \"moth\" " + std::to_string(message));
        RunTicks(10);
    };
    send(push);
    EXPECT_LT(read("posy"), 480);
    send(pull);
    EXPECT_GT(read("posx"), 730);
    std::set<int> wings;
    for (; !HasFailure() && wings.size() < 4; RunTicks(1)) wings.insert(int(read("pose")) % 4);

    // By day it rests, wherever it was going, unless it is above the water.
    LetWorldGoOn();
    game.Run("outv wolf 0 2");
    WaitFor("1", "doif time eq 1 dbg: paws outv 1 endi");
    game.Run("targ game \"moth\" mvto 700 500 spin 0.25 svel 0 fvel 5 tick 1");
    RunTicks(10);
    EXPECT_EQ(read("velx"), 0);
}

TEST_F(Meadow, ShowsTheGroundInWindowsOfAnySize) {
    const VirtualScreen screen;
    Start();
    const auto windows = screen.GetWindows();
    ASSERT_EQ(windows.size(), 1u);
    // Up to eight pixels beside the size of the window.
    const auto waitForZoom = [&](float wanted) {
        for (float zoom = 0; !HasFailure() && std::abs(zoom - wanted) > 0.01f;) zoom = std::stof(game.Run("outv wzom"));
    };
    const auto getLowerEdge = [&] {
        return std::stof(game.Run("setv va00 wndh divv va00 wzom divv va00 2 addv va00 cmry outv va00"));
    };
    waitForZoom(1);
    const float ground = getLowerEdge();
    for (const auto& [size, zoom] :
         {std::pair<Size, float>{{1250, 600}, 1.25f}, {{400, 300}, 0.5f}, {{960, 272}, 0.96f}}) {
        screen.ResizeWindow(windows[0].id, size);
        waitForZoom(zoom);
        while (!HasFailure() && std::abs(getLowerEdge() - ground) > 20) continue;
    }

    // Panel and card grow in whole steps, unless the player has chosen a scale between them.
    const auto waitForInterface = [&](Size size, const std::string& scale) {
        screen.ResizeWindow(windows[0].id, size);
        while (!HasFailure() && game.Run("outv uisc") != scale) continue;
    };
    waitForInterface({1600, 1000}, "2.000000");
    waitForInterface({1590, 990}, "1.000000");
    game.Run("uisc 1.25");
    screen.ResizeWindow(windows[0].id, {1600, 1000});
    waitForZoom(1.667f);
    EXPECT_EQ(game.Run("outv uisc"), "1.250000");
    screen.ResizeWindow(windows[0].id, {960, 272});
    waitForZoom(0.96f);

    // Whoever looks from farther away keeps that, until there is no more to see.
    game.Run("wzom 0.5 -1 -1");
    RunTicks(50);
    waitForZoom(0.5f);
    game.Run("wzom 0.2 -1 -1");
    waitForZoom(0.319f);
    game.Run("meta 1 4096 168 0");
    waitForZoom(0.957f);
    // The shed is as wide and high as the view, and stays so in a larger window of the same shape.
    game.Run("uisc 1");
    screen.ResizeWindow(windows[0].id, {800, 600});
    waitForZoom(1);
    game.Run("wzom 0.1 -1 -1");
    waitForZoom(0.797f);
    screen.ResizeWindow(windows[0].id, {1280, 960});
    waitForZoom(1.6f);
    EXPECT_EQ(game.Run("outv totl 1 1 1"), "1") << game.GetOutput();
}

TEST_F(Meadow, LetsTheFullHandUseGateAndPanel) {
    const VirtualScreen screen;
    Start();
    WaitFor("1", "doif totl 4 0 0 gt 0 outv 1 endi");
    game.Run("meta 0 0 300 0 rtar 4 0 0 seta game \"meadling\" targ rtar 2 6 1 seta game \"ball\" targ");
    // Nothing else lies where the hand reaches for them, and nobody else comes to play.
    game.Run(
        "enum 2 0 0 doif targ ne pntr and targ ne game \"ball\" kill targ endi next "
        "enum 4 0 0 doif targ ne game \"meadling\" kill targ endi next");
    game.Run("targ game \"meadling\" mvsf 250 780 zomb 1 targ game \"ball\" mvsf 400 700 velo 0 0");

    // Where it lies the hand puts it down as well. With the hand on the door the feet of a meadling are in the ground.
    const std::string ball = "targ game \"ball\" ", meadling = "targ game \"meadling\" ";
    for (const std::string& target : {ball, meadling}) {
        TakeInHand(screen, target);
        RunTicks(10);
        screen.ClickMouse(right);
        WaitFor("1", target + "doif carr eq null outv 1 endi");
        TakeInHand(screen, target);
        ClickAt(screen, "setv va00 72 setv va01 770", right);
        WaitFor("1", target + "outv gmap posx posy");
    }

    ClickAt(screen, houseButton, left);
    WaitFor("1", "outv meta");
    TakeInHand(screen, ball);
    ClickAt(screen, houseButton, left);
    WaitFor("0", "outv meta");
    EXPECT_EQ(game.Run(ball + "doif carr eq pntr outv 1 endi"), "1");
}

TEST_F(Meadow, OpensTheHandAfterAQuickClick) {
    const VirtualScreen screen;
    Start();
    WaitFor("1", "doif totl 4 0 0 gt 0 outv 1 endi");
    game.Run(
        "rtar 4 0 0 seta game \"first\" targ zomb 1 mvsf 600 700 enum 2 0 0 doif targ ne pntr kill targ endi next "
        "meta 0 0 300 0 cmrp 600 700 0");
    const std::string getPose = "targ pntr outv pose", scolding = "3", open = "0";
    for (int click = 0; click < 5 && !HasFailure(); ++click) {
        // On its legs, once it stands.
        while (!HasFailure() && game.Run(getPose) != scolding)
            MoveHand("targ game \"first\" setv va00 posx setv va01 posy addv va01 8");
        screen.ClickMouse(left);
        screen.MoveMouse({300, 100}, screen.GetWindows().at(0).id);
        RunTicks(40);
        EXPECT_EQ(game.Run(getPose), open);
    }
}

TEST_F(Meadow, HoldsTheViewWhileTheHandHoldsWhomItFollows) {
    const VirtualScreen screen;
    Start();
    NameMeadlings();
    game.Run(
        "enum 2 0 0 doif targ ne pntr kill targ endi next enum 4 0 0 doif targ ne game \"first\" kill targ endi next "
        "targ game \"first\" zomb 1 mvsf 1250 600");
    constexpr int chooseNext = 6;
    PressButton(chooseNext);
    const std::string first = "targ game \"first\" ", isFollowed = "doif trck eq game \"first\" outv 1 endi";
    WaitFor("1", isFollowed);
    // There is more to see above the ground.
    const std::string isGroundLow =
        "scam null 0 " + first + "setv va00 posb subv va00 cmry doif va00 gt 100 outv meta endi";
    WaitFor("0", isGroundLow);
    RunTicks(25);

    TakeInHand(screen, first);
    const std::string getMiddle = "scam null 0 outv cmrx outs \" \" outv cmry", middle = game.Run(getMiddle);
    MoveHand("setv va00 cmrx addv va00 300 setv va01 cmry");
    RunTicks(50);
    EXPECT_EQ(game.Run(getMiddle), middle);
    EXPECT_EQ(game.Run(isFollowed), "1");
    screen.ClickMouse(right);
    WaitFor("1", first + "doif carr eq null outv 1 endi");
    // After a while it has it in the middle again.
    WaitFor("1", "scam null 0 " + first + "setv va00 posx subv va00 cmrx absv va00 doif va00 lt 50 outv 1 endi");
    EXPECT_EQ(game.Run(isFollowed), "1");

    // It goes through the gate, which is shut for a while after somebody has passed, and back.
    for (const std::string place : {"1", "0"})
        for (; !HasFailure() && game.Run("outv meta") != place; RunTicks(30))
            game.Run(
                "setv va00 meta "
                "enum 3 8 2 setv ov01 0 doif gmap posx posy eq va00 mesg wrt+ targ 1000 game \"first\" 0 0 endi next");
    WaitFor("0", isGroundLow);

    // Out of a hollow it comes up with it.
    EXPECT_EQ(game.Run(first + "mvsf 1250 600 scam null 0 cmrp 1250 1000 0 " + isGroundLow), "");
    WaitFor("0", isGroundLow);
}

// It walks while the view comes up with it, and while the view gives it time to come to the hand.
TEST_F(Meadow, FollowsWhoeverWalksOn) {
    Start();
    NameMeadlings();
    LeaveFirstAloneAt("600 740");
    constexpr int chooseNext = 6;
    PressButton(chooseNext);
    const std::string isFollowed = "scam null 0 doif trck eq game \"first\" outv 1 endi";
    WaitFor("1", isFollowed);
    StopWorld();
    int x = 600, y = 740;
    const auto walk = [&](int ticks, int rise) {
        for (; ticks > 0 && !HasFailure(); --ticks) {
            x += 6;
            y -= rise;
            game.Run("targ game \"first\" mvsf " + std::to_string(x) + " " + std::to_string(y));
            RunTicks(1);
        }
    };
    walk(75, 2);
    EXPECT_EQ(game.Run(isFollowed), "1") << "up the hill";
    // Meanwhile the view comes all the way up.
    walk(60, 0);
    game.Run("targ pntr mvto " + std::to_string(x - 250) + " 500 rtar 1 1 1 mesg wrt+ targ 1012 game \"first\" 0 0");
    walk(95, -2);
    const std::string isAbovePanel = std::string(getPanelEdge) + "targ game \"first\" doif posy lt va00 outv 1 endi";
    EXPECT_EQ(game.Run(isAbovePanel), "1") << "down the hill";
    // It had time enough.
    game.Run("rtar 1 1 1 setv ov21 etik");
    walk(60, 0);
    EXPECT_EQ(game.Run(isFollowed), "1") << "away from the hand that has let it go";
    LetWorldGoOn();

    // From far away the view is larger than the shed, and has to become smaller.
    game.Run("wzom 0.1 -1 -1");
    RunTicks(50);
    game.Run("enum 3 8 2 doif gmap posx posy eq 0 mesg wrt+ targ 1000 game \"first\" 0 0 endi next");
    WaitFor("1", "outv meta");
    RunTicks(50);
    EXPECT_EQ(game.Run(isFollowed), "1") << "through the gate";
}

TEST_F(Meadow, FollowsWhomTheHandDropsOnTheGate) {
    const VirtualScreen screen;
    Start();
    NameMeadlings();
    const std::string first = "targ game \"first\" ";
    LeaveFirstAloneAt("200 770");
    constexpr int chooseNext = 6;
    PressButton(chooseNext);
    const std::string isFollowed = "scam null 0 doif trck eq game \"first\" outv 1 endi";
    WaitFor("1", isFollowed);
    RunTicks(25);
    TakeInHand(screen, first);
    MoveHand("enum 3 8 2 doif gmap posx posy eq 0 setv va00 posx setv va01 posy endi next");
    screen.ClickMouse(right);
    WaitFor("1", first + "outv gmap posx posy");
    RunTicks(60);
    EXPECT_EQ(game.Run("outv meta"), "1");
    EXPECT_EQ(game.Run(isFollowed), "1");

    TakeInHand(screen, first);
    ClickAt(screen, houseButton, left);
    WaitFor("0", "outv meta");
    RunTicks(5);
    EXPECT_EQ(game.Run(isFollowed), "1") << "back by the button";
}

// It takes whoever is just about to go.
TEST_F(Meadow, LetsNobodyThroughTheGateOutOfTheHand) {
    const VirtualScreen screen;
    Start();
    NameMeadlings();
    const std::string first = "targ game \"first\" ";
    LeaveFirstAloneAt("400 770");
    TakeInHand(screen, first);
    game.Run("enum 3 8 2 doif gmap posx posy eq 0 mesg wrt+ targ 1000 game \"first\" 0 0 endi next");
    RunTicks(50);
    EXPECT_EQ(game.Run(first + "doif carr eq pntr outv 1 endi outv totl 3 8 2"), "12");
}

// Half a pixel further the meadow begins again.
TEST_F(Meadow, ShowsWhoeverStandsWhereItsEndsMeet) {
    Start();
    NameMeadlings();
    StopWorld();
    LeaveFirstAloneAt("0 790");
    game.Run("targ game \"first\" setv va00 3071.7 subv va00 posx mvsf va00 790");
    ASSERT_EQ(game.Run("targ game \"first\" doif posx gt 3071.5 outv 1 endi"), "1");
    constexpr int chooseNext = 6;
    PressButton(chooseNext);
    RunTicks(5);
    EXPECT_EQ(game.Run("scam null 0 doif trck eq game \"first\" outv 1 endi"), "1");
}

// Where the hand is low enough there is no meadow any more.
TEST_F(Meadow, OpensTheCardForWhomTheHandHoldsAnywhere) {
    const VirtualScreen screen;
    Start();
    WaitFor("1", "doif totl 4 0 0 gt 0 outv 1 endi");
    game.Run(
        "rtar 4 0 0 seta game \"first\" targ zomb 1 mvsf 600 700 enum 2 0 0 doif targ ne pntr kill targ endi next "
        "meta 0 0 300 0 cmrp 600 1000 0");
    const std::string first = "targ game \"first\" ";
    TakeInHand(screen, first);
    MoveHand("setv va00 500 setv va01 1015");
    WaitFor("-1", first + "outv gmap posx posy");
    game.Run("tovi game \"first\"");
    constexpr int unfoldCard = 5;
    PressButton(unfoldCard);
    WaitFor("1", "rtar 1 1 4 doif targ ne null doif part 4 eq 1 outv 1 endi endi");
}

// Whatever it shows of one place fits the other.
TEST_F(Meadow, ShowsTheGroundOnBothSidesOfTheGate) {
    const VirtualScreen screen;
    Start();
    // A gate that lets somebody through hears nobody else meanwhile.
    game.Run("enum 4 0 0 kill targ next enum 2 7 0 kill targ next");
    RunTicks(50);
    const std::string isGroundInView =
        std::string(getPanelEdge) +
        "enum 3 8 2 doif gmap posx posy eq meta and posb gt wndt and posb lt va00 outv 1 endi next";
    constexpr int passGate = 8;
    const auto openGate = [&] {
        game.Run("setv va00 meta enum 3 8 2 doif gmap posx posy eq va00 mesg wrt+ targ 1000 pntr 0 0 endi next");
    };
    for (const Size size : {Size{800, 600}, {1280, 700}, {500, 1000}}) {
        screen.ResizeWindow(screen.GetWindows().at(0).id, size);
        for (const std::string zoom : {"0.1", "1.5", "4"}) {
            SCOPED_TRACE(std::to_string(size.width) + ", " + zoom);
            game.Run("meta 0 0 300 0 wzom " + zoom + " -1 -1 cmrp 1200 600 0");
            RunTicks(25);
            const float middle = std::stof(game.Run("outv cmrx"));
            const auto passThereAndBack = [&] {
                PressButton(passGate);
                WaitFor("1", "outv meta");
                WaitFor("1", isGroundInView);
                PressButton(passGate);
                WaitFor("0", "outv meta");
            };
            passThereAndBack();
            while (!HasFailure() && std::abs(std::stof(game.Run("outv cmrx")) - middle) > 3) continue;
            // From now on the zoom is one that fits both, and not a pixel may be lost.
            RunTicks(25);
            const std::string getPlace = "outv wndl outs \" \" outv wndt", place = game.Run(getPlace);
            passThereAndBack();
            WaitFor(place, getPlace);

            openGate();
            WaitFor("1", "outv meta");
            WaitFor("1", isGroundInView);
            openGate();
            WaitFor("0", "outv meta");
            WaitFor("1", isGroundInView);
        }
    }
}

TEST_F(Meadow, ShowsTheGroundToWhoeverComesBackInTheShed) {
    Start();
    constexpr int passGate = 8, leave = 12;
    PressButton(passGate);
    while (!HasFailure() && game.Run("outv meta") != "1") continue;
    PressButton(leave);
    EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();

    Start();
    const std::string middle = "outv meta outs \" \" outv cmry";
    EXPECT_EQ(game.Run("outv meta"), "1");
    PressButton(passGate);
    while (!HasFailure() && game.Run(middle) != "0 600") continue;
}

TEST_F(Meadow, ShowsWhatItShowedWhenThePlayerLeft) {
    const std::string pressLeave = "enum 1 1 1 mesg wrt+ targ 1000 12 0 0 next";
    const std::string pressEscape = "enum 1 1 3 mesg wrt+ targ 73 27 0 0 next";
    for (const std::string& leave : {pressLeave, pressEscape}) {
        Start();
        RunTicks(20);
        // The panel has not looked since.
        game.Run("meta 0 0 300 0 cmrp 1700 650 0 " + leave);
        EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();
        Start();
        RunTicks(20);
        EXPECT_EQ(game.Run("outv cmrx outs \" \" outv cmry"), "1700 650");
        game.Run("cmrp 500 600 0 quit");
        game.WaitForEnd();
    }
}

TEST_F(Meadow, GoesBackToTheSpeedsThatItCameFrom) {
    Start();
    game.Run("wspd 50");
    constexpr int slower = 1, faster = 3;
    for (const auto& [button, ticks] : {std::pair(faster, "25"), {faster, "12"}, {slower, "25"}, {slower, "50"}}) {
        PressButton(button);
        WaitFor(ticks, "outv wspd");
    }
}

TEST_F(Meadow, UnpacksPresentsWithoutLettingTimeGoOn) {
    Start();
    constexpr int stop = 4, unpack = 9;
    PressButton(stop);
    PressButton(unpack);
    WaitFor("1", "outv totl 2 6 4");
    EXPECT_EQ(game.Run("rtar 2 6 4 outv paus"), "1");
}

// Who writes on the card uses them, too.
TEST_F(Meadow, DoesNothingOfItsOwnAtTheKeysForAuthors) {
    const VirtualScreen screen;
    Start();
    game.Run("targ pntr mvto 300 500");
    const auto turnPage = [&] {
        screen.PressKeys({"Shift_L", "Next"});
        RunTicks(10);
    };
    turnPage();
    EXPECT_EQ(game.Run("outv meta"), "0");
    game.Run("setv game \"engine_debug_keys\" 1");
    while (!HasFailure() && game.Run("outv meta") == "0") turnPage();
}

TEST_F(Meadow, ChangesWithTheSeasons) {
    Start();
    game.Run("setv game \"engine_LengthOfDayInMinutes\" 1 setv game \"engine_LengthOfSeasonInDays\" 1 rgam");
    constexpr int unfoldCard = 5;
    PressButton(unfoldCard);
    while (!HasFailure() && game.Run("outv totl 1 1 4") == "0") continue;
    const std::string background = "outs bkgd 0";
    const std::string isOtherOnCard =
        "rtar 1 1 4 scam targ 1 setv va00 meta sets va01 bkgd 0 scam null 0 "
        "doif va00 ge 0 doif bkgd va00 ne va01 outs va01 endi endi";
    for (const std::string name : {"meadow1", "meadow2", "meadow3", "meadow"}) {
        game.Run("outv wolf 0 2");
        while (!HasFailure() && game.Run(background) != name) continue;
        EXPECT_EQ(game.Run(isOtherOnCard), "") << name;
        // Each bush changes with its next step.
        RunTicks(700);
    }
    EXPECT_THAT(game.Read("quillarks_engine_logfile.txt"), Not(HasSubstr("script has failed")));
}

TEST_F(Meadow, LaysThingsOnTheBankWhenThePondFreezes) {
    Start();
    game.Run("setv game \"engine_LengthOfDayInMinutes\" 1 setv game \"engine_LengthOfSeasonInDays\" 1 rgam");
    // Nobody hatches from it, and nobody pushes it.
    game.Run(
        "rtar 2 7 1 seta game \"egg\" targ tick 0 mvsf 2620 790 velo 0 0 "
        "enum 4 0 0 kill targ next enum 2 5 0 kill targ next enum 2 7 0 doif targ ne game \"egg\" kill targ endi next");
    const std::string egg = "targ game \"egg\" ";
    while (!HasFailure() && game.Run(egg + "doif sean eq 3 and rtyp room targ ne 8 outv 1 endi") != "1")
        game.Run("outv wolf 0 2");
    RunTicks(40);
    EXPECT_LT(std::stof(game.Run(egg + "outv obst 3")), 1);
}

TEST_F(Meadow, HasMeadlingsThatLearnWordsAndDoWhatTheyAreTold) {
    // Nobody drops anything without a reason: that is the word of all lessons.
    constexpr auto drop = "7";
    game.Write("Catalogue/other lessons.catalogue", "ARRAY OVERRIDE \"Lessons\" 1 \"7\"\n");
    Start();
    game.Run("rtar 2 6 5 paus 1");
    NameMeadlings();
    constexpr int patience = 15;
    const auto countSayings = [&](const std::string& who, const std::string& say) {
        for (int saying = 1; saying <= patience; ++saying) {
            game.Run("seta va00 game \"" + who + "\" " + say);
            for (int i = 0; i < 10; ++i) {
                RunTicks(5);
                if (game.Run("targ game \"" + who + "\" outv decn") == drop) return saying;
            }
        }
        return patience + 1;
    };
    // As long as the bird is silent it learns the word from the player. Once is not enough.
    game.Run("targ game \"first\" mvsf 1250 600");
    const int sayings = countSayings("first", "rtar 1 2 3 mesg wrt+ targ 1000 \"drop\" va00 0");
    EXPECT_GT(sayings, 1);
    EXPECT_LE(sayings, patience);

    game.Run("targ game \"second\" mvsf 150 700 rtar 2 6 5 paus 0 mesg writ targ 0");
    while (!HasFailure() && game.Run("targ game \"second\" outv name 7") == "0") RunTicks(10);
    EXPECT_LE(countSayings("second", "targ pntr ordr writ va00 \"drop\""), patience);
}

TEST_F(Meadow, WakesWhoeverIsCalledByAName) {
    Start();
    NameMeadlings();
    const std::string first = "targ game \"first\" ";
    // It is too young to know it.
    game.Run(first + "hist name gtos 0 \"Wanda\"");
    bool isAwake = false;
    for (int calls = 0; calls < 10 && !isAwake; ++calls) {
        game.Run(first + "aslp 1 seta va00 targ rtar 1 2 3 mesg wrt+ targ 1000 \"Wanda!\" va00 0");
        RunTicks(3);
        isAwake = game.Run(first + "outv aslp") == "0";
    }
    EXPECT_TRUE(isAwake);
}

// The player begins to speak with the hand on a machine.
TEST_F(Meadow, CallsThingsAsThePlayerDoes) {
    game.Write("user.cfg", game.Read("user.cfg") + "Language de\n");
    Start();
    NameMeadlings();
    const struct {
        std::string said, name, verb, noun;
    } sentences[] = {
        {"Glocke!", "glocke", "0", "0"},     {"Komm!", "glocke", "4", "0"},
        {"knopf", "knopf", "4", "0"},        {"Schubs die Glocke, bitte.", "knopf", "1", "9"},
        {"Iss beere", "knopf", "12", "2"},   {"Ding-Dong", "dingdong", "12", "2"},
        {"MASCHINE", "maschine", "12", "2"}, {"\xC4pfel?", "\xE4pfel", "12", "2"},
        {"...", "\xE4pfel", "12", "2"},
    };
    for (const auto& [said, name, verb, noun] : sentences) {
        game.Run("seta va00 game \"first\" rtar 3 9 1 seta va01 targ rtar 1 2 3 seta ov09 va01 mesg wrt+ targ 1000 \"" +
                 said + "\" va00 0");
        RunTicks(2);
        const std::string state = "outs game \"word 109\" rtar 1 2 3 outs \" \" outv ov03 outs \" \" outv ov04";
        EXPECT_EQ(game.Run(state), name + " " + verb + " " + noun) << said;
    }
}

TEST_F(Meadow, LetsTheViewWaitForWhoeverComesToTheHand) {
    Start();
    NameMeadlings();
    const auto read = [&](const std::string& value) { return std::stof(game.Run("scam null 0 " + value)); };
    // Nothing else is chosen with the panel, and it goes nowhere by itself.
    LeaveFirstAloneAt("1250 600");
    constexpr int chooseNext = 6;
    PressButton(chooseNext);
    while (!HasFailure() && game.Run("doif trck eq game \"first\" outv 1 endi") != "1") continue;
    RunTicks(20);

    StopWorld();
    const float middle = read("outv cmrx");
    const std::string place = std::to_string(int(middle) - 250);
    game.Run("targ pntr mvto " + place +
             " 500 seta va00 game \"first\" rtar 1 2 3 mesg wrt+ targ 1000 \"come\" va00 0");
    RunTicks(3);
    game.Run("targ game \"first\" mvsf " + place + " 600");
    RunTicks(30);
    EXPECT_EQ(read("outv cmrx"), middle);
    LetWorldGoOn();
    // After a while it goes back to following it.
    while (!HasFailure() && std::abs(read("outv cmrx") - std::stof(place)) > 50) continue;
}

// The view lies across the seam, and nobody has hatched.
TEST_F(Meadow, OpensTheCardForWhatIsInTheMiddleOfTheView) {
    Start();
    constexpr int unfoldCard = 5;
    game.Run(
        "enum 4 0 0 kill targ next enum 2 5 0 kill targ next enum 2 7 0 kill targ next meta 0 0 300 0 cmrp 110 700 0");
    PressButton(unfoldCard);
    while (!HasFailure() && game.Run("outv totl 1 1 4") == "0") continue;
    EXPECT_EQ(game.Run("rtar 1 1 1 targ ov08 outv gnus outs \" \" outv spcs"), "6 5") << "the bird";
}

// Whoever is patted is chosen, again and again.
TEST_F(Meadow, GoesOnWithTheGraphOfWhoeverIsChosenAgain) {
    Start();
    NameMeadlings();
    const auto choose = [&](const std::string& name) {
        game.Run("tovi game \"" + name + "\"");
        RunTicks(10);
    };
    choose("first");
    constexpr int unfoldCard = 5;
    PressButton(unfoldCard);
    const std::string graph = "rtar 1 1 4 doif targ ne null doif part 4 eq 1 part 4 outv pose endi endi ";
    while (!HasFailure() && game.Run(graph) != "0") continue;
    // A new graph would not have this.
    game.Run(graph + "pose 1");
    choose("first");
    EXPECT_EQ(game.Run(graph), "1");
    choose("second");
    EXPECT_EQ(game.Run(graph), "0");

    // Without a name it is called after where it comes from.
    game.Run("rtar 1 1 4 part 2 ptxt \"\" setv ov03 2 mesg writ targ 1000");
    WaitFor("0", "rtar 1 1 4 outv ov03");
    EXPECT_NE(game.Run("rtar 1 1 4 part 2 outs ptxt"), "");
}

TEST_F(Meadow, HasRoomForWhatTheClockSays) {
    for (const std::string language : {"en", "de"}) {
        game.Write("user.cfg", game.Read("user.cfg") + "Language " + language + "\n");
        Start();
        EXPECT_EQ(game.Run("rtar 1 1 1 part 20 setv va00 0 reps rean \"Panel Times\" setv va01 1 reps 5 "
                           "sets va02 \"\\n\" adds va02 read \"Panel Times\" va00 adds va02 \", \" "
                           "adds va02 read \"Panel Words\" va01 ptxt va02 doif npgs gt 1 outs va02 endi "
                           "addv va01 1 repe addv va00 1 repe"),
                  "");
        game.Run("quit");
        game.WaitForEnd();
    }
}

TEST_F(Meadow, LaysBerriesBesideOneAnother) {
    Start();
    game.Run("enum 2 0 0 doif targ ne pntr kill targ endi next enum 4 0 0 kill targ next");
    std::set<std::string> places;
    for (int i = 0; i < 4; ++i) {
        game.Run("rtar 3 9 3 mesg writ targ 1000");
        while (!HasFailure() && game.Run("outv totl 2 2 1") != "1") continue;
        places.insert(game.Run("rtar 2 2 1 outv posx kill targ"));
        RunTicks(100);
    }
    EXPECT_EQ(places.size(), 4u);
}

TEST_F(Meadow, ShowsTheNextOneFromCloseByToo) {
    Start();
    // Toys lie still.
    game.Run("enum 4 0 0 kill targ next enum 2 7 0 kill targ next enum 2 5 0 kill targ next wzom 8 -1 -1");
    constexpr int chooseNext = 6;
    PressButton(chooseNext);
    const std::string isInView =
        "scam null 0 setv va00 cmry rtar 1 1 1 targ ov08 doif targ ne null subv va00 posy absv va00 "
        "doif va00 lt 30 outv 1 endi endi";
    while (!HasFailure() && game.Run(isInView) != "1") continue;
}

TEST_F(Meadow, ShowsWhatComesOutOfAParcel) {
    Start();
    constexpr int unpack = 9;
    game.Run("meta 0 0 300 0");
    PressButton(unpack);
    while (!HasFailure() && std::stoi(game.Run("outv cmrx")) < 1000) continue;
}

TEST_F(Meadow, HasMeadlingsThatGetAwayFromWhatTheyFlee) {
    Start();
    NameMeadlings();
    StopWorld();
    game.Run(
        "targ game \"first\" mvsf 1500 500 targ game \"second\" mvsf 1560 500 "
        "targ null urge writ game \"first\" 1 2 5 2 urge writ game \"second\" -1 0 9 2");
    // It may turn at first, but never comes out on the other side.
    const auto getLead = [&] {
        return std::stof(game.Run("seta va00 game \"second\" targ game \"first\" outv relx targ va00"));
    };
    for (float lead = getLead(); !HasFailure() && lead < 200; lead = getLead()) {
        EXPECT_GT(lead, 0);
        RunTicks(5);
    }
}
