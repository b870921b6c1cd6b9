/*
 * Checks what happens when a file from a package is installed into the game. Pack writes a package
 * with the given files, Install asks for one of them, and the tests then look at the disk, the
 * agents on show and the loaded texts. There are several outcomes: the file is written and shown
 * at once, it waits among the pending updates, it is passed over on purpose, or it is refused.
 * Only refusal gives false, so a test that expects true must also look at the file. The fixtures
 * differ in the world they offer: agents, a camera or a creature.
 */
#include "app/assets/AssetInstaller.h"

#include <gmock/gmock.h>

#include "app/App.h"
#include "app/assets/NeededTexts.h"
#include "app/assets/PendingUpdates.h"
#include "common/Catalogue.h"
#include "common/FileNames.h"
#include "common/pray/PrayManager.h"
#include "creature/histories/CreatureHistories.h"
#include "display/cameras/BackgroundLayer.h"
#include "display/galleries/MadeImages.h"
#include "display/images/Bitmap.h"
#include "display/images/SpriteFileReader.h"
#include "display/scene/Sprite.h"
#include "platform/Files.h"
#include "tests/agents/KindTest.h"
#include "tests/creature/SkeletonTest.h"
#include "tests/display/CameraTest.h"

using namespace std::string_literals;
using testing::SizeIs;

namespace {

// A game into which packages bring files.
template <typename Game>
class WithPackages : public Game {
  protected:
    // Runs after the base fixture has been built, so the package folders are set up for its game.
    // Only files with the extension that Pack uses count as packages.
    WithPackages() {
        App::SetUpPrayDirectories();
        GetPrayManager().SetFileExtensions({"agents"});
    }
    // The package manager and the deferred files are global. The folders are cleared before the
    // refresh, so that it finds nothing, and the next test starts without packages.
    ~WithPackages() override {
        GetPrayManager().resourceDirectories.clear();
        GetPrayManager().Refresh();
        ClearDeferredAssetSet();
    }

    // The one package holds just these files.
    static void Pack(std::initializer_list<std::pair<std::string, std::string>> files) {
        // The manager has to forget the old package before chunks are added to a new file of the
        // same name, and has to read the new one at the end. Each call therefore replaces all that
        // the one before has packed.
        const std::string package = "My Agents/test.agents";
        platform::DeleteFile(package);
        GetPrayManager().Refresh();
        for (const auto& [name, bytes] : files) GetPrayManager().AddChunkToFile(name, "FILE", package, bytes);
        GetPrayManager().Refresh();
    }
    // With true the file is really installed; with false the answer is the same kind, but nothing
    // changes, as the first test shows.
    static bool Install(const std::string& name, DirectoryKind kind) {
        return InstallDependencyFile(name, kind, true, "");
    }
};

class AssetInstaller : public WithPackages<KindTest> {
  protected:
    // Twice as wide as those of the agents, and fewer of them.
    static std::string MakeSprite(uint32_t flags = SpriteHas565Pixels, uint16_t colour = 7) {
        // Two images of 20 x 4 in one colour, uncompressed.
        const std::vector<uint16_t> pixels(20 * 4, colour);
        return MakeSpriteFile(flags, {MakePlainImage(20, pixels), MakePlainImage(20, pixels)});
    }
    // A missing file reads as "none", so that one comparison covers both its presence and its
    // contents.
    static std::string Read(const std::string& path) { return platform::ReadWholeFile(path).value_or("none"); }
    static size_t CountPendingFiles() {
        // The folder need not exist; that counts as no files.
        const auto files = platform::ListDirectory("Journal/Pending Asset Updates", "*");
        return files ? files->size() : 0;
    }
};

using BackgroundInstaller = WithPackages<CameraTest>;

// Runs each of its tests twice, with the parameter saying whether the installation is split into a
// folder of the game and one of the user.
class BodyInstaller : public WithPackages<SkeletonTest>, public testing::WithParamInterface<bool> {
  protected:
    BodyInstaller() {
        game.Set(UserConfig(), "SplitDirectory", GetParam() ? "1" : "0");
        // The setting takes effect only when the configuration is read again.
        DirectoryManager::ReadFromConfigurationFiles();
    }
    ~BodyInstaller() override {
        // Asks for the user's folder while the split configuration still holds, which is before
        // the destructors of the base classes run.
        if (GetParam()) std::filesystem::remove_all(DirectoryManager::GetMainDirectory(MainDirectory, true));
    }
};

INSTANTIATE_TEST_SUITE_P(InPlainAndSplitInstallations, BodyInstaller, testing::Bool());

}  // namespace

TEST_F(AssetInstaller, LetsAgentsShowTheNewImages) {
    const AgentHandle simple = GetAgentManager().CreateSimpleAgent({2, 3, 5}, look);
    const AgentHandle compound = GetAgentManager().CreateCompoundAgent({2, 3, 6}, look);
    // The new file has two images only, so pose 3 will have none of its own there. The agent must
    // show the new gallery all the same.
    simple.AsAgent().ShowPose(3, 0);
    Pack({{"Door.s16", MakeSprite()}});
    // A mere question: it says that the file can be installed, and the width stays 14.
    EXPECT_TRUE(InstallDependencyFile("Door.s16", ImagesDirectory, false, ""));
    EXPECT_EQ(simple.AsAgent().GetWidth(), 14);
    EXPECT_TRUE(Install("Door.s16", ImagesDirectory));
    EXPECT_EQ(simple.AsAgent().GetWidth(), 20);
    EXPECT_EQ(compound.AsAgent().GetWidth(), 20);
    // The file is written in small letters, whatever the package calls it.
    EXPECT_EQ(Read("Images/door.s16"), MakeSprite());
    EXPECT_EQ(CountPendingFiles(), 0u);
}

// Images of another sort: the agents keep what they show, and the file beneath them.
TEST_F(AssetInstaller, KeepsWhatCannotBeShownForTheNextStart) {
    const AgentHandle simple = GetAgentManager().CreateSimpleAgent({2, 3, 5}, look);
    const std::string before = Read("Images/door.s16");
    const std::string compressed =
        MakeSpriteFile(SpriteHas565Pixels | SpriteHasRuns, {MakeCompressedImage(20, std::vector<uint16_t>(20 * 4, 7))});
    Pack({{"door.s16", compressed}});
    EXPECT_TRUE(Install("door.s16", ImagesDirectory));
    // The agent keeps its old image of 11 because a gallery with runs cannot take the place of one
    // without. The installation still counts as successful, as the file waits for the next start.
    EXPECT_EQ(simple.AsAgent().GetWidth(), 11);
    EXPECT_EQ(Read("Images/door.s16"), before);
    EXPECT_THAT(GetDeferredAssetSet(), SizeIs(1));
    // Whatever is installed after that, nothing waits any more.
    Pack({{"door.s16", before}});
    // The file on the disk is already equal to this one, yet the call matters: it drops the update
    // that was waiting, which would otherwise replace the file later.
    EXPECT_TRUE(Install("door.s16", ImagesDirectory));
    EXPECT_EQ(CountPendingFiles(), 0u);

    Pack({{"door.s16", compressed}});
    EXPECT_TRUE(Install("door.s16", ImagesDirectory));
    EXPECT_EQ(CountPendingFiles(), 2u);
    // An image that can be shown at once overtakes the one that waits; both files of the update
    // must go, or the older image would come back at the next start.
    Pack({{"door.s16", MakeSprite()}});
    EXPECT_TRUE(Install("door.s16", ImagesDirectory));
    EXPECT_EQ(simple.AsAgent().GetWidth(), 20);
    EXPECT_EQ(CountPendingFiles(), 0u);
}

// It may have come with the package, and have lived in a world since then.
TEST_F(AssetInstaller, LeavesExportedCreaturesAlone) {
    for (const std::string name : {"fern.creature", "fern.lxCreature"}) {
        Pack({{name, "young"}});
        const std::string path = FilePath(name, ExportedQuillarksDirectory).GetFullPath();
        EXPECT_TRUE(Install(name, ExportedQuillarksDirectory));
        EXPECT_EQ(Read(path), "young");
        platform::WriteWholeFile(path, "grown up");
        // Installing again reports success but does not write, as the file exists by now.
        EXPECT_TRUE(Install(name, ExportedQuillarksDirectory));
        EXPECT_EQ(Read(path), "grown up");
    }
}

// A world may have the only one, where its creature came in from another.
TEST_F(AssetInstaller, LeavesTheGenesOfCreaturesAlone) {
    DirectoryManager::SetCurrentWorldName([] { return "Pond"; });
    // A name with such an ending belongs to one creature. Files with it are kept where they exist,
    // in the folder of the world or in that of the game.
    const std::string id = "-4jxy5-l35jd-yhfmn-nhcld";
    game.Write("My Worlds/Pond/Genetics/001-fern" + id + ".gen", "genes");
    for (const std::string& name : {"002-clay" + id, "meadling"s, "001-red"s})
        game.Write("Genetics/" + name + ".gen", "genes");
    // The names differ from those on the disk in their capitals, to show that case does not matter
    // for finding the existing file. The last two have no such ending and are replaced.
    for (const std::string& name :
         {"001-Fern" + id + ".gen", "002-clay" + id + ".GEN", "meadling.gen"s, "001-red.gen"s}) {
        Pack({{name, "poison"}});
        EXPECT_TRUE(Install(name, GeneticsDirectory));
        EXPECT_EQ(Read(FilePath(name, GeneticsDirectory).GetFullPath()),
                  name.find(id) == name.npos ? "poison" : "genes")
            << name;
    }
}

TEST_F(AssetInstaller, LeavesPhotographsInTheAlbum) {
    LifeEvent birthday{};
    // The event names the photograph without extension and with a capital, while the file is in
    // small letters.
    birthday.photo = "Birthday";
    theWorld->GetHistories().GetHistory("001-fern").events.push_back(birthday);
    for (const std::string name : {"birthday", "sketch"}) {
        game.Write("Images/" + name + ".s16", "smile");
        // Both are remembered as made images, so that only the mention in a creature's history
        // tells them apart: "birthday" stays and "sketch" is replaced.
        RememberMadeImage(name + ".s16");
        Pack({{name + ".s16", MakeSprite()}});
        EXPECT_TRUE(Install(name + ".s16", ImagesDirectory));
        EXPECT_EQ(Read("Images/" + name + ".s16"), name == "birthday" ? "smile" : MakeSprite());
    }
}

// Scripts may write over those that they have made.
TEST_F(AssetInstaller, DoesNotSayWhichImagesScriptsHaveMade) {
    // Without this the checks below would prove nothing.
    ASSERT_FALSE(IsFreeForScripts("door"));
    for (const std::string name : {"made-by-scripts.txt", ".made-by-scripts.txt"}) {
        Pack({{name, "door.s16\n"}});
        // The answer does not matter here, only that the list from the package has no effect, with
        // or without the dot in front of its name.
        Install(name, ImagesDirectory);
        EXPECT_FALSE(IsFreeForScripts("door")) << name;
    }
}

// Of this game and of one that it extends, when they lack folders and name their own instead. For the world, its own
// folder is meant then.
TEST_F(AssetInstaller, LeavesSettingsAlone) {
    // One file for the game, one for the game that it extends and one for the world, each of which
    // must still read "own" at the end.
    const std::string settings[] = {game.Write("server.cfg", "own"), game.Write("Other/server.cfg", "own"),
                                    game.Write("My Worlds/Garden/server.cfg", "own")};
    DirectoryManager::SetCurrentWorldName([] { return "Garden"; });
    // With "." these folders are the main folder itself, so a plain installation of "server.cfg"
    // would land on the settings of the game.
    game.Set(MachineConfig(), "Resource Files Directory", ".");
    game.Set(MachineConfig(), "Sounds Directory", ".");
    game.Set(MachineConfig(), "Auxiliary 1 Main Directory", "Other/");
    game.Set(MachineConfig(), "Auxiliary 1 Exported Vivizadav Directory", "Other/");
    DirectoryManager::ReadFromConfigurationFiles();
    Pack({{"server.cfg", "evil"}, {"user.cfg", "evil"}});
    for (const DirectoryKind kind : {ResourceFilesDirectory, SoundsDirectory, ExportedQuillarksDirectory}) {
        EXPECT_TRUE(Install("server.cfg", kind));
        EXPECT_TRUE(Install("user.cfg", kind));
        // The name leads to the file of the package, although the three settings keep their
        // contents: it is stored in another place than they are.
        EXPECT_EQ(Read(FilePath("server.cfg", kind).GetFullPath()), "evil") << "the package sees its own file";
    }
    for (const std::string& path : settings) EXPECT_EQ(Read(path), "own");
    // The game had no such file, and the package must not bring one into the main folder.
    EXPECT_EQ(Read("user.cfg"), "none");
}

// Whether anybody shows it or not.
TEST_F(AssetInstaller, KeepsGoodImagesFromDamagedOnes) {
    const std::string before = Read("Images/door.s16");
    const std::string runs =
        MakeSpriteFile(SpriteHas565Pixels | SpriteHasRuns, {MakeCompressedImage(20, std::vector<uint16_t>(20 * 4, 7))});
    // Only one byte of the runs changes, so the file has its full length and a good header. The
    // damage is found only by going through the image data.
    std::string brokenRuns = runs;
    // The first run of the image is longer than its row.
    brokenRuns[brokenRuns.find("\x29\0\x07"s)] = '\x7F';
    game.Write("Images/cat.c16", runs);
    // The first round has no agent that uses the images, the second has one, so that the check
    // cannot depend on somebody loading the gallery. The handle lives to the end of the round.
    for (const bool isShown : {false, true}) {
        AgentHandle agent;
        if (isShown) agent = GetAgentManager().CreateSimpleAgent({2, 3, 5}, look);
        // One is no sprite file at all; the other breaks off after 100 bytes.
        for (const std::string& damaged : {std::string("damaged"), MakeSprite().substr(0, 100)}) {
            Pack({{"door.s16", damaged}, {"cat.c16", brokenRuns}});
            EXPECT_FALSE(Install("door.s16", ImagesDirectory));
            EXPECT_FALSE(Install("cat.c16", ImagesDirectory));
        }
    }
    EXPECT_EQ(Read("Images/door.s16"), before);
    EXPECT_EQ(Read("Images/cat.c16"), runs);
    EXPECT_EQ(CountPendingFiles(), 0u);
}

TEST_F(AssetInstaller, StoresImagesInTheFormatOfTheDisplay) {
    // The package has pixels without the 565 flag. White is 0x7FFF there, with five bits for each
    // colour, and 0xFFFF in the file that is stored.
    Pack({{"ball.s16", MakeSprite(0, 0x7FFF)}});
    EXPECT_TRUE(Install("ball.s16", ImagesDirectory));
    EXPECT_EQ(Read("Images/ball.s16"), MakeSprite(SpriteHas565Pixels, 0xFFFF));
    const int64_t time = platform::GetFileInfo("Images/ball.s16")->writeTime;
    EXPECT_TRUE(Install("ball.s16", ImagesDirectory));
    // An unchanged time shows that the file was not written again: it is compared in the converted
    // form, not with the bytes of the package.
    EXPECT_EQ(platform::GetFileInfo("Images/ball.s16")->writeTime, time);
    // As it stands in the package, it is not what the display needs.
    game.Write("Images/ball.s16", MakeSprite(0, 0x7FFF));
    EXPECT_TRUE(Install("ball.s16", ImagesDirectory));
    EXPECT_EQ(Read("Images/ball.s16"), MakeSprite(SpriteHas565Pixels, 0xFFFF));
}

TEST_F(AssetInstaller, LeavesFilesAloneThatNeedNotChange) {
    game.Write("Images/cat.c16", "cat");
    game.Write("Sounds/miow.wav", "old");
    Pack({{"cat.s16", "other"}, {"miow.wav", "new"}});
    // The game has this image already as "cat.c16", so nothing is written, and the request still
    // succeeds.
    EXPECT_TRUE(Install("cat.s16", ImagesDirectory));
    EXPECT_FALSE(Exists("Images/cat.s16"));
    {
        // The setting holds to the end of this block. While it is 0, a file that exists is kept as
        // it is.
        const UserSetting setting("ReplaceUpdatedAssets", "0");
        EXPECT_TRUE(Install("miow.wav", SoundsDirectory));
        EXPECT_EQ(Read("Sounds/miow.wav"), "old");
    }
    EXPECT_TRUE(Install("miow.wav", SoundsDirectory));
    EXPECT_EQ(Read("Sounds/miow.wav"), "new");
    // The package lacks this file, but the game has it, which is enough. The next one is in
    // neither place and fails.
    EXPECT_TRUE(Install("door.s16", ImagesDirectory));
    EXPECT_FALSE(Install("none.s16", ImagesDirectory));
}

TEST_F(AssetInstaller, InstallsAPictureWithItsHeader) {
    Pack({{"Dog.bmp", "picture"}, {"dog.hed", "header"}});
    // The header comes along without being asked for, and is found although the names differ in
    // their capitals.
    EXPECT_TRUE(Install("Dog.bmp", ImagesDirectory));
    EXPECT_EQ(Read("Images/dog.hed"), "header");
    // The picture is the same as before, and the header is compared on its own account.
    Pack({{"dog.bmp", "picture"}, {"dog.hed", "new header"}});
    EXPECT_TRUE(Install("dog.bmp", ImagesDirectory));
    EXPECT_EQ(Read("Images/dog.hed"), "new header");

    // Where one cannot be written, neither is: both wait.
    std::filesystem::remove("Images/dog.hed");
    // A folder that is not empty stands where the header should go, so writing it fails.
    std::filesystem::create_directories("Images/dog.hed/x");
    Pack({{"dog.bmp", "new picture"}, {"dog.hed", "header"}});
    EXPECT_TRUE(Install("dog.bmp", ImagesDirectory));
    EXPECT_EQ(Read("Images/dog.bmp"), "picture");
    std::filesystem::remove_all("Images/dog.hed");
    // With the obstacle gone, the pending update brings picture and header together.
    ApplyPendingUpdates();
    EXPECT_EQ(Read("Images/dog.bmp"), "new picture");
    EXPECT_EQ(Read("Images/dog.hed"), "header");
}

// The game must not lose its texts, now or at the next start.
TEST_F(AssetInstaller, TakesBackDamagedTexts) {
    Pack({{"kite.catalogue", "ARRAY \"Kite\" 1\n\"red\"\n"}});
    EXPECT_TRUE(Install("kite.catalogue", CatalogueDirectory));
    EXPECT_EQ(theCatalogue.GetText("Kite", 0), "red");
    // The first promises two texts and has one, the second breaks off after its first word. After
    // the refusal the old file is back, the new one is gone, and the loaded texts are those from
    // before.
    Pack({{"kite.catalogue", "ARRAY \"Kite\" 2\n\"blue\"\n"}, {"bird.catalogue", "ARRAY"}});
    EXPECT_FALSE(Install("kite.catalogue", CatalogueDirectory));
    EXPECT_FALSE(Install("bird.catalogue", CatalogueDirectory));
    EXPECT_EQ(theCatalogue.GetText("Kite", 0), "red");
    EXPECT_EQ(Read("Catalogue/kite.catalogue"), "ARRAY \"Kite\" 1\n\"red\"\n");
    EXPECT_FALSE(Exists("Catalogue/bird.catalogue"));
}

// A sound file may lack what the program needs. A package may also add texts to those of the game, but no kind of
// agents: creatures that are saved already know nothing of it.
TEST_F(AssetInstaller, KeepsTheTextsOfTheProgram) {
    const std::string own = "ARRAY \"Brain Parameters\" 2\n\"1\"\n\"2\"\n";
    game.Write("Catalogue/kite.catalogue", own);
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    // Four reasons to refuse: the needed array is missing, it is shorter than before, the texts
    // allow another kind of chunk in packages, or they give an agent kind a category.
    for (const char* const texts :
         {"ARRAY \"Bird\" 1 \"robin\"", "ARRAY \"Brain Parameters\" 1 \"3\"",
          "ARRAY \"Brain Parameters\" 2 \"1\" \"2\" ARRAY \"pray_allow_chunks agents\" 1 \"BIRD\"",
          "ARRAY \"Brain Parameters\" 2 \"3\" \"4\" ARRAY OVERRIDE \"Agent Categories\" 1 \"kite\" "
          "ARRAY OVERRIDE \"Agent Classifiers\" 1 \"2 3 4\""}) {
        // The package is copied under another name after Pack, so two packages with the same
        // contents lie there while the installation runs.
        Pack({{"kite.catalogue", texts}});
        // Nor are other packages set aside meanwhile.
        EXPECT_TRUE(platform::CopyFile("My Agents/test.agents", "My Agents/friend.agents", false));
        EXPECT_FALSE(Install("kite.catalogue", CatalogueDirectory)) << texts;
        EXPECT_TRUE(Exists("My Agents/friend.agents")) << texts;
        platform::DeleteFile("My Agents/friend.agents");
        EXPECT_EQ(Read("Catalogue/kite.catalogue"), own);
        EXPECT_EQ(theCatalogue.GetText("Brain Parameters", 1), "2");
        EXPECT_FALSE(theCatalogue.HasTag("Bird"));
    }
    // Other values are fine as long as their number stays the same, and so is a new tag.
    Pack({{"kite.catalogue", "ARRAY \"Brain Parameters\" 2 \"3\" \"4\" ARRAY \"Bird\" 1 \"robin\""}});
    EXPECT_TRUE(Install("kite.catalogue", CatalogueDirectory));
    EXPECT_EQ(theCatalogue.GetText("Bird", 0), "robin");
}

// The player may choose another one, and the game must start in that, too.
TEST_F(AssetInstaller, KeepsTheTextsOfAllLanguages) {
    const std::string own = "ARRAY \"Brain Parameters\" 2\n\"1\"\n\"2\"\n";
    game.Write("Catalogue/kite.catalogue", own);
    game.Write("Catalogue/bird-de.catalogue", "ARRAY \"Bird\" 1 \"Amsel\"");
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    // The rows build on each other, as what one installs stays for the next. The French file would
    // stand in for the plain one without the needed array; "Bird" is already in the German texts;
    // and once "Kite" is in "kite-de", neither "wind" nor "wind-de" may bring it again.
    const struct {
        std::string name;
        std::string texts;
        bool isInstalled;
    } cases[] = {
        {"kite-fr.catalogue", "ARRAY \"Kite\" 1 \"rouge\"", false},
        {"kite-de-at.catalogue", "ARRAY", false},
        {"Kite-de.Catalogue", own + "ARRAY OVERRIDE \"Agent Classifiers\" 1 \"2 3 4\"", false},
        {"kite-de.catalogue", own + "ARRAY \"Bird\" 1 \"Drossel\"", false},
        {"kite-de.catalogue", own + "ARRAY \"Kite\" 1 \"rot\"", true},
        {"wind.catalogue", "ARRAY \"Kite\" 1 \"red\"", false},
        {"wind-de.catalogue", "ARRAY \"Kite\" 1 \"red\"", false},
        {"wind.catalogue", "ARRAY \"Wind\" 1 \"east\"", true},
    };
    for (const auto& [name, texts, isInstalled] : cases) {
        Pack({{name, texts}});
        EXPECT_EQ(Install(name, CatalogueDirectory), isInstalled) << name << texts;
        // A refused file must leave nothing behind on the disk, and an accepted one has its name
        // in small letters.
        EXPECT_EQ(Exists("Catalogue/" + ToLower(name)), isInstalled) << name << texts;
    }
    // Each language must still find the needed array, either in a file of its own or in the plain
    // one.
    for (const char* const language : {"en", "fr", "de", "de-at", "de-AT"})
        EXPECT_EQ(App::ReadGameTexts(language).GetText("Brain Parameters", 1), "2") << language;
}

TEST_F(AssetInstaller, BringsTextsForRegions) {
    Pack({{"kite.catalogue", "TAG \"Kite\" \"kite\""}, {"kite-pt-BR.catalogue", "TAG \"Kite\" \"pipa\""}});
    for (const char* const name : {"kite.catalogue", "kite-pt-BR.catalogue"})
        EXPECT_TRUE(Install(name, CatalogueDirectory));
    // There is no file for "pt" alone, so it gets the plain text and not that of the region.
    for (const auto& [language, text] : {std::pair("pt-BR", "pipa"), std::pair("pt", "kite")})
        EXPECT_EQ(App::ReadGameTexts(language).GetText("Kite", 0), text) << language;
}

// Files of packages get small letters only, while "EN" means more than "en".
TEST_F(AssetInstaller, KeepsTheTextsOfLanguagesInCapitals) {
    const std::string own = "ARRAY \"Brain Parameters\" 2\n\"1\"\n\"2\"\n", other = "ARRAY \"Kite\" 1 \"red\"";
    const struct {
        std::string name;
        std::string second;
        std::string textsOfSecond;
        std::string language;
    } cases[] = {{"kite-de-AT.catalogue", "kite.catalogue", own, "de-AT"},
                 {"kite-EN.catalogue", "kite-EN-US.catalogue", other, "fr"}};
    for (const auto& [name, second, textsOfSecond, language] : cases) {
        game.Write("Catalogue/" + name, own);
        game.Write("Catalogue/" + second, textsOfSecond);
        Pack({{name, other}});
        Install(name, CatalogueDirectory);
        // Whether the package is accepted is left open. What counts is that the needed array can
        // still be read in the given language.
        EXPECT_EQ(App::ReadGameTexts(language).GetText("Brain Parameters", 1), "2") << name;
        // The files of one case would otherwise take part in the next.
        for (const std::string& file : {name, second}) platform::DeleteFile("Catalogue/" + file);
    }
}

TEST_F(AssetInstaller, TakesPackagesWithManyTextsInManyLanguages) {
    // One batch spans all 4 * 22 = 88 files, although Pack replaces the package for each, so
    // limits that add up over a batch must allow this many.
    const DependencyBatch batch;
    for (const std::string name : {"wind", "rain", "snow", "hail"})
        for (const char* const language :
             {"",    "-bg", "-cs", "-da", "-de", "-el", "-es", "-et", "-fi", "-fr", "-hr",
              "-hu", "-it", "-lt", "-lv", "-nl", "-pl", "-pt", "-ro", "-sk", "-sl", "-sv"}) {
            const std::string file = name + language + ".catalogue";
            Pack({{file, "TAG \"" + name + "\" \"" + language + "\""}});
            EXPECT_TRUE(Install(file, CatalogueDirectory)) << file;
        }
}

// Each text is tried in each language that the others have brought.
TEST_F(AssetInstaller, TakesNoPackageWithTextsInHundredsOfLanguages) {
    // Installs up to 60 files in one batch and tells how many were taken before the first refusal.
    // The numbers give names such as "kite0-aa" and "kite27-bb", each with another pair of letters
    // and a tag of its own.
    const auto install = [](const std::string& suffix) {
        const DependencyBatch batch;
        int installed = 0;
        for (; installed < 60; ++installed) {
            const std::string number = std::to_string(installed);
            const std::string name =
                "kite" + number + "-" + char('a' + installed / 26) + char('a' + installed % 26) + suffix + ".catalogue";
            Pack({{name, "ARRAY \"Kite " + number + suffix + "\" 1 \"red\""}});
            if (!Install(name, CatalogueDirectory)) break;
        }
        return installed;
    };
    EXPECT_EQ(install("-ball"), 60) << "these are no languages";
    // The same names without the ending are languages, and the batch has to stop somewhere between
    // 20 and 60 of them.
    const int installed = install("");
    EXPECT_GT(installed, 20);
    EXPECT_LT(installed, 60);
    // The limit belongs to a batch. The one inside the lambda has ended, so a new one takes files
    // again.
    const DependencyBatch next;
    Pack({{"wind.catalogue", "ARRAY \"Wind\" 1 \"east\""}});
    EXPECT_TRUE(Install("wind.catalogue", CatalogueDirectory));
}

// Each start of the game would read them, whether they come in one package or in several.
TEST_F(AssetInstaller, TakesNoMillionsOfTexts) {
    // Makes one tag with the given number of empty texts, in a file that has the name of the tag.
    const auto install = [](const std::string& name, int count) {
        std::string texts = "TAG \"" + name + "\"";
        for (int i = 0; i < count; ++i) texts += " \"\"";
        Pack({{name + ".catalogue", texts}});
        return Install(name + ".catalogue", CatalogueDirectory);
    };
    EXPECT_FALSE(install("sand", 1'000'000));
    EXPECT_TRUE(install("leaves", 300'000));
    // The same number was accepted just before, but those are still installed, and together they
    // are too many.
    EXPECT_FALSE(install("grass", 300'000));
    // Replacing a file takes its old texts out of the sum, which makes room again.
    EXPECT_TRUE(install("leaves", 1)) << "in place of the others";
    // All of them would be tried in each language.
    for (const char first : {'a', 'b', 'c'})
        for (char second = 'a'; second <= 'z'; ++second)
            game.Write("Catalogue/kite-"s + first + second + ".catalogue", "TAG \"Kite\"");
    // With 3 * 26 = 78 language files present, 400,000 texts are too many, while a single one is
    // still accepted.
    for (const bool areMany : {true, false}) {
        const DependencyBatch batch;
        EXPECT_EQ(install("grass", areMany ? 400'000 : 1), !areMany);
    }
    // With all that the game has already.
    game.Write("Catalogue/moss.catalogue", "TAG \"moss\"" + std::string(800'000, '"'));
    const DependencyBatch batch;
    EXPECT_FALSE(install("grass", 2));
}

// Nor few that are as long as a library, or thousands that each have a name of their own.
TEST_F(AssetInstaller, TakesNoTextsThatEachStartWouldReadForSeconds) {
    // Each call replaces the same file, so the sizes do not add up and each limit is tried by
    // itself: first the number of tags, then the length of one text.
    const auto install = [](const std::string& texts) {
        Pack({{"sand.catalogue", texts}});
        return Install("sand.catalogue", CatalogueDirectory);
    };
    const auto makeTags = [](int count) {
        std::string texts;
        for (int i = 0; i < count; ++i) texts += "TAG \"" + std::to_string(i) + "\"";
        return texts;
    };
    EXPECT_FALSE(install(makeTags(50'000)));
    EXPECT_TRUE(install(makeTags(5'000)));
    EXPECT_FALSE(install("TAG \"sand\" \"" + std::string(20'000'000, 'x') + '"'));
    EXPECT_TRUE(install("TAG \"sand\" \"" + std::string(2'000'000, 'x') + '"'));
}

// They are found by their names, and their letters by what they say.
TEST(NeededTexts, AreThoseOfVoices) {
    // Builds a voice: a tag with the given number of texts, the first of which names a second tag
    // with the letters. The loop starts at 1 because that name counts as a text, too.
    const auto read = [](const std::string& name, int count, int letterCount) {
        std::string text = "TAG \"" + name + "\" \"letters\"";
        for (int i = 1; i < count; ++i) text += " \"\"";
        text += " TAG \"letters\"";
        for (int i = 0; i < letterCount; ++i) text += " \"F\"";
        Catalogue texts;
        texts.ReadText(text, "test");
        return texts;
    };
    const std::string voice = "Tovi 3 Female Adult";
    const Catalogue none, whole = read(voice, 65, 81);
    EXPECT_EQ(FindLostTexts(none, whole), "");
    // More texts than before are no loss.
    EXPECT_EQ(FindLostTexts(whole, read(voice, 66, 81)), "");
    EXPECT_EQ(FindLostTexts(whole, none), voice);
    // A voice that is too short is reported even if there was none before: 64 texts instead of 65,
    // or 80 letters instead of 81, are enough for that.
    for (const Catalogue& before : {none, whole}) {
        EXPECT_EQ(FindLostTexts(before, read(voice, 64, 81)), voice);
        EXPECT_EQ(FindLostTexts(before, read(voice, 65, 80)), voice);
    }
    // This name is not that of a voice, so its texts may shrink.
    EXPECT_EQ(FindLostTexts(read("Tovi", 65, 81), read("Tovi", 2, 1)), "");
}

// Everything that these files hold is there for the program, but for the names of agents and what scripts know of
// words.
TEST(NeededTexts, AreThoseThatEveryGameHas) {
    for (const char* const file :
         {"least/catalogue/least", "meadow/catalogue/engine", "meadow/catalogue/meadow", "meadow/catalogue/words"}) {
        Catalogue texts;
        texts.ReadText(*platform::ReadWholeFile(GetSourcePath("games/" + std::string(file) + ".catalogue")), file);
        // An empty beginning matches each tag of the file.
        for (const std::string_view tag : texts.FindTags(""))
            EXPECT_EQ(IsNeededByProgram(tag), !tag.starts_with("Agent Help ") && tag != "Word Forms") << tag;
    }
}

// The user gets a newer copy of the game's own file, with what belongs to it.
TEST_F(AssetInstaller, LeavesInstalledFilesAloneInASplitInstallation) {
    game.Write("Images/dog.bmp", "picture");
    game.Write("Images/dog.hed", "header");
    game.Write("Sounds/miow.wav", "old");
    game.Set(UserConfig(), "SplitDirectory", "1");
    ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    const std::string user = DirectoryManager::GetMainDirectory(MainDirectory, true);
    Pack({{"dog.bmp", "picture"}, {"miow.wav", "new"}});
    EXPECT_TRUE(Install("dog.bmp", ImagesDirectory));
    // The file in the package equals that of the game, so the user needs no copy.
    EXPECT_FALSE(Exists(user + "Images/dog.bmp")) << "it is the same";
    Pack({{"dog.bmp", "new picture"}, {"miow.wav", "new"}});
    for (const auto& [name, kind] : {std::pair("dog.bmp", ImagesDirectory), std::pair("miow.wav", SoundsDirectory)})
        EXPECT_TRUE(Install(name, kind));
    // The package has no header this time. The game's own is copied next to the new picture, so
    // that the two stay together in the user's folder.
    EXPECT_EQ(Read(user + "Images/dog.bmp") + Read(user + "Images/dog.hed"), "new pictureheader");
    // The originals of the game are still "old" and "picture"; only the user's folder has changed.
    EXPECT_EQ(Read(user + "Sounds/miow.wav") + Read("Sounds/miow.wav") + Read("Images/dog.bmp"), "newoldpicture");
    // The user has a copy by now, and this one is simply replaced.
    Pack({{"miow.wav", "newest"}});
    EXPECT_TRUE(Install("miow.wav", SoundsDirectory));
    EXPECT_EQ(Read(user + "Sounds/miow.wav"), "newest");
    std::filesystem::remove_all(user);
}

TEST_F(BackgroundInstaller, LetsTheViewShowTheNewBackground) {
    Show(plain, {100, 2050});
    // The reference is taken before the installation, so the layer itself must be brought up to
    // date for the last check to hold.
    const BackgroundLayer& shown = camera.GetSprite().GetBackground();
    EXPECT_EQ(shown.tileCount, (Size{8, 5}));
    Pack({{"plain.blk", MakeBackground(10, std::vector<uint16_t>(10 * 6, 7))}});
    EXPECT_TRUE(Install("plain.blk", BackgroundsDirectory));
    EXPECT_EQ(shown.tileCount, (Size{10, 6}));
}

TEST_P(BodyInstaller, LetsCreaturesShowNewClothesAndBodies) {
    // Gives the same compressed image of the wanted width and 10 rows as often as asked, so that
    // the width tells which file a layer comes from.
    const auto makeImages = [](uint16_t width, size_t count) {
        const SpriteImage picture = MakeCompressedImage(width, std::vector<uint16_t>(width * 10u, 7));
        return MakeSpriteFile(3, std::vector(count, picture));
    };
    BodyPart& torso = *MakeSkeleton().GetBodyPart(BodyPart::TorsoPart);
    // Puts clothing on layer 1, above the body on layer 0.
    torso.Wear(1, 1, 0);
    const auto getWidth = [&](size_t layer) { return torso.sprite->layers[layer].bitmap->GetWidth(); };
    EXPECT_EQ(getWidth(1), 10);
    Pack({{"over_b00a.c16", makeImages(14, 32)}, {"b00a.c16", makeImages(12, 64)}});
    // Body and overlay come from separate files, and installing one must not touch the layer of
    // the other.
    EXPECT_TRUE(Install("over_b00a.c16", OverlayDataDirectory));
    EXPECT_EQ(getWidth(1), 14);
    EXPECT_EQ(getWidth(0), 10);
    EXPECT_TRUE(Install("b00a.c16", ImagesDirectory));
    EXPECT_EQ(getWidth(1), 14);
    EXPECT_EQ(getWidth(0), 12);
    // These lack the set that it wears.
    Pack({{"over_b00a.c16", makeImages(15, 16)}});
    EXPECT_TRUE(Install("over_b00a.c16", OverlayDataDirectory));
    // With 16 images instead of 32 the layer has nothing to show. Turning the creature must cope
    // with that and leave the bitmap null, so getWidth may not be called for it here.
    EXPECT_NO_THROW(torso.SetDirection(Facing::West));
    EXPECT_FALSE(torso.sprite->layers[1].bitmap);
    // As soon as the images are there again, the clothing returns without being put on anew.
    Pack({{"over_b00a.c16", makeImages(16, 32)}});
    EXPECT_TRUE(Install("over_b00a.c16", OverlayDataDirectory));
    EXPECT_EQ(getWidth(1), 16);
}
