/*
 * Saves maps to archives and loads them again, to pin down what survives, what older versions drop
 * and what is refused. Three of the four tests start from one map full of unusual features, then
 * compare single fields or the whole saved bytes. Loading fails in two ways: it returns false when
 * the records contradict each other, and throws when the data ends early. In both cases the map
 * must be left without rooms.
 */
#include <cstring>
#include <functional>

#include "common/Exceptions.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "tests/world/MapTest.h"

class MapArchive : public MapTest {
  protected:
    // Something of everything: slopes, a seam with a door half open, a link, a gap in the ids, an empty metaroom.
    void AddRichMap(bool wraps) {
        // The ids below count on the default map taking metaroom 0 and rooms 0 to 3, so that the
        // boxes become rooms 4, 5 and 6.
        AddDefaultMap();
        AddMetaRoom(1000, 0, 300, 300);
        AddBox(1, 1000, 0, 1100, 300);
        AddBox(1, 1100, 0, 1200, 300);
        AddBox(1, 1200, 0, 1300, 300);
        AddMetaRoom(2000, 0, 300, 300);
        if (wraps) {
            // The seam has to exist first: rooms 6 and 4 lie at opposite edges of the metaroom and
            // touch only across it.
            ASSERT_TRUE(map.SetMetaRoomWrap(1, true));
            ASSERT_TRUE(map.SetDoorPermeability(6, 4, 40));
        }
        ASSERT_TRUE(map.DeleteRoom(5));
        ASSERT_TRUE(map.SetLinkStrength(3, 4, 70));
        ASSERT_TRUE(map.SetRoomType(3, 200));
        for (const int32_t property : {2, 6, 100}) {
            for (const int32_t type : {0, 15, 200}) ASSERT_TRUE(map.SetPropertyRates(type, property, 0.5f, 0.1f, 0.8f));
            ASSERT_TRUE(map.SetRoomProperty(1, property, 0.75f));
        }
        // Each step moves on by one property and starts again after 256, so 286 steps leave the
        // next index at 30. An index of 0 could not be told from one that was never stored.
        for (int32_t i = 0; i < 256 + 30; ++i) map.StepRoomProperties();
        // Comes after the steps, so that the emission is still pending when the map is saved.
        ASSERT_TRUE(map.AddPendingEmission(1, 2, 5));
        MetaRoom& metaRoom = *map.GetMetaRoom(1);
        metaRoom.backgrounds.insert("night");
        metaRoom.musicTrack = "Calm";
        metaRoom.shaderName = "waves";
        // No parameter is 0, so a 0 after loading means that it was not stored. Parameter 7 holds
        // 8, and parameter 63 holds 64.
        for (int32_t i = 0; i < MetaRoom::ShaderParameterCount; ++i) metaRoom.shaderParameters[i] = float(i + 1);
        map.GetRoom(3)->musicTrack = "Cave";
        map.SetCurrentMetaRoomId(1);
    }
};

TEST_F(MapArchive, BringsEverythingBack) {
    AddRichMap(true);
    const std::string saved = Save(map, QuillarksArchive::CurrentVersion);
    Map loaded;
    ASSERT_TRUE(Load(loaded, saved));
    // Navigable values are the only ones that do not come back: agents emit them anew.
    EXPECT_EQ(map.GetRoom(1)->properties[6].value, 0.75f);
    EXPECT_EQ(loaded.GetRoom(1)->properties[6].value, 0);
    map.ClearNavigableProperties();
    // Comparing bytes covers whatever the archive holds, without naming fields here. EXPECT_TRUE
    // keeps a failure from printing both archives.
    EXPECT_TRUE(Save(loaded, QuillarksArchive::CurrentVersion) == Save(map, QuillarksArchive::CurrentVersion));

    // The loaded map goes on as the other one would have.
    for (Map* const each : {&map, &loaded}) {
        // Two full rounds of the 256 properties, so that rates or emissions lost in loading have
        // time to show.
        for (int32_t i = 0; i < 512; ++i) each->StepRoomProperties();
        ASSERT_TRUE(each->DeleteRoom(3));
        int32_t id = -1;
        // The new room fills the place that room 5 left. Id 5 is free as well, so both maps must
        // also agree on which freed id comes first.
        ASSERT_TRUE(each->AddRoom(1, 1100, 1200, 0, 0, 300, 300, id));
        EXPECT_EQ(id, 3);
    }
    EXPECT_TRUE(Save(loaded, QuillarksArchive::CurrentVersion) == Save(map, QuillarksArchive::CurrentVersion));
}

TEST_F(MapArchive, OlderVersionsHoldLess) {
    AddRichMap(false);
    const int32_t versions[] = {Since::Oldest,
                                QuillarksArchive::CompatibleVersion,
                                Since::AllProperties,
                                Since::AllRoomTypes,
                                Since::Shaders - 1,
                                Since::Shaders,
                                Since::AllParameters - 1,
                                Since::Seams - 1};
    for (const int32_t version : versions) {
        SCOPED_TRACE(version);
        Map loaded;
        ASSERT_TRUE(Load(loaded, Save(map, version)));
        const Room& room = *loaded.GetRoom(1);
        const MetaRoom& metaRoom = *loaded.GetMetaRoom(1);
        const auto getGain = [&](int32_t type, int32_t property) {
            return loaded.GetPropertyRates(type, property)->gain;
        };
        // Values beyond the smaller range of an old version are brought into it: type 200 becomes
        // 15, and index 30 becomes 10.
        EXPECT_EQ(loaded.GetRoom(3)->type, version < Since::AllProperties ? 15 : 200);
        EXPECT_EQ(loaded.GetNextPropertyIndex(), version < Since::AllProperties ? 10 : 30);
        EXPECT_EQ(room.properties[2].value, map.GetRoom(1)->properties[2].value);
        EXPECT_EQ(room.properties[100].value,
                  version < Since::AllProperties ? 0 : map.GetRoom(1)->properties[100].value);
        EXPECT_EQ(room.properties[2].pendingEmission, version < Since::AllRoomTypes ? 0 : 5);
        EXPECT_EQ(getGain(15, 2), 0.5f);
        EXPECT_EQ(getGain(15, 100), version < Since::AllProperties ? 0 : 0.5f);
        // These rates have a threshold of their own: a version with AllProperties but without
        // AllRoomTypes keeps room 3 at type 200 and still loses them.
        EXPECT_EQ(getGain(200, 2), version < Since::AllRoomTypes ? 0 : 0.5f);
        EXPECT_EQ(metaRoom.shaderName, version < Since::Shaders ? "" : "waves");
        EXPECT_EQ(metaRoom.shaderParameters[7], version < Since::Shaders ? 0 : 8);
        EXPECT_EQ(metaRoom.shaderParameters[15], version < Since::SixteenParameters ? 0 : 16);
        EXPECT_EQ(metaRoom.shaderParameters[63], version < Since::AllParameters ? 0 : 64);
        EXPECT_EQ(metaRoom.musicTrack, "Calm");
        EXPECT_FALSE(metaRoom.wraps);
        // The gap has to stay. If later rooms moved up, the ids in doors and links would mean
        // other rooms.
        EXPECT_EQ(loaded.GetRoom(5), nullptr);
        EXPECT_EQ(loaded.GetDoors().size(), map.GetDoors().size());
        EXPECT_EQ(loaded.FindLink(3, 4)->strength, 70);
    }
    Map loaded;
    EXPECT_FALSE(Load(loaded, Save(map, 2)));
}

// Records are public, so a map can be made wrong before it is saved.
TEST_F(MapArchive, RefusesMapsThatDoNotFitTogether) {
    struct Case {
        const char* name;
        std::function<void(Map&)> damage;
    };
    // Room 6 is the rightmost one in the wrapping metaroom, so its right side lies on the seam.
    const auto findSeam = [](Map& damaged) { return damaged.GetRoom(6)->sideDoors[RightSide][0]; };
    // Each case breaks one thing. Id 5 is within the range of ids but its room was deleted, so a
    // check of the range alone would miss it. The metaroom is 300 wide, so an offset of -299.8 is
    // wrong by just 0.2.
    const Case cases[] = {
        {"a door to nowhere", [](Map& damaged) { damaged.GetRoom(0)->sideDoors[RightSide][0]->secondRoomId = 5; }},
        {"a door to a number far beyond the end",
         [](Map& damaged) { damaged.GetRoom(0)->sideDoors[RightSide][0]->secondRoomId = 2000000000; }},
        {"a wall of no room", [](Map& damaged) { damaged.GetRoom(0)->sideDoors[LeftSide][0]->secondRoomId = -1; }},
        {"a door of an unknown kind", [](Map& damaged) { damaged.GetRoom(0)->doors[0]->kind = Door::Kind(3); }},
        {"a door that its room does not list", [](Map& damaged) { damaged.GetRoom(0)->doors.pop_back(); }},
        {"a room under a wrong number", [](Map& damaged) { damaged.GetRoom(2)->id = 3; }},
        {"a room in a metaroom that is not there", [](Map& damaged) { damaged.GetRoom(2)->metaRoomId = 77; }},
        {"a metaroom that lists a room twice", [](Map& damaged) { damaged.GetMetaRoom(0)->roomIds[0] = 1; }},
        {"a seam in a metaroom without one", [](Map& damaged) { damaged.GetMetaRoom(1)->wraps = false; }},
        {"a seam door without its twin", [&](Map& damaged) { findSeam(damaged)->seamId = 9; }},
        {"a seam whose doors disagree", [&](Map& damaged) { findSeam(damaged)->permeability = 50; }},
        {"a seam that leads too far", [&](Map& damaged) { findSeam(damaged)->seamOffset = -299.8f; }},
    };
    AddRichMap(true);
    const std::string sound = Save(map, QuillarksArchive::CurrentVersion);
    for (const Case& entry : cases) {
        SCOPED_TRACE(entry.name);
        Map damaged;
        ASSERT_TRUE(Load(damaged, sound));
        entry.damage(damaged);
        Map loaded;
        EXPECT_FALSE(Load(loaded, Save(damaged, QuillarksArchive::CurrentVersion)));
        EXPECT_TRUE(loaded.GetRoomIds().empty());
        EXPECT_TRUE(loaded.GetDoors().empty());
        ASSERT_TRUE(Load(loaded, sound));  // the next file may be better
    }
    // A file that ends early is an error of the archive. What was read by then is gone too.
    for (const size_t part : {2u, 3u, 20u}) {
        Map loaded;
        // Of 1000 bytes this would keep 500, 667 and 950.
        EXPECT_THROW(Load(loaded, sound.substr(0, sound.size() - sound.size() / part)), BasicException);
        EXPECT_TRUE(loaded.GetRoomIds().empty());
    }
}

TEST_F(MapArchive, ForgetsLinksOfRoomsThatAreGone) {
    AddMetaRoom(0, 0, 100, 100);
    AddBox(0, 0, 0, 40, 100);
    AddBox(0, 60, 0, 100, 100);
    const std::string unlinked = Save(map, QuillarksArchive::CurrentVersion);
    ASSERT_TRUE(map.SetLinkStrength(0, 1, 100));
    Link& link = *map.FindLink(0, 1);
    // Now only room 0 knows the link. Its length had been added to the perimeter of room 1 and has
    // to come off too, to bring that room back to its unlinked state.
    map.GetRoom(1)->links.clear();
    map.GetRoom(1)->perimeter -= link.length;
    // Room 1 exists but does not list the link, and room 7 does not exist. Unlike a damaged door,
    // such a link is dropped and the map still loads.
    for (const int32_t formerRoom : {1, 7}) {
        link.secondRoomId = formerRoom;
        Map loaded;
        ASSERT_TRUE(Load(loaded, Save(map, QuillarksArchive::CurrentVersion)));
        EXPECT_TRUE(loaded.GetRoom(0)->links.empty());
        EXPECT_EQ(loaded.GetRoom(0)->transferTotal, 0);
        EXPECT_TRUE(Save(loaded, QuillarksArchive::CurrentVersion) == unlinked);
    }
}
