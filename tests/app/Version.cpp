/*
 * Checks how the window title is put together from game name, engine version, build and port
 * numbers and notes on unusual settings. Catalogue, clock and display are shared with other tests,
 * so the end of the test restores the interval and scale and empties the catalogue.
 */
#include <gtest/gtest.h>

#include "common/AuthorSettings.h"
#include "common/Catalogue.h"
#include "common/GameClock.h"
#include "display/engine/DisplayEngine.h"
#include "tests/app/OwnSettings.h"

TEST(WindowTitle, SaysWhatIsUnusual) {
    const OwnSettings own;
    App& app = GetApp();
    DisplayEngine& display = GetDisplayEngine();
    theCatalogue.Clear();
    theCatalogue.ReadText("TAG \"system_title\" \"Error\" \"Engine\" \"halts\"", "");
    EXPECT_EQ(app.BuildWindowTitle(), "Engine 2.296 (LX 7.16)");

    app.myGameName = "Meadow";
    theAuthorSettings.myAutokill = true;
    theCatalogue.ReadText("TAG \"build_number\" \"0123\" TAG \"port_number\" \"7\"", "");
    EXPECT_EQ(app.BuildWindowTitle(), "Meadow - Engine 2.296 (LX 7.16) B0123 P7 - halts");
    theCatalogue.ReadText("TAG OVERRIDE \"build_number\" \" beta\"", "");
    theAuthorSettings.myAutokill = false;
    // A build number made of digits gets a B in front, as in B0123; other text is added as it
    // stands, including its leading space.
    EXPECT_EQ(app.BuildWindowTitle(), "Meadow - Engine 2.296 (LX 7.16) beta P7");

    theCatalogue.Clear();
    theCatalogue.ReadText("TAG \"system_title\" \"Error\" \"Engine\"", "");
    const std::string plain = app.BuildWindowTitle();
    // The speed is 50 divided by the interval, without trailing zeros: 50 / 40 gives 1.25 and 50 /
    // 5 gives 10.
    const std::pair<int32_t, std::string> speeds[] = {{25, "2"}, {40, "1.25"}, {100, "0.5"}, {200, "0.25"}, {5, "10"}};
    for (const auto& [interval, speed] : speeds) {
        theClock.myWorldTickInterval = interval;
        EXPECT_EQ(app.BuildWindowTitle(), plain + " - Speed " + speed + "x");
    }
    theClock.myWorldTickInterval = 50;
    display.SetInterfaceScale(0.75f);
    EXPECT_EQ(app.BuildWindowTitle(), plain + " - UI 75%");
    display.SetInterfaceScale(1);
    theCatalogue.Clear();
}
