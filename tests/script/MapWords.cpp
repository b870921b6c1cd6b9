/*
 * Checks the script words for metarooms, rooms, doors, smells and agents in a small world.
 * MapWords starts each test with an empty map, and AddRow lays three rooms side by side, to which
 * most of the expected numbers refer. The scripts of one test share the world, so later cases
 * build on what earlier ones have changed. MapWordsOfAgents adds an agent in the middle room and
 * makes it the target by way of testevent. Refused commands are expected as messages in the
 * output, unless the word ignores them silently.
 */
#include "app/App.h"
#include "script/machine/RunErrors.h"
#include "tests/display/SpriteBytes.h"
#include "tests/world/GameTexts.h"
#include "tests/world/WorldTest.h"
#include "world/map/Map.h"

namespace {

// Scripts in a world with an empty map.
class MapWords : public WorldTest {
  protected:
    // The map is 4000 wide and 2000 high in all the tests. EXPECT is used because the ASSERT
    // macros return from the function and so cannot stand in a constructor.
    MapWords() { EXPECT_EQ(RunThrough("mapk mapd 4000 2000"), ""); }

    // Three rooms in a row, 100 wide and high: 0, 1 and 2. The floor of the last one rises.
    static void AddRow() {
        // The numbers of a room are its metaroom, left and right edge, ceiling at the left and
        // right, and floor at the left and right. The output is the metaroom 0, followed by the
        // rooms 0, 1 and 2.
        EXPECT_EQ(RunThrough("outv addm 0 0 1000 500 \"sky\" outv addr 0 100 200 100 100 200 200 "
                             "outv addr 0 200 300 100 100 200 200 outv addr 0 300 400 100 100 200 150"),
                  "0012");
    }
};

TEST_F(MapWords, BuildMetaRooms) {
    // BRMI sets the first numbers for metarooms and rooms; the two calls with bad numbers are
    // ignored, so 10 and 11 follow. MAPD silently refuses a size that would cut off a metaroom: 11
    // reaches to 1500, so 1499 is too narrow. DELM refuses 11 because it has room 20, and 12
    // because it does not exist. After 10 is deleted, its number is given out again.
    Check(
        {{"outv mapw outs \" \" outv maph", "4000 2000"},
         {"outs emid", ""},
         {"brmi 10 20 brmi -1 0 brmi 0 50000 outv addm 0 0 1000 500 \"sky\" outv addm 1000 0 500 500 \"sea\"", "1011"},
         {"outs emid outs \"|\" outs mloc 11", " 10 11|1000 0 500 500"},
         {"outv gmap 1000 10 outv gmap 10 600 outv gmap 4000 10", "11-1-1"},
         {"mapd 1499 2000 outv mapw mapd 1500 501 outv mapw", "40001500"},
         {"outv addr 11 1000 1100 0 0 100 100 delm 11 delm 12",
          "20" + Fail(RunError::CannotDeleteMetaRoom) + Fail(RunError::CannotDeleteMetaRoom)},
         {"delm 10 outs emid outv addm 0 0 10 10 \"\"", " 1110"},
         {"outs mloc 5", Fail(RunError::NoMetaRoom)}});
}

TEST_F(MapWords, ChooseBackgrounds) {
    // Adding a background twice changes nothing, and the list comes out sorted while the first one
    // stays in use. An unknown name leaves the current background as it is. META is both a value
    // and a command: it is -1 as long as no metaroom is chosen, and the last line reads it before
    // each of its two commands.
    Check({{"outv addm 0 0 1000 500 \"b\" addb 0 \"a\" addb 0 \"c\" addb 0 \"a\" outs bkds 0 outs bkgd 0", "0a,b,cb"},
           {"bkgd 0 \"c\" 0 outs bkgd 0 bkgd 0 \"d\" 0 outs bkgd 0", "c" + Fail(RunError::NoBackground) + "c"},
           {"addb 1 \"a\" bkgd 1 \"a\" 0 outs bkds 1 outs bkgd 1",
            Fail(RunError::CannotAddBackground) + Fail(RunError::NoBackground) +
                Fail(RunError::NoMetaRoomOfBackgrounds) + Fail(RunError::NoMetaRoomForBackground)},
           {"outv meta meta 0 -1 -1 0 outv meta meta 1 0 0 0", "-10" + Fail(RunError::NoMetaRoom)}});
}

TEST_F(MapWords, BuildRooms) {
    AddRow();
    // The floor of room 2 rises from 200 to 150 over a width of 100, which makes -0.5, as y grows
    // downwards; the other direction turns the sign. Types go from 0 to 255, and a room that does
    // not exist has type -1. ERID with -1 lists the rooms of all metarooms.
    Check({{"outs rloc 2 outs erid 0 outs erid -1", "300 400 100 100 200 150 0 1 2 0 1 2"},
           {"outv slpe 2 0 outv slpe 2 1 outv slpe 0 0", "-0.5000000.5000000.000000"},
           {"outv grap 250 150 outv grap 250 250 outv grap 4000 150", "1-1-1"},
           {"rtyp 1 8 outv rtyp 1 outv rtyp -5", "8-1"},
           {"rtyp 1 256 rtyp 3 0", Fail(RunError::CannotSetRoomType) + Fail(RunError::CannotSetRoomType)},
           {"outv addr 1 0 100 0 0 100 100 outs erid 1 outs rloc 3 outv slpe 3 0",
            Fail(RunError::CannotAddRoom) + Fail(RunError::NoMetaRoomOfRooms) + Fail(RunError::NoRoom) +
                Fail(RunError::NoRoom)},
           {"delr 1 outs erid 0 delr 1", " 0 2" + Fail(RunError::CannotDeleteRoom)}});
}

TEST_F(MapWords, OpenDoorsAndLinkRooms) {
    AddRow();
    // Rooms that touch have a door, open at 100 from the start, and setting it from one side
    // changes it for both. Rooms 0 and 2 do not touch, so they can have no door but a link. A link
    // also counts both ways, and 0 removes it.
    Check({{"outv door 0 1 door 1 0 40 outv door 0 1 outv door 0 2", "10040" + Fail(RunError::NoDoor)},
           {"door 0 1 101 door 0 2 50", Fail(RunError::CannotSetDoor) + Fail(RunError::CannotSetDoor)},
           {"outv link 0 2 link 0 2 30 outv link 2 0 link 2 0 0 outv link 0 2 outv link 0 0", "03000"},
           {"link 0 0 10 link 0 2 101 outv link 0 3",
            Fail(RunError::CannotSetLink) + Fail(RunError::CannotSetLink) + Fail(RunError::NoRoomToLink)}});
}

TEST_F(MapWords, FindWays) {
    AddRow();
    // PATH gives the next room on the way and PATL the number of rooms, both ends included: from 0
    // to 2 these are 1 and 3. RUTE lists them, and leaves an empty list if type 8 is to be
    // avoided, since room 1 has that type. A door of 40 is too narrow for 50. If the last operand
    // is no list, va00 keeps its 7.
    Check({{"rtyp 1 8 outv path 0 2 50 {} outv patl 0 2 50 {} outv path 0 0 50 {} outv path 0 3 50 {}", "130-1"},
           {"rute va00 0 2 50 {} outv lenl va00 outv elem va00 2 rute va00 0 2 50 {8} outv lenl va00", "320"},
           {"outv path 0 2 50 {8 9} door 1 2 40 outv patl 0 2 50 {}", "-1-1"},
           {"setv va00 7 rute va00 0 2 50 5 outv va00", Fail(RunError::NotAList) + "7"}});
}

TEST_F(MapWords, FindTheNearestAgentOnFoot) {
    AddRow();
    // Rooms 3 and 4 lie below the row and join on to it, so there is a second way from 0 to 2 that
    // avoids room 1.
    ASSERT_EQ(RunThrough("outv addr 0 100 300 200 200 300 300 outv addr 0 300 400 200 150 300 300 rtyp 1 8"), "34");
    Agent& near = AddAgent({2, 3, 4}, {250, 150});
    Agent& far = AddAgent({2, 3, 5}, {350, 150});
    AddAgent({2, 3, 6}, {600, 400});  // in no room
    const auto find = [](const std::string& operands) {
        const Agent* found = nullptr;
        // PNEA makes the agent it finds the target, and testevent hands that out before the script
        // ends.
        event = [&](ZELKMachine& machine) { found = machine.targ.Get(); };
        RunThrough("targ pnea " + operands + " testevent 0");
        return found;
    };
    EXPECT_EQ(find("0 2 3 0 50 {}"), &near);
    EXPECT_EQ(find("0 2 3 0 50 {8}"), &far);  // round by the room below
    // The forbidden type does not keep it from finding an agent in the room where the search
    // starts.
    EXPECT_EQ(find("1 2 3 0 50 {8}"), &near);
    EXPECT_EQ(find("0 2 3 6 50 {}"), nullptr);
    EXPECT_EQ(find("9 2 3 0 50 {}"), nullptr);
    // Now the way round by room 4 is open to 50 but not to 60, and room 1 is still forbidden.
    RunThrough("door 4 2 50");
    EXPECT_EQ(find("0 2 3 5 60 {8}"), nullptr);
}

TEST_F(MapWords, LookForWalls) {
    AddRow();
    // Direction 1 leads right: from x 150 to the end of the row at 400 it is 250. After the door
    // between 1 and 2 is set to 40, it is a wall at x 300 for anything that needs 50, which leaves
    // 150. OBRY gives -1 if nothing is in the way, and also if it starts in no room.
    Check({{"outv obsp 1 150 150 1000 100 outv obsp 2 150 150 1000 0", "250.00000050.000000"},
           {"door 1 2 40 outv obsp 1 150 150 1000 50 outv obry 150 150 390 150 50 outv obry 150 150 390 150 40",
            "150.000000150.000000-1.000000"},
           {"outv obry 150 50 150 150 0 outv obry 150 150 150 150 -5", "-1.000000-1.000000"}});
    // Too short, in no room, in no direction.
    for (const char* const operands : {"1 150 150 0.5 50", "1 150 50 1000 50", "4 150 150 1000 50", "1 150 150 100 50"})
        EXPECT_EQ(RunThrough(std::string("doif obsp ") + operands + " > 1000000000.0 outs \"none\" endi"), "none");
}

TEST_F(MapWords, LinkSmellsToCategories) {
    const std::string none = "ARRAY \"Agent Categories\" 0\nARRAY \"Agent Classifiers\" 0\n";
    std::string texts = MakeGameTexts();
    // The empty arrays must occur in the texts exactly like this, or replace throws. The new ones
    // put family 2, genus 6 into category 0 and genus 7 into category 1. The game sees them after
    // the catalogue was refreshed.
    texts.replace(texts.find(none), none.size(),
                  "ARRAY \"Agent Categories\" 2 \"toy\" \"food\" ARRAY \"Agent Classifiers\" 2 \"2 6 0\" \"2 7 0\"\n");
    game.Write("Catalogue/game.catalogue", texts);
    GetApp().RefreshCatalogue();
    const auto& links = GetAgentManager().categoryLinks;
    // Property 6 is navigable: no other one may lead to the same things.
    EXPECT_EQ(RunThrough("cacl 2 7 1 6 cacl 2 7 5 9"), Fail(RunError::CannotLinkCategory));
    EXPECT_EQ(links[6], 1);
    EXPECT_EQ(links[9], -1);
    // A category has one property at a time: linking it to 10 takes it away from 9. The last CACL
    // fits no category and is ignored, so 9 stays free.
    EXPECT_EQ(RunThrough("cacl 2 6 0 9 cacl 2 6 0 10 cacl 4 0 0 9"), "");
    EXPECT_EQ(links[9], -1);
    EXPECT_EQ(links[10], 0);
    // A classifier of zeros and a property above 255 are refused.
    EXPECT_EQ(RunThrough("cacl 0 0 0 9 cacl 2 6 0 256"),
              Fail(RunError::CannotLinkCategory) + Fail(RunError::CannotLinkCategory));
}

// The words that look at an agent: it becomes the target.
class MapWordsOfAgents : public MapWords {
  protected:
    MapWordsOfAgents() {
        // Members are set up before this body runs, so the agent is placed while there are no
        // rooms yet, and the row is then built around it. It ends up in room 1.
        AddRow();
        event = [this](ZELKMachine& machine) { machine.targ = agent.GetSelfHandle(); };
    }
    // The event has to come first: a script starts without a target, and testevent sets it for the
    // rest of the source.
    static std::string Ask(const std::string& source) { return RunThrough("testevent 0 " + source); }

    Agent& agent = AddAgent({2, 3, 4}, {250, 150});
    Map& map = theWorld->GetMap();
};

TEST_F(MapWordsOfAgents, TellWhereItIs) {
    EXPECT_EQ(Ask("outv room targ outv grid targ 0 outv grid targ 1 outv grid targ 2 outv grid targ 4"), "102-1-1");
    // The middle of room 2 is at x 350 and, with floors of 200 and 150, at y 137.5; the agent is
    // at 250 and 150. For room -1 the distance is 0, whereas an unknown room counts as lying at 0,
    // hence -250.
    EXPECT_EQ(Ask("outv torx 2 outv tory 2 outv torx -1 outv torx 9"), "100.000000-12.5000000.000000-250.000000");
    EXPECT_EQ(RunThrough("outv torx 2 outv room targ"), Fail(RunError::NoTarget) + Fail(RunError::NoAgent));
}

TEST_F(MapWordsOfAgents, MeasureAcrossTheSeam) {
    ASSERT_EQ(RunThrough("outv addr 0 0 100 100 100 200 200 outv addr 0 900 1000 100 100 200 200"), "34");
    EXPECT_EQ(Ask("outv torx 4 outv wdel 0 100 900 outv wrap 0"), "700.000000800.0000000");
    // Wrapping is set directly on the map because the WRAP command also demands a fitting
    // background file. The way across the seam is then taken if it is shorter: 700 becomes 700 -
    // 1000 = -300. A distance of exactly half the width comes out as -500.
    ASSERT_TRUE(map.SetMetaRoomWrap(0, true));
    EXPECT_EQ(Ask("outv torx 4 outv wdel 0 100 900 outv wdel 0 500 0 outv wrap 0 outv wrap -1"),
              "-300.000000-200.000000-500.00000010");
    // Direction 0 leads left: 50 to the seam and 100 more through room 4 to its edge at 900 make
    // 150.
    EXPECT_EQ(Ask("outv obsp 0 50 150 1000 50 outv obry 50 150 950 150 50"), "150.000000-1.000000");
}

TEST_F(MapWordsOfAgents, JoinTheEdgesOfAMetaRoom) {
    Check({{"wrap 5 1", "[WRAP: invalid metaroom id]"},
           {"wrap 0 1", "[There is no background \"sky\"]"},
           {"outv addm 1000 0 127 500 \"sky\" wrap 1 1", "1[WRAP: metaroom is narrower than one background tile]"},
           {"outv addm 1500 0 128 500 \"\" wrap 2 1 wrap 2 0", "2[WRAP: metaroom has no current background]"}});
    // The directory is made after the game started, so the configuration has to be read again for
    // the file to be found. Before that, the cases above fail for lack of a file, of width or of a
    // background.
    std::filesystem::create_directory("Backgrounds");
    DirectoryManager::ReadFromConfigurationFiles();
    // Eight tiles of 128 are 1024 wide, just enough to cover the metaroom of 1000. The single tile
    // of "sea" further below does not match it.
    game.Write("Backgrounds/sky.blk",
               MakeBackgroundFile(
                   0, 8, 1, std::vector<SpriteImage>(8, MakePlainImage(128, std::vector<uint16_t>(128 * 128, 1)))));
    ASSERT_EQ(RunThrough("wrap 0 1 outv wrap 0 wrap 0 1"), "1");
    EXPECT_EQ(RunThrough("bkgd 0 \"sea\" 0"), Fail(RunError::NoBackground));
    EXPECT_EQ(RunThrough("addb 0 \"sea\" bkgd 0 \"sea\" 0"), "[There is no background \"sea\"]");
    game.Write("Backgrounds/sea.blk",
               MakeBackgroundFile(0, 1, 1, {MakePlainImage(128, std::vector<uint16_t>(128 * 128, 1))}));
    EXPECT_EQ(RunThrough("bkgd 0 \"sea\" 0"), "[BKGD: background width does not match the wrapping metaroom]");
    // Nobody may be left in the wall.
    agent.SetWidth(20);
    // With a width of 20 it reaches from 985 to 1005 and so lies across the seam at 1000. A
    // carried agent does not count, so the same command then works.
    agent.MoveTo({985, 150});
    EXPECT_EQ(RunThrough("wrap 0 0 outv wrap 0"), "[WRAP: cannot disable while an agent intersects the seam]1");
    agent.SetMovementStatus(Agent::Carried);
    EXPECT_EQ(RunThrough("wrap 0 0 outv wrap 0"), "0");
}

TEST_F(MapWordsOfAgents, ChangeRoomProperties) {
    // An ordinary property keeps what PROP sets. A navigable one is squeezed below 1 by x / (x +
    // 1), so 3 becomes 0.75. ALTR keeps its result between 0 and 1 and refuses navigable
    // properties. For HIRP and LORP the rooms hold 3, 0 and 0.5: from room 1 the highest is 0 and
    // the lowest is 1 itself.
    Check({{"prop 0 2 3.0 outv prop 0 2 prop 0 6 3.0 outv prop 0 6 outv prop -1 2", "3.0000000.7500000.000000"},
           {"prop 9 2 1 outv prop 9 2 outv prop 0 256",
            Fail(RunError::CannotSetProperty) + Fail(RunError::NoProperty) + Fail(RunError::NoProperty)},
           {"altr 1 2 0.5 altr 1 2 7 outv prop 1 2 altr 1 2 -9 outv prop 1 2", "1.0000000.000000"},
           {"altr 0 6 1 altr -1 2 1", Fail(RunError::CannotAlterProperty) + Fail(RunError::NoTarget)},
           {"rate 8 2 0.5 0.25 1 outs rate 8 2 outs rate 256 2 rate 8 256 0 0 0",
            " 0.5 0.25 1" + Fail(RunError::NoRates) + Fail(RunError::CannotSetRates)},
           {"prop 2 2 0.5 outv hirp 1 2 0 outv lorp 1 2 0 outv hirp -1 2 0 outv hirp 0 2 0 outv lorp 9 2 0",
            "01-10" + Fail(RunError::NoRoomForLowest)}});
    // Room -1 means the room of the target, which is 1 here. Outside all rooms there is nothing to
    // alter.
    EXPECT_EQ(Ask("altr -1 3 0.25 outv prop 1 3"), "0.250000");
    agent.MoveTo({600, 400});
    EXPECT_EQ(Ask("altr -1 3 0.25"), Fail(RunError::TargetInNoRoom));
}

TEST_F(MapWordsOfAgents, EmitSmells) {
    EXPECT_EQ(Ask("emit 256 1 emit -2 1"), Fail(RunError::CannotEmit) + Fail(RunError::CannotEmit));
    EXPECT_EQ(Ask("rate 0 2 0.5 0.1 0.5 rate 0 6 0.1 0 0 emit 2 1"), "");
    // EMIT just notes what the agent gives off; its own update brings that into the room.
    agent.Update();
    // 256 steps: each property once.
    EXPECT_EQ(Ask("doca 0 outv prop 1 2 doca 1 doif prop 1 2 > prop 0 2 and prop 0 2 > 0.0 outs \" spread\" endi"),
              "0.000000 spread");
    // Whole rounds leave the turn at the first property again.
    EXPECT_EQ(map.GetNextPropertyIndex(), 0);
    // More rounds than anybody can wait for: they end when nothing changes any more.
    const std::string settled = Ask("doca 2000000000 outv prop 1 2");
    EXPECT_EQ(Ask("doca 1 outv prop 1 2"), settled);

    // A navigable one is there at once, and comes back after everything was cleared.
    Ask("emit 6 1");
    // No DOCA is needed for a navigable smell: an emission of 1 gives 1 / (1 + 1) = 0.5 straight
    // after the update.
    agent.Update();
    const std::string smell = RunThrough("outv prop 1 6");
    EXPECT_EQ(smell, "0.500000");
    // CALC throws away what PROP has set and works the smell out again from the agents that emit
    // it.
    EXPECT_EQ(RunThrough("prop 1 6 9.0 calc outv prop 1 6"), smell);
    // Emitting -1 ends the emission, and the next update takes the smell out of the room.
    Ask("emit -1 0");
    agent.Update();
    EXPECT_EQ(RunThrough("outv prop 1 6"), "0.000000");
}

}  // namespace
