/*
 * The tests give the game worlds whose files were made by strangers and check that these harm
 * neither the player's files nor other worlds. Most write files, links or pipes into the folders
 * of worlds, start the game, go from world to world with Visit, and then look at the disk and at
 * the game's answers. PrivateFiles stands for what lies outside the game: it notes the times of
 * its files when it is made and compares them at the end. Visit saves the world that is left, so
 * what a test does in one world is on disk before the next is loaded.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>

#include <filesystem>
#include <functional>

#include "tests/creature/GenomeText.h"
#include "tests/engine/RunningGame.h"

namespace fs = std::filesystem;

namespace {

// What belongs to the player, beside the game. Nobody touches it: not even the time of the last access changes.
class PrivateFiles {
  public:
    // The order matters. Writing a file changes the times of its folder, listing a folder can
    // change its access time, and setting a time changes the time of the last status change. So
    // all files are written first, then the folders listed, then the times set, and only then is
    // the state noted.
    PrivateFiles() {
        for (const char* const name :
             {"Journal/diary.txt", "Journal/package.txt", "Porch/WhereTheyCameFrom", "Porch/guest.creature",
              "Images/dot.s16", "Images/photo.s16", "Catalogue/frog.catalogue", "Bootstrap/frog.zlk", "letter"})
            paths.push_back(folder.Write(name, "private"));
        for (const auto& entry : fs::recursive_directory_iterator(folder.Path()))
            if (entry.is_directory()) paths.push_back(entry.path());
        paths.push_back(folder.Path());
        // An access is written down only when the last one was before the last change.
        constexpr timespec times[] = {{1, 0}, {0, UTIME_OMIT}};
        // The access time becomes one second after the start of 1970, far before any change, and
        // the modification time stays as it is. So even a system that seldom notes accesses notes
        // the next one.
        for (const std::string& path : paths) utimensat(AT_FDCWD, path.c_str(), times, 0);
        before = Describe();
    }
    void ExpectUntouched() const { EXPECT_EQ(Describe(), before); }
    const std::string& GetPath() const { return folder.Path(); }

  private:
    // Every change of a file, or of what a folder holds, changes one of the times.
    std::string Describe() const {
        std::string text;
        for (const std::string& path : paths) {
            // Starts as zeros: a file that has gone leaves them so and differs from the text noted
            // before.
            struct stat state {};
            // Asks for the state without opening the file, which leaves the access time alone. It
            // also describes a link itself, not its target.
            lstat(path.c_str(), &state);
            text += path.substr(folder.Path().size());
            for (const timespec& time : {state.st_atim, state.st_mtim, state.st_ctim})
                text += " " + std::to_string(time.tv_sec) + "." + std::to_string(time.tv_nsec);
            text += "\n";
        }
        return text;
    }

    TestFolder folder;
    std::vector<std::string> paths;
    std::string before;
};

// Worlds that came as archives, which keep whatever their authors have packed.
class ForeignWorlds : public testing::Test {
  protected:
    // The game's own start scripts give way to two small ones: one loads Hill, the other builds
    // the same single room in a new world. The point 900, 850, where the creatures are put, lies
    // in that room.
    ForeignWorlds() {
        fs::remove_all(game.GetDirectory() + "/Bootstrap");
        game.Write("Bootstrap/000 Switcher/start.zlk", "load \"Hill\"\n");
        game.Write("Bootstrap/010 room/room.zlk",
                   "mapk mapd 2000 1000 setv va00 addm 0 0 2000 1000 \"\" setv va00 addr va00 0 2000 0 0 900 900\n");
    }

    // The world has to be the one that start.zlk loads, or the wait does not end by itself.
    void Start(const std::string& world = "Hill") {
        game.Start();
        WaitForWorld(world);
    }
    void WaitForWorld(const std::string& world) {
        while (!HasFailure() && game.Run("outs wnam") != world) continue;
    }
    void Visit(const std::string& world) {
        // The save stands before the load, so the world that is left keeps what was done in it.
        game.Run("inst save load \"" + world + "\"");
        WaitForWorld(world);
    }
    // Gives its moniker.
    std::string MakeCreature() {
        // The egg only carries the genome until the creature is made from it, and is removed at
        // the end. Nothing but the moniker is printed, so the whole answer can be used as one.
        return game.Run(
            "new: simp 2 7 1 \"egg\" 6 0 0 gene load targ 1 \"meadling\" seta va00 targ "
            "new: crea 4 va00 1 2 1 mvft 900 850 born outs gtos 0 kill va00");
    }
    void Quit() {
        game.Run("inst save quit");
        EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();
    }

    RunningGame game{"games/meadow"};
};

constexpr const char* archiveName = "VozudOvaRidAzevUzUdeDozev";
// The folders that a world is given in the first test, each of them once real and once replaced by
// a link or something else.
constexpr const char* foldersOfWorlds[] = {
    "Attic",  "Backgrounds", "Basement",  "Belongings", "Body Data",    "Bootstrap", "Catalogue", "Genetics",
    "Images", "Journal",     "My Agents", "My Worlds",  "Overlay Data", "Porch",     "Shaders",   "Sounds"};

}  // namespace

TEST_F(ForeignWorlds, ReachNothingOutsideTheirFolder) {
    const PrivateFiles home;
    const std::string& outside = home.GetPath();
    // Each gets the path of the thing to make, and of something private that has the same name.
    const std::pair<std::string, std::function<void(const std::string&, const std::string&)>> kinds[] = {
        {"link", [](const std::string& path, const std::string& target) { fs::create_symlink(target, path); }},
        {"relative link",
         [](const std::string& path, const std::string& target) {
             // A relative link is read from the folder that it lies in, so the target is expressed
             // from the parent of the path.
             fs::create_symlink(fs::relative(target, fs::path(path).parent_path()), path);
         }},
        {"link to a link",
         [](const std::string& path, const std::string& target) {
             // Two steps: the path leads to its neighbour with " 2" at the end, and only that one
             // leads outside. A check of the first step alone would see a harmless name in the
             // same folder.
             fs::create_symlink(target, path + " 2");
             fs::create_symlink(fs::path(path + " 2").filename(), path);
         }},
        {"link to nothing",
         [&](const std::string& path, const std::string&) { fs::create_symlink(outside + "/new", path); }},
        {"link to itself",
         [](const std::string& path, const std::string&) { fs::create_symlink(fs::path(path).filename(), path); }},
        {"link to a world", [](const std::string& path, const std::string&) { fs::create_symlink("../Hill", path); }},
        {"pipe", [](const std::string& path, const std::string&) { mkfifo(path.c_str(), 0600); }},
        {"socket", [](const std::string& path, const std::string&) { mknod(path.c_str(), S_IFSOCK | 0600, 0); }},
    };
    const std::string worlds = game.GetDirectory() + "/My Worlds/";
    for (const auto& [kind, make] : kinds) {
        // Each kind gets two worlds. In one the folders are real and files in them are replaced;
        // in the other the folders themselves are.
        const std::string inFolders = worlds + kind + " in folders/", asFolders = worlds + kind + " as folders/";
        for (const std::string folder : foldersOfWorlds) {
            fs::create_directories(inFolders + folder);
            fs::create_directories(asFolders);
            // Many of these targets do not exist outside, such as Attic. Following such a link to
            // make the folder would add an entry to the private folder and change its times.
            make(asFolders + folder, outside + "/" + folder);
        }
        for (const std::string file :
             {"Journal/diary.txt", "Journal/package.txt", "Porch/WhereTheyCameFrom", "Porch/guest.creature",
              "Basement/ClimbingOutOfTheBasement", "Images/dot.s16", "Images/photo.s16", "Catalogue/frog.catalogue"})
            make(inFolders + file, outside + "/" + file);
        // The archive and its two companions all lead to the letter, so reading, writing or
        // renaming through them would show there.
        for (const std::string& world : {inFolders, asFolders})
            for (const std::string file : {"", ".bak", ".tmp"}) make(world + archiveName + file, outside + "/letter");
        // Here the whole world is the trap. It must not even be listed, which the -1 below checks.
        make(worlds + kind, outside);
    }

    Start();
    const std::string creature = MakeCreature();
    std::vector<std::string> visited;
    for (const auto& [kind, make] : kinds) {
        EXPECT_EQ(game.Run("outv wnti \"" + kind + "\""), "-1") << "it is no world";
        for (const std::string& world : {kind + " in folders", kind + " as folders"}) {
            SCOPED_TRACE(world);
            // She is exported from the world where she is and imported in the next, so she passes
            // through each of them in turn.
            EXPECT_EQ(game.Run("targ mtoc \"" + creature + "\" outv pray expo \"\""), "0");
            // Asked before the visit: neither a line of the diary nor a password may come out of
            // the other world. The answer is empty because both parts are.
            EXPECT_EQ(game.Run("sets game \"engine_other_world\" \"" + world +
                               "\" file iope 2 \"diary.txt\" "
                               "outs innl file iclo outs pswd wnti \"" +
                               world + "\""),
                      "");
            Visit(world);
            EXPECT_EQ(game.Run("outv pray impo \"" + creature + "\" 1 0 mvft 900 850"), "0");
            // The world must get a diary of its own in place of the trap. Simply opening a pipe
            // with nobody at the other end would hang the game.
            game.Run("file oope 0 \"diary.txt\" 1 outs \"mine\" file oclo");
            EXPECT_EQ(game.Run("file iope 0 \"diary.txt\" outs innl file iclo"), "mine");
            game.Run(
                "file oope 0 \"package.txt\" 0 outs \"\\\"en\\\" group AGNT \\\"Frog\\\"\" file oclo "
                "setv va00 pray make 0 \"package.txt\" 0 \"frog.agents\" va01 file glob 0 \"*\" file iclo");
            game.Run("snap \"photo\" 900 800 50 50 100 setv game \"frogs\" 5");
            visited.push_back(world);
        }
    }
    // Leaves the last world, so that it is saved like the others before they are visited again.
    Visit("Hill");
    for (const std::string& world : visited) {
        SCOPED_TRACE(world);
        Visit(world);
        // The number comes from the saved world, so the save worked although something else lay in
        // the archive's place.
        EXPECT_EQ(game.Run("outv game \"frogs\""), "5");
        Visit("Hill");
        game.Run("delw \"" + world + "\"");
        // Asks about the entry itself. A plain check for existence would follow a link that was
        // left behind and could miss it.
        EXPECT_FALSE(fs::exists(fs::symlink_status(worlds + world)));
    }
    Quit();
    // Checked after the game has ended, when it can no longer touch anything. Deleting the worlds
    // must not have followed their links either.
    home.ExpectUntouched();
}

// Worlds bring texts of their own. Packages that break a rule are set aside, and so are the player's exported
// creatures.
TEST_F(ForeignWorlds, MakeNoRulesForPackages) {
    // The first array only shows that the catalogue was read; the others try to change which
    // packages are accepted.
    game.Write("My Worlds/Island/Catalogue/rules.catalogue",
               "ARRAY \"frog\" 1 \"croak\" ARRAY \"pray_allow_chunks agents\" 1 \"FROG\" "
               "ARRAY OVERRIDE \"pray_uncompress_sanity_check creature\" 1 \"1\" "
               "ARRAY OVERRIDE \"Pray System File Extensions\" 1 \"frog\"");
    Start();
    const std::string creature = MakeCreature();
    EXPECT_EQ(game.Run("targ mtoc \"" + creature + "\" outv pray expo \"\""), "0");
    Visit("Island");
    EXPECT_EQ(game.Run("outs read \"frog\" 0"), "croak");
    const std::string packages = game.GetDirectory() + "/My Agents/";
    // A package under a new name makes the game look at one that it has not met before the rules
    // were loaded.
    fs::copy(packages + "kite.agents", packages + "ball.agents");
    EXPECT_EQ(game.Run("pray refr outv pray impo \"" + creature + "\" 0 1"), "0");
    for (const char* const package : {"ball.agents", "kite.agents"}) EXPECT_TRUE(fs::exists(packages + package));
}

// All worlds share the folder of genomes. A stranger who knows the creature may have others under its name, with a gene
// that fills it with poison when it grows up.
TEST_F(ForeignWorlds, ChangeNoGenesOfCreaturesElsewhere) {
    Start();
    const std::string creature = MakeCreature();
    // The world has to be saved and the game ended before its folder is copied.
    Quit();
    const std::string genome = creature + ".gen";
    // The bytes stand for chemical 100, which is 0x64, at its full amount of 0xFF; the test asks
    // for chem 100 and expects 1.
    const std::string poisoned =
        MakeGenomeFile(std::vector<TestGene>{{ChemistryGene, InitialConcentrationGene, 0, "\x64\xFF", 0, 1}});
    fs::copy(game.GetDirectory() + "/My Worlds/Hill", game.GetDirectory() + "/My Worlds/Island",
             fs::copy_options::recursive);
    game.Write("My Worlds/Island/Belongings/" + genome, poisoned);
    // With the shared genome gone, Island can only supply its own poisoned one. It is also loaded
    // first, so that this one takes the name in the shared folder before Hill needs it.
    fs::remove(game.GetDirectory() + "/Genetics/" + genome);
    game.Write("Bootstrap/000 Switcher/start.zlk", "load \"Island\"\n");
    Start("Island");
    const std::string grow = "targ mtoc \"" + creature + "\" ages 1 outv chem 100";
    // Shows that the poison works at all; otherwise the zero in Hill would prove nothing.
    EXPECT_EQ(game.Run(grow), "1.000000");
    Visit("Hill");
    EXPECT_EQ(game.Run(grow), "0.000000");
    // Nor does she lose her name and her past when she moves.
    EXPECT_EQ(game.Run("targ mtoc \"" + creature + "\" outv pray expo \"\""), "0");
    Visit("Lake");
    EXPECT_EQ(game.Run("outv pray impo \"" + creature + "\" 1 0 mvft 900 850"), "0");
    // Compared inside EXPECT_TRUE, so that a failure does not print two genomes full of bytes.
    // Lake has to keep the genome from Hill in its own folder, as the shared name is taken.
    EXPECT_TRUE(game.Read("My Worlds/Lake/Genetics/" + genome) == game.Read("My Worlds/Hill/Belongings/" + genome));
    EXPECT_EQ(game.Read("Genetics/" + genome), poisoned) << "another world may count on it";
    Quit();
}

// Whatever their texts say, the next world has its own hand.
TEST_F(ForeignWorlds, LeaveTheHandOfOthersAlone) {
    game.Write("My Worlds/Island/Catalogue/hand.catalogue",
               "ARRAY OVERRIDE \"Pointer Information\" 5 \"2 1 1\" \"2 2\" \"frog\" \"4 0\" \"0 0\"");
    Start();
    // Island is entered both from a world that has a hand and again later, and Lake is made new
    // right after it.
    for (const char* const world : {"Island", "Hill", "Island", "Lake"}) Visit(world);
    EXPECT_EQ(game.Run("doif pntr ne null outs \"hand\" endi"), "hand");
    Quit();
}

// Players have their worlds, and what else a game makes, on another disk, or under a name that they spell in their own
// way.
TEST_F(ForeignWorlds, LieWhereverThePlayerPutsThem) {
    const std::string directory = game.GetDirectory();
    const std::string disk = directory + "/../disk";
    fs::create_directories(disk);
    for (const std::string folder : {"My Worlds", "Journal", "My Vivizadav", "Images"}) {
        // The game may not have made the folder yet, and there must be one to move.
        fs::create_directory(directory + "/" + folder);
        fs::rename(directory + "/" + folder, disk + "/" + folder);
        fs::create_symlink("../disk/" + folder, directory + "/" + folder);
    }
    // Leads from the disk back into the game, so the last spelling below passes through two links.
    fs::create_directory_symlink(directory, disk + "/way");
    game.Write("../disk/letter", "private");
    const fs::path letter = fs::canonical(disk + "/letter");
    // Kept as it was, so that each round adds one line to the original settings and not to those
    // of the round before.
    const std::string settings = game.Read("machine.cfg");
    for (const std::string& worlds : {std::string("My Worlds"), std::string("my worlds/"), std::string("./My Worlds//"),
                                      std::string("Journal/../MY WORLDS"), disk + "/way/./My Worlds/"}) {
        SCOPED_TRACE(worlds);
        game.Write("machine.cfg", settings + "\"Worlds Directory\" \"" + worlds + "\"\n");
        Start();
        // Each of the five rounds adds one "day " to the diary of the world and one to the shared
        // file. Five of them at the end mean that all spellings led to the same places.
        game.Run(
            "file oope 0 \"diary.txt\" 1 outs \"day \" file oclo file oope 1 \"all.txt\" 1 outs \"day \" file oclo");
        // Still nothing in them leads elsewhere.
        fs::remove(disk + "/My Worlds/Hill/Journal/letter");
        fs::create_symlink(letter, disk + "/My Worlds/Hill/Journal/letter");
        game.Run("file oope 0 \"letter\" 1 outs \"gossip\" file oclo");
        EXPECT_EQ(game.Read("../disk/letter"), "private");
        // Counts the rounds in the saved world: a spelling that led to another world would leave
        // it below 5.
        game.Run("addv game \"frogs\" 1");
        Quit();
    }
    Start();
    EXPECT_EQ(game.Run("outv game \"frogs\""), "5");
    // One of his creatures may lie elsewhere, too.
    const std::string creature = MakeCreature();
    EXPECT_EQ(game.Run("targ mtoc \"" + creature + "\" outv pray expo \"\""), "0");
    const fs::path package = *fs::directory_iterator(disk + "/My Vivizadav");
    fs::rename(package, disk + "/friend");
    // The text of the link is read from where the package really lies, in the folder on the disk,
    // so it leads to the friend beside that folder.
    fs::create_symlink("../friend", package);
    EXPECT_EQ(game.Run("pray refr outv pray impo \"" + creature + "\" 1 0 mvft 900 850"), "0");
    // Killed, so the arrival is not saved. The package must still be there for the next start,
    // although it was already taken in once.
    game.SendSignal(SIGKILL);
    game.WaitForEnd();
    Start();
    EXPECT_EQ(game.Run("outv pray impo \"" + creature + "\" 1 0 mvft 900 850"), "0") << "it is given back";
    Quit();
    EXPECT_EQ(game.Read("My Worlds/Hill/Journal/diary.txt"), "day day day day day ");
    EXPECT_EQ(game.Read("../disk/Journal/all.txt"), "day day day day day ");
    // The game may use the player's link but must not put a real folder in its place.
    EXPECT_TRUE(fs::is_symlink(directory + "/My Worlds"));
}
