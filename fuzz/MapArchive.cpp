/*
 * Builds a small map, saves it as four seeds, and reads damaged copies into one map that is kept
 * from run to run. What Read accepts goes through Use, which steps properties, finds routes, adds
 * rooms, writes the map and deletes its rooms and meta rooms. The map needs the catalogue's lists,
 * so both MakeSeeds and Run call LoadCatalogue first.
 */
#include <filesystem>
#include <fstream>
#include <sstream>

#include "common/Catalogue.h"
#include "common/Exceptions.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/Payload.h"
#include "persistence/Since.h"
#include "world/map/Map.h"

// Saved maps with anything in them. A map that is accepted must also stand being used.

static std::string SaveMap(const Map& map, int32_t version) {
    return SavePayload([&](QuillarksArchive& archive) { map.Write(archive); }, version);
}

// The map asks the game which properties are navigable.
static void LoadCatalogue() {
    // After the first call the tag is there and later calls return here. The folder can be removed
    // below because its texts have been read by then.
    if (theCatalogue.HasTag("Navigable CA Indices")) return;
    const std::string folder = "fuzz-map-catalogue";
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "/map.catalogue") << "ARRAY \"Navigable CA Indices\" 1\n\"6\"\n"
                                             << "ARRAY \"Super-Navigable CA Indices\" 1\n\"40\"\n";
    theCatalogue.AddDir(folder, "en");
    std::filesystem::remove_all(folder);
}

static std::vector<std::string> MakeSeeds() {
    LoadCatalogue();
    QuillarksArchive::SetCompressionLevel(0);
    Map map;
    map.SetSize(1000, 1000);
    int32_t id = 0;
    for (const int32_t left : {0, 500}) {
        int32_t metaRoomId = 0;
        map.AddMetaRoom(left, 0, 200, 200, "sky", metaRoomId);
        // The first two floors meet at 120. The third room's ceiling runs from 100 to 130 over
        // 150, so after 100 it is also at 120 and follows the first room's floor exactly.
        map.AddRoom(metaRoomId, left, left + 100, 0, 0, 100, 120, id);
        map.AddRoom(metaRoomId, left + 100, left + 200, 0, 0, 120, 100, id);
        map.AddRoom(metaRoomId, left, left + 150, 100, 130, 200, 200, id);
    }
    map.SetLinkStrength(0, 5, 50);
    map.SetRoomProperty(1, 2, 0.5f);
    std::vector<std::string> seeds = {SaveMap(map, Since::Oldest), SaveMap(map, QuillarksArchive::CompatibleVersion),
                                      SaveMap(map, Since::Seams - 1)};
    // Wrapping is set only now, so the three seeds above are saved without it.
    map.SetMetaRoomWrap(1, true);
    seeds.push_back(SaveMap(map, QuillarksArchive::CurrentVersion));
    return seeds;
}

static void Use(Map& map) {
    for (int32_t i = 0; i < Room::PropertyCount; ++i) map.StepRoomProperties();
    // This list is a copy, so rooms can be deleted while a loop walks over it. With no rooms the
    // loop never runs, and rooms[0] is not touched.
    const std::vector<int32_t> rooms = map.GetRoomIds();
    std::vector<int32_t> route;
    for (const int32_t id : rooms) {
        map.FindRoute({rooms[0], id, 1, {}}, 0, route);
        // 6 and 40 are the numbers that LoadCatalogue lists as navigable and super-navigable.
        map.EmitNavigableProperty(id, 6, 1);
        map.EmitNavigableProperty(id, 40, 1);
    }
    const std::vector<int32_t> metaRooms = map.GetMetaRoomIds();
    int32_t added = -1;
    for (const int32_t id : metaRooms) {
        // In the first seeded meta room this fills the free lower right corner, from 150 to 200;
        // the second one begins at 500, so there the room lies outside.
        map.AddRoom(id, 150, 200, 130, 130, 200, 200, added);
        map.SetMetaRoomWrap(id, !map.GetMetaRoom(id)->wraps);
    }
    std::ostringstream bytes;
    QuillarksArchive archive(bytes, QuillarksArchive::CompatibleVersion);
    map.Write(archive);
    for (const int32_t id : rooms) map.DeleteRoom(id);
    for (const int32_t id : metaRooms) map.DeleteMetaRoom(id);
}

static void Run(const std::string& input) {
    LoadCatalogue();
    std::istringstream bytes(WrapPayload(input));
    static Map map;
    try {
        QuillarksArchive archive(bytes);
        if (map.Read(archive)) Use(map);
    } catch (const BasicException&) {
    }
}

static const FuzzTarget target("map", MakeSeeds, Run);
