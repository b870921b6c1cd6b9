/*
 * Builds agent packages on the spot, lays them into a game's folders and asks the running game by
 * script which files and texts it now uses. Most tests go through Pack, which replaces a package
 * as a whole, and then inject it with pray injt. The expected strings are the script's outputs run
 * together: a 0 for the successful injection comes first, then texts or counts. The meadow tests
 * run in both a plain and a split installation.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "common/pray/PrayBuilder.h"
#include "persistence/DirectoryManager.h"
#include "platform/Process.h"
#include "tests/engine/RunningGame.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

namespace fs = std::filesystem;

namespace {

struct PackedFile {
    std::string name;
    // Written into the package as its number, to tell the game which folder the file belongs in.
    DirectoryKind kind;
    std::string bytes;
};

// Into the package of the agent, in place of an earlier one.
void Pack(const RunningGame& game, const std::string& agent, const std::vector<PackedFile>& files) {
    const TestFolder sources;
    std::string agentTags = "\"en\" group AGNT \"" + agent + "\" \"Agent Type\" 0 \"Script Count\" 0\n";
    std::string chunks;
    int count = 0;
    // Numbers start at 1 without gaps, and their count follows last. A first file kite.wav becomes
    // "Dependency 1" "kite.wav" and "Dependency Category 1" with its kind. The inline lines are
    // gathered apart, because they have to follow the whole group of tags.
    for (const auto& [name, kind, bytes] : files) {
        const std::string number = std::to_string(++count);
        agentTags += "\"Dependency " + number + "\" \"" + name + "\" \"Dependency Category " + number + "\" " +
                     std::to_string(kind) + "\n";
        chunks += "inline FILE \"" + name + "\" \"" + name + "\"\n";
        sources.Write(name, bytes);
    }
    const std::string source =
        sources.Write("source", agentTags + "\"Dependency Count\" " + std::to_string(count) + "\n" + chunks);
    const std::string package = game.GetDirectory() + "/My Agents/" + agent + ".agents";
    fs::create_directories(fs::path(package).parent_path());
    // A builder that fails must not leave the earlier package to be taken for the new one.
    fs::remove(package);
    const PRAYBuilder builder(source, package, sources.Path());
    // ASSERT_TRUE leaves only this function. The calling test goes on, though it is marked as
    // failed.
    ASSERT_TRUE(builder.succeeded) << builder.output;
}

// The meadow before it has begun.
class MeadowPackages : public testing::TestWithParam<bool> {
  protected:
    MeadowPackages() {
        // Without its start scripts the world stays empty, and only the files of the meadow are
        // there to be used.
        fs::remove_all(game.GetDirectory() + "/Bootstrap");
        if (GetParam()) game.Split();
    }
    // As it lies there; then it is gone.
    std::string Take(const std::string& name) const {
        // Once the game's own copy is removed, a test that still finds the file can have it only
        // from the package.
        std::string bytes = game.Read(name);
        fs::remove(game.GetDirectory() + "/" + name);
        return bytes;
    }
    // Waiting for the end keeps two games from using the same folders at once.
    void Restart() {
        game.SendSignal(SIGTERM);
        game.WaitForEnd();
        game.Start();
    }

    RunningGame game{"games/meadow"};
};

// False is the plain installation, true the split one.
INSTANTIATE_TEST_SUITE_P(InPlainAndSplitInstallations, MeadowPackages, testing::Bool());

}  // namespace

TEST(GamePackages, AreFoundAtTheStartAndComeAlive) {
    const TestFolder sources;
    sources.Write("badge.pic", "gallery badge s16\nsize 8 8\nframe\n rect 0 0 8 8 fill 40e040\n");
    sources.Write("guest.zlk", "new: simp 3 9 7 \"badge\" 1 0 100\n");
    sources.Write("guest.pray",
                  "\"en\" group AGNT \"Guest\" \"Agent Type\" 0 \"Dependency Count\" 1 \"Dependency 1\" \"badge.s16\"\n"
                  "\"Dependency Category 1\" 2 \"Script Count\" 1 \"Script 1\" @ \"guest.zlk\"\n"
                  "inline FILE \"badge.s16\" \"badge.s16\"\n");
    RunningGame game;
    LoadLanguage();
    MadeFolder made(game.GetDirectory(), platform::GetProgramPath());
    MakePackages(sources.Path(), made);
    made.PutInPlace();
    // The count is taken by a start script, so the packages must be known before the first scripts
    // run.
    game.Write("Bootstrap/000 Switcher/start.zlk", "setv game \"packages\" pray coun \"AGNT\"");
    game.Start();
    EXPECT_EQ(game.Run("outv game \"packages\""), "1");
    // The loop prints " came" for each guest, so a second one would give "0 came came".
    EXPECT_EQ(game.Run("outv pray injt \"Guest\" 1 va00 enum 3 9 7 outs \" came\" next"), "0 came");
    EXPECT_NE(game.Read("Images/badge.s16"), "");
}

// Other texts than the program's own come and go with the agents that they belong to.
TEST(GamePackages, MayHaveFewerTextsInALaterVersion) {
    RunningGame game;
    Pack(game, "Kite", {{"kite.catalogue", CatalogueDirectory, "TAG \"Kite\" \"red\" \"blue\" TAG \"Tail\" \"long\""}});
    game.Start();
    // 0 for the injection, then 2 for the two texts of "Kite".
    EXPECT_EQ(game.Run("outv pray injt \"Kite\" 1 va00 outv rean \"Kite\""), "02");
    Pack(game, "Kite", {{"kite.catalogue", CatalogueDirectory, "TAG \"Kite\" \"green\""}});
    // 0 for the injection, "green", 1 for the one text left, and 0 because "Tail" is no longer
    // there. Texts left over from the first version would give 2 or 1 instead.
    EXPECT_EQ(
        game.Run("pray refr outv pray injt \"Kite\" 1 va00 outs read \"Kite\" 0 outv rean \"Kite\" outv reaq \"Tail\""),
        "0green10");
}

// Nobody has to ask for it: the agent and its files are those of the package as it is.
TEST(GamePackages, MayBeMadeAnewWhileTheGameRuns) {
    RunningGame game;
    const auto pack = [&](const std::string& colour, const std::string& sound) {
        Pack(game, "Kite",
             {{"kite.wav", SoundsDirectory, sound},
              {"kite.catalogue", CatalogueDirectory, "TAG \"Kite\" \"" + colour + "\""}});
    };
    pack("red", "sound");
    game.Start();
    EXPECT_EQ(game.Run("outv pray injt \"Kite\" 1 va00 outs read \"Kite\" 0"), "0red");
    // The lengths go from 4 letters to 16 and down to 1, so the package grows and shrinks, and
    // places remembered from an earlier one would no longer fit.
    for (const std::string colour : {"blue", "yellow and green", "a"}) {
        pack(colour, "sound of " + colour);
        EXPECT_EQ(game.Run("outv pray injt \"Kite\" 1 va00 outs read \"Kite\" 0"), "0" + colour);
        EXPECT_EQ(game.Read("Sounds/kite.wav"), "sound of " + colour);
    }
    // A package that changes under the running game must not end up set aside under this name.
    EXPECT_FALSE(fs::exists(game.GetDirectory() + "/My Agents/Kite.agents.detected_broken"));
}

// Each word that reads a kind of file finds it, now and after a restart.
TEST_P(MeadowPackages, BringFilesOfEveryKind) {
    std::vector<PackedFile> files = {
        {"kite.catalogue", CatalogueDirectory, "TAG \"Kite\" \"red\" \"blue\""},
        {"kite.gen", GeneticsDirectory, Take("Genetics/reed.gen")},
        {"kite.wav", SoundsDirectory, Take("Sounds/bell.wav")},
        {"kite.s16", ImagesDirectory, Take("Images/nest.s16")},
    };
    // The names are gathered before any file is taken, since Take removes files from the very
    // folder that the iterator walks through.
    std::vector<std::string> clothes;
    for (const auto& file : fs::directory_iterator(game.GetDirectory() + "/Overlay Data"))
        clothes.push_back(file.path().filename());
    for (const std::string& name : clothes) files.push_back({name, OverlayDataDirectory, Take("Overlay Data/" + name)});
    Pack(game, "Kite", files);

    game.Start();
    EXPECT_EQ(game.Run("outv pray injt \"Kite\" 1 va00"), "0");
    for (const bool isRestarted : {false, true}) {
        // The package is not injected again after the restart, so its files must have stayed.
        if (isRestarted) Restart();
        EXPECT_EQ(game.Run("outs read \"Kite\" 1"), "blue");
        // The picture, the sound, the genetics and the clothes are each used by a word of their
        // own. Only the last word prints, so an error on the way would spoil the "0".
        EXPECT_EQ(game.Run("new: simp 2 7 1 \"kite\" 1 0 100 snde \"kite\" gene load targ 1 \"kite\" "
                           "new: crea 4 targ 1 1 1 wear 1 0 1 outv wear 1 1"),
                  "0");
    }
}

// Whoever may not change them has newer ones for himself.
TEST_P(MeadowPackages, UpdateTheFilesOfTheGame) {
    const std::string nest = game.Read("Images/nest.s16");
    // The lift's picture travels under the nest's name, so the size of an agent tells which of the
    // two it shows.
    Pack(game, "Update",
         {{"nest.s16", ImagesDirectory, game.Read("Images/lift.s16")},
          {"help.catalogue", CatalogueDirectory, "TAG \"Places\" \"home\""}});
    game.Start();
    const std::string look = "outv wdth outv hght ";
    const std::string lift = game.Run("new: simp 2 7 1 \"lift\" 1 0 100 " + look);
    // Were both pictures of one size, the checks below would prove nothing. This agent also stays,
    // and has the old picture in use when the update comes.
    EXPECT_NE(game.Run("new: simp 2 7 2 \"nest\" 1 0 100 " + look), lift);
    // rtar picks the agent made before the update, which has to show the new picture without being
    // created anew. Nothing stands between the 0 and the size because va00 is still empty.
    EXPECT_EQ(game.Run("sets va00 \"\" outv pray injt \"Update\" 1 va00 outs va00 rtar 2 7 2 " + look), "0" + lift);
    // In the split installation the game's file must be unchanged, in the plain one it must be
    // overwritten.
    EXPECT_EQ(game.Read("Images/nest.s16") == nest, GetParam());
    for (const bool isRestarted : {false, true}) {
        if (isRestarted) Restart();
        EXPECT_EQ(game.Run("new: simp 2 7 2 \"nest\" 1 0 100 " + look + "outs read \"Places\" 0"), lift + "home");
    }
}

// Whoever is called as the player's own agent is, it is that one that comes.
TEST(GamePackages, OfStrangersComeAfterAllOthers) {
    RunningGame game;
    Pack(game, "Kite", {{"kite.catalogue", CatalogueDirectory, "TAG \"Kite\" \"strange\""}});
    fs::create_directories(game.GetDirectory() + "/None");
    // Pack writes only to My Agents, so the stranger's package gets to its place by renaming that
    // folder. The next Pack makes a new one.
    fs::rename(game.GetDirectory() + "/My Agents", game.GetDirectory() + "/None/Warp In");
    Pack(game, "Kite", {{"kite.catalogue", CatalogueDirectory, "TAG \"Kite\" \"own\""}});
    game.Start();
    EXPECT_EQ(game.Run("outv pray injt \"Kite\" 1 va00 outs read \"Kite\" 0"), "0own");
}

// However the folders are called.
TEST(GamePackages, OfThePlayerComeBeforeInstalledOnes) {
    RunningGame game;
    const std::string ofUser = game.Split();
    game.Write("machine.cfg", game.Read("machine.cfg") + "\"Main Directory\" \"" + game.GetDirectory() + "\"\n");
    Pack(game, "Kite", {{"kite.catalogue", CatalogueDirectory, "TAG \"Kite\" \"new\""}});
    fs::create_directories(ofUser);
    // The same detour as for strangers: the package is made in the game's folder and moved to the
    // player's.
    fs::rename(game.GetDirectory() + "/My Agents", ofUser + "/My Agents");
    // The installed package is made last, so being the more recent file must not let it win.
    Pack(game, "Kite", {{"kite.catalogue", CatalogueDirectory, "TAG \"Kite\" \"old\""}});
    game.Start();
    EXPECT_EQ(game.Run("outv pray injt \"Kite\" 1 va00 outs read \"Kite\" 0"), "0new");
}
