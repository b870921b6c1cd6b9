/*
 * Checks what a new world starts with and how game variables reach the settings of the world and
 * the program. Variables take effect when ApplyWorldSettings is called, so the tests change some,
 * call it and compare. Values from earlier calls stay in force where a variable is unset or of the
 * wrong kind. The last test uses GameVariables by itself, without a world.
 */
#include "common/AuthorSettings.h"
#include "common/TickRequests.h"
#include "tests/world/WorldTest.h"
#include "world/map/Map.h"

using WorldSettings = WorldTest;

TEST_F(WorldSettings, BeginWithAPlaceToStandIn) {
    const Map& map = theWorld->GetMap();
    EXPECT_EQ(map.GetMetaRoomIds().size(), 1);
    EXPECT_EQ(map.GetRoomIds().size(), 4);
    EXPECT_EQ(map.GetCurrentMetaRoomId(), 0);
    EXPECT_EQ(map.GetMetaRoom(0)->background, "GreatOutdoors");
    EXPECT_EQ(theWorld->uniqueId.substr(0, 6), "place-");
    EXPECT_EQ(theWorld->uniqueId.size(), 6 + 23);
    const std::string firstId = theWorld->uniqueId;
    MakeWorld();
    EXPECT_NE(theWorld->uniqueId, firstId);
}

TEST_F(WorldSettings, FollowGameVariables) {
    GameVariables& variables = theWorld->gameVariables;
    // The calls build on one another, as the world keeps what was applied before.
    const auto apply = [&](int32_t minutes, int32_t days, int32_t seasons) {
        variables.Get("engine_LengthOfDayInMinutes").SetInteger(minutes);
        variables.Get("engine_LengthOfSeasonInDays").SetInteger(days);
        variables.Get("engine_NumberOfSeasons").SetInteger(seasons);
        theWorld->ApplyWorldSettings();
        return std::array{theWorld->lengthOfDayInMinutes, theWorld->lengthOfSeasonInDays, theWorld->numberOfSeasons,
                          theWorld->daysInYear};
    };
    EXPECT_EQ(apply(0, 0, 0), (std::array{20, 3, 4, 12}));
    // A value of 0 leaves the setting as it is. The year stays at 3 * 4 = 12 days although days
    // and seasons have changed; only the next call, which also gives the minutes, brings it to 4 *
    // 5 = 20.
    EXPECT_EQ(apply(0, 4, 5), (std::array{20, 4, 5, 12}));
    EXPECT_EQ(apply(30, 4, 5), (std::array{30, 4, 5, 20}));

    variables.Get("engine_password").SetString("sesame");
    theWorld->ApplyWorldSettings();
    EXPECT_EQ(theWorld->password, "sesame");
    theTickRequests.myNextWorldPassword = "open";
    theTickRequests.myNextWorldPasswordSet = true;
    // The requested password wins over the variable, which still says sesame. The flag is cleared,
    // so the request is used once.
    theWorld->ApplyWorldSettings();
    EXPECT_EQ(theWorld->password, "open");
    EXPECT_FALSE(theTickRequests.myNextWorldPasswordSet);
}

TEST_F(WorldSettings, TellTheProgramWhatTheAuthorWants) {
    GameVariables& variables = theWorld->gameVariables;
    variables.Delete("engine_plane_for_lines");
    theWorld->ApplyWorldSettings();
    EXPECT_EQ(theAuthorSettings.myPlaneForLines, 9998);
    variables.Get("engine_plane_for_lines").SetInteger(5);
    // A float serves as a switch here: 1.5 turns the setting on, 0.5 leaves it off.
    variables.Get("engine_playAllSoundsAtMaximumLevel").SetFloat(1.5f);
    variables.Get("engine_SkeletonUpdateDoubleSpeed").SetFloat(0.5f);
    variables.Get("engine_distance_before_port_line_warns").SetFloat(100);
    theWorld->ApplyWorldSettings();
    EXPECT_EQ(theAuthorSettings.myPlaneForLines, 5);
    EXPECT_TRUE(theAuthorSettings.myPlayAllSoundsAtMaximumLevel);
    EXPECT_FALSE(theAuthorSettings.mySkeletonUpdateDoubleSpeed);
    EXPECT_EQ(theAuthorSettings.myPortLineWarnDistance, 100);
    // Values of another kind mean nothing.
    variables.Get("engine_plane_for_lines").SetFloat(3.7f);
    variables.Get("engine_distance_before_port_line_warns").SetInteger(200);
    theWorld->ApplyWorldSettings();
    // A float for the plane and an integer for the distance are ignored, so both keep the values
    // applied before.
    EXPECT_EQ(theAuthorSettings.myPlaneForLines, 5);
    EXPECT_EQ(theAuthorSettings.myPortLineWarnDistance, 100);
}

TEST_F(WorldSettings, RememberMetabolicFairnessUntilItIsDeleted) {
    theWorld->gameVariables.Get("engine_metabolic_fairness").SetInteger(3);
    EXPECT_EQ(theWorld->GetMetabolicFairness(), 3);
    theWorld->gameVariables.Get("engine_metabolic_fairness").SetInteger(1);
    EXPECT_EQ(theWorld->GetMetabolicFairness(), 1);
    theWorld->DeleteGameVariable("engine_metabolic_fairness");
    EXPECT_EQ(theWorld->GetMetabolicFairness(), 0);
}

TEST(GameVariables, AreWalkedInTheOrderOfTheirNames) {
    GameVariables variables("ZURE");
    EXPECT_EQ(variables.GetNextName(""), "");
    for (const char* name : {"b", "a", "B"}) variables.Get(name);
    std::string names;
    // An empty name starts the walk and also ends it. Upper case sorts before lower case, hence B,
    // a, b.
    for (std::string name = variables.GetNextName(""); !name.empty(); name = variables.GetNextName(name)) names += name;
    EXPECT_EQ(names, "Bab");
    // The name to go on from need not exist.
    EXPECT_EQ(variables.GetNextName("c"), "");
    variables.Get("a").SetBlob("x");
    EXPECT_EQ(variables.GetInteger("a"), 0);
    EXPECT_EQ(variables.GetFloat("a"), 0);
    try {
        variables.Get("");
        FAIL();
    } catch (const BasicException& error) {
        EXPECT_STREQ(error.what(), "Empty string ZURE variables not allowed");
    }
}
