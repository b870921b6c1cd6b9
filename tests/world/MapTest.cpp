/*
 * Builds the map fixture for the world tests and carries maps to and from archive bytes in memory.
 * The constructor puts the catalogue arrays in place before a test touches the map; the helpers
 * then add metarooms and rooms and hand back their ids.
 */
#include "tests/world/MapTest.h"

#include <sstream>

#include "common/Catalogue.h"
#include "persistence/QuillarksArchive.h"

MapTest::MapTest() {
    LoadEngineCatalogue();
    TestFolder folder;
    // Written only where the loaded catalogue has no such tag yet.
    if (!theCatalogue.HasTag("Navigable CA Indices"))
        folder.Write("navigable.catalogue", "ARRAY \"Navigable CA Indices\" 3\n\"6\"\n\"12\"\n\"13\"\n");
    folder.Write("super.catalogue", "ARRAY \"Super-Navigable CA Indices\" 1\n\"40\"\n");
    theCatalogue.AddDir(folder.Path(), "en");
}

int32_t MapTest::AddMetaRoom(int32_t x, int32_t y, int32_t width, int32_t height) {
    int32_t id = -1;
    EXPECT_TRUE(map.AddMetaRoom(x, y, width, height, "sky", id));
    return id;
}

int32_t MapTest::AddRoom(int32_t metaRoomId, int32_t left, int32_t right, int32_t leftCeiling, int32_t rightCeiling,
                         int32_t leftFloor, int32_t rightFloor) {
    int32_t id = -1;
    // A refusal marks the test as failed but does not stop it.
    EXPECT_TRUE(map.AddRoom(metaRoomId, left, right, leftCeiling, rightCeiling, leftFloor, rightFloor, id));
    return id;
}

void MapTest::AddDefaultMap() {
    ASSERT_TRUE(map.SetSize(8000, 8000));
    AddMetaRoom(0, 0, 800, 600);
    AddRoom(0, 0, 200, 0, 0, 100, 300);
    AddRoom(0, 200, 400, 0, 0, 300, 200);
    AddRoom(0, 0, 200, 100, 300, 500, 500);
    AddRoom(0, 200, 400, 300, 200, 500, 500);
    // Ids follow the order of adding: 1 is the upper right room and 3 the one below it.
    ASSERT_TRUE(map.SetDoorPermeability(1, 3, 0));
}

std::string MapTest::Save(const Map& saved, int32_t version) {
    std::ostringstream bytes;
    QuillarksArchive archive(bytes, version);
    saved.Write(archive);
    // The returned string is made before the archive is destroyed, so whatever closing writes must
    // be written by now.
    archive.Close();
    return bytes.str();
}

bool MapTest::Load(Map& loaded, const std::string& archive) {
    std::istringstream bytes(archive);
    QuillarksArchive reader(bytes);
    return loaded.Read(reader);
}
