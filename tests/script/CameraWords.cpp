/*
 * Checks the script words that move, measure and follow with the view. The fixture shows the plain
 * meta room from its top left corner, with a view of 400 by 300. A jump takes effect at once,
 * while a smooth move only starts a pan that Update or Tick carries on, so the tests call these by
 * hand and compare positions between the steps. The same rules are tried on the main camera, on a
 * camera that belongs to an agent and on a camera that tracks an agent.
 */
#include "common/TickRequests.h"
#include "display/cameras/MapImage.h"
#include "display/cameras/RemoteCamera.h"
#include "tests/display/CameraTest.h"

// The view, in scripts.
namespace {

class CameraWords : public CameraTest {
  protected:
    CameraWords() { Show(plain, {0, 2000}); }
};

}  // namespace

TEST_F(CameraWords, MoveTheView) {
    const std::string places = " outv wndl outs \" \" outv wndt";
    // cmra places the top left corner and cmrp the middle: 500 - 200 and 2300 - 150 give 300 2150.
    // Places too far out are pulled back to 599 2299, where the view still fits into the room. The
    // cases continue from one another, so the failed moves print the position of the case before.
    Check({{"cmra 100 2100 0" + places, "100 2100"},
           {"cmra 900 2500 0" + places, "599 2299"},
           {"cmrp 500 2300 0" + places + " outs \" \" outv cmrx outs \" \" outv cmry", "300 2150 500 2300"},
           {"cmra 1500 2100 0 cmrp -5 2100 0 cmrt 0" + places,
            Fail(RunError::NoMetaRoom) + Fail(RunError::NoMetaRoom) + Fail(RunError::NoTarget) + "300 2150"},
           // Smoothly: nothing has moved yet.
           {"cmra 100 2100 2 cmrp 350 2200 2" + places, "300 2150"},
           {"cmrp 2500 2300 0" + places, "2300 2150"}});
    EXPECT_EQ(theWorld->GetMap().GetCurrentMetaRoomId(), round);
}

// However the view is told to move meanwhile.
TEST_F(CameraWords, EndAPanWithAJump) {
    AddAgent({2, 1, 5}, {400, 2250});
    const std::pair<std::string, Point> cases[] = {
        {"cmra 100 2100 0", {100, 2100}},
        {"cmrp 400 2250 0", {200, 2100}},
        {"rtar 2 1 5 cmrt 0", {200, 2100}},
        {"meta " + std::to_string(plain) + " 100 2100 0", {100, 2100}},
        {"meta " + std::to_string(round) + " 2100 2100 0", {2100, 2100}},
    };
    for (const auto& [jump, place] : cases) {
        // Each case starts again from the corner, since the one before may have ended in the other
        // room.
        Show(plain, {0, 2000});
        RunThrough("cmra 500 2200 1");
        for (int i = 0; i < 3; ++i) camera.Update(20, true, false);
        // Makes sure that the pan is really under way, or the jump would have nothing to end.
        EXPECT_NE(camera.GetPosition(), (Point{0, 2000}));
        EXPECT_EQ(RunThrough(jump), "");
        // A pan left over would carry the view away from its new place during these steps.
        for (int i = 0; i < 3; ++i) camera.Update(50, true, false);
        EXPECT_EQ(camera.GetPosition(), place) << jump;
    }
}

TEST_F(CameraWords, EndThePanOfAnAgentsCameraWhereItIs) {
    game.Write("Images/box.s16", MakeSpriteFile(1, {MakePlainImage(8, std::vector<uint16_t>(64, 5))}));
    DirectoryManager::ReadFromConfigurationFiles();
    // scam directs the camera words at the camera in part 1 of the agent, and must be repeated
    // because each run is a new script.
    const std::string chosen = "rtar 2 1 6 scam targ 1 ", places = " outv wndl outs \" \" outv wndt";
    EXPECT_EQ(RunThrough("new: comp 2 1 6 \"box\" 1 0 5 pat: cmra 1 \"\" 0 0 0 1 100 80 100 80"), "");
    ASSERT_FALSE(camera.GetRemoteCameras().empty());
    Camera& remote = *camera.GetRemoteCameras().back();
    // Starts a pan, applies the change while it is under way and tells whether the view still
    // moved in the next tick. The jump at the beginning gives each call the same start.
    const auto pan = [&](const std::string& change) {
        RunThrough(chosen + "cmra 100 2100 0 cmra 500 2200 1");
        remote.Tick();
        const std::string before = RunThrough(chosen + places);
        EXPECT_NE(before, "100 2100");
        EXPECT_EQ(RunThrough(chosen + change), "");
        remote.Tick();
        return RunThrough(chosen + places) != before;
    };
    EXPECT_TRUE(pan("bkgd " + std::to_string(plain) + " \"Plain\" 0"));
    // The jump leads to where the view already is, so nothing but the end of the pan can be seen.
    EXPECT_FALSE(pan("meta " + std::to_string(plain) + " wndl wndt 0"));
}

TEST_F(CameraWords, PanAsSmoothlyToAnAgentThatIsTracked) {
    App app;
    AddAgent({2, 1, 5}, {700, 2250});
    // Records the x of the view over 60 steps. Comparing whole paths and not just their ends shows
    // whether tracking disturbs the pan on its way.
    const auto watch = [&](const std::string& script) {
        Show(plain, {0, 2000});
        EXPECT_EQ(RunThrough(script), "");
        std::vector<int32_t> places;
        for (int i = 0; i < 60; ++i) {
            app.RunTick();
            camera.Update(50, true, false);
            places.push_back(camera.GetPosition().x);
        }
        return places;
    };
    const std::string pan = "rtar 2 1 5 cmrt 1";
    const std::vector<int32_t> places = watch(pan);
    // The agent stands at x = 700, and half the view of 400 is subtracted.
    EXPECT_EQ(places.back(), 500);
    for (const char* const style : {"0", "1"})
        EXPECT_EQ(watch(pan + " trck targ 8 90 " + style + " 0"), places) << style;
}

TEST_F(CameraWords, MeasureTheView) {
    Check({{"outv wndw outs \" \" outv wndh outs \" \" outv wndr outs \" \" outv wndb", "400 300 400 2300"},
           {"zoom 10 0 0 outv wndw outs \" \" outv wzom", "400 1.000000"},
           {"scrl 0 outv 1", "1"}});
    EXPECT_FALSE(camera.IsInputEnabled());
    EXPECT_EQ(RunThrough("scrl 5"), "");
    EXPECT_TRUE(camera.IsInputEnabled());
}

TEST_F(CameraWords, ShowTheDoorsOfTheMapAlone) {
    // The map image is dereferenced below, so it has to be made first.
    camera.MakeMapImage();
    RunThrough("dmap 1");
    EXPECT_TRUE(camera.GetMapImage()->enabled);
    EXPECT_FALSE(camera.ShowsDebugMap()) << "that shows the cabins of vehicles";
    RunThrough("dmap 0");
    EXPECT_FALSE(camera.GetMapImage()->enabled);
}

TEST_F(CameraWords, ChangeTheScreen) {
    // An unknown kind, 7, reads back as 1. Kind 0 still stores its colour, which is where the blue
    // of 3 comes from.
    Check({{"efoo 1 300 -5 128 outv efoo efoo 2 1 1 1 outv efoo efoo 7 0 0 0 outv efoo efoo 0 1 2 3 outv efoo", "1210"},
           {"outv wdow wdow wdow outs modu", "0OriginalDisplay SDL (no modules)"}});
    EXPECT_EQ(GetDisplayEngine().cameraTint.blue, 3);
    // Asking twice leaves one request standing; the second does not cancel the first. The exchange
    // also clears the flag for later tests.
    EXPECT_TRUE(std::exchange(theTickRequests.myToggleFullScreenRequested, false));
}
