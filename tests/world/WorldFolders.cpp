/*
 * Checks which files move between the game's shared folders, such as Images and Genetics, and the
 * folders that a world keeps for itself, when worlds are saved, loaded, copied or deleted, and
 * which bootstrap folders fill a world. The tests work with real files under relative paths and
 * with the global theWorld. Load puts a new World in its place, so what a later step finds has
 * come through the archive or other files on the disk. The order of saving, changing files by hand
 * and loading is therefore what each case is about.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "app/App.h"
#include "common/pray/PrayManager.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/genome/Moniker.h"
#include "creature/histories/CreatureHistories.h"
#include "display/galleries/MadeImages.h"
#include "network/WarpDirectories.h"
#include "platform/Files.h"
#include "script/compiler/MacroScript.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/display/SpriteBytes.h"
#include "tests/world/WorldTest.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// Two tests give a world's archive this name to stand for one that an earlier program saved;
// GetWorldArchiveName gives the present name.
constexpr char oldArchive[] = "RirAvuduZidEvedaradavAvOv";

// Photographs of the world, in the game's folder of images.
class WorldFolders : public WorldTest {
  protected:
    // Recording the file is what makes it a photograph of this world. An image that is only
    // written to the folder counts as the game's own and stays there even when it is marked for
    // the attic.
    FilePath TakePhoto(const std::string& name) {
        game.Write("Images/" + name);
        const FilePath photo(name, ImagesDirectory);
        theWorld->RecordCreatedFile(photo);
        return photo;
    }
    // A failed ASSERT leaves only this helper, not the test that called it. Afterwards theWorld is
    // another object, so references to agents, slots or histories taken before the call must not
    // be used any more.
    void SaveAndLoad() {
        ASSERT_TRUE(theWorld->Save());
        ASSERT_TRUE(Load()) << loadError;
    }
    // Looks into Meadow only, whatever world is loaded at the moment.
    static bool IsIn(const std::string& folder, const std::string& name) {
        return Exists("My Worlds/Meadow/" + folder + "/" + name);
    }
};

}  // namespace

// A marked file outlasts the first round of saving and loading and moves in the second, when the
// backup no longer comes from the time before the mark.
TEST_F(WorldFolders, MoveUnusedFilesToTheAttic) {
    const FilePath kept = TakePhoto("kept.s16");
    const FilePath givenUp = TakePhoto("given up.s16");
    SaveAndLoad();
    for (const FilePath& photo : {kept, givenUp}) theWorld->MarkFileForAttic(photo);
    // Recording a file again takes its mark back, so of the two marked photographs only the other
    // one moves.
    theWorld->RecordCreatedFile(kept);
    SaveAndLoad();
    // The world that the backup holds may still need it.
    EXPECT_TRUE(Exists("Images/given up.s16"));
    SaveAndLoad();
    EXPECT_FALSE(Exists("Images/given up.s16"));
    EXPECT_TRUE(IsIn("Attic", "given up.s16"));
    EXPECT_TRUE(Exists("Images/kept.s16"));
    // A world that was not saved since then knows nothing of the move.
    ASSERT_TRUE(Load());
    EXPECT_TRUE(IsIn("Attic", "given up.s16"));
}

TEST_F(WorldFolders, LeaveTheImagesOfTheGameWhereTheyAre) {
    game.Write("Images/wall.s16");
    game.Write("Images/hand.c16");
    // As happens when a creature's life names them as photographs.
    theWorld->MarkFileForAttic(FilePath("wall.s16", ImagesDirectory));
    // The mark says .s32 while the file on the disk is a .c16, so a mark must not reach a file
    // that merely shares the rest of its name.
    theWorld->MarkFileForAttic(FilePath("hand.s32", ImagesDirectory));
    // One round more than a recorded photograph needs to reach the attic.
    for (int i = 0; i < 3; ++i) SaveAndLoad();
    EXPECT_TRUE(Exists("Images/wall.s16"));
    EXPECT_TRUE(Exists("Images/hand.c16"));
}

// From a stranger: a world that claims to have made them.
TEST_F(WorldFolders, TakeOnlyGenomesOutOfOtherFolders) {
    // None of the three is recorded as created here. The first is named like the genomes of
    // creatures elsewhere in these tests, such as 001-fern.gen, and does move; the plain fern.gen
    // and the script stay.
    const std::pair<const char*, int32_t> files[] = {
        {"001-fern-x.gen", GeneticsDirectory}, {"fern.gen", GeneticsDirectory}, {"birds.zlk", BootstrapDirectory}};
    for (const auto& [name, kind] : files) {
        const FilePath file(name, kind);
        game.Write(file.GetFullPath());
        theWorld->MarkFileForAttic(file);
    }
    for (int i = 0; i < 3; ++i) SaveAndLoad();
    EXPECT_TRUE(IsIn("Attic", "001-fern-x.gen"));
    EXPECT_TRUE(Exists("Genetics/fern.gen"));
    EXPECT_TRUE(Exists("Bootstrap/birds.zlk"));
}

// The list of what scripts have made is younger than some games.
TEST_F(WorldFolders, TakeOldPhotographsForWhatTheyAre) {
    ASSERT_TRUE(theWorld->Save());
    // The three images differ in one respect each: old has a single image without a zero pixel,
    // shape has a pixel of 0, and steps has two images. Only the first passes for a photograph
    // when Load has nothing but the content to go by.
    game.Write("Images/old.s16", MakeSpriteFile(1, {MakePlainImage(2, {1, 2})}));
    game.Write("Images/shape.s16", MakeSpriteFile(1, {MakePlainImage(2, {0, 2})}));
    game.Write("Images/steps.s16", MakeSpriteFile(1, {MakePlainImage(1, {1}), MakePlainImage(1, {1})}));
    ASSERT_TRUE(Load());
    // Asked for in another letter case than the file has, since the name must be found either way.
    EXPECT_TRUE(IsFreeForScripts("Old"));
    EXPECT_FALSE(IsFreeForScripts("shape"));
    EXPECT_FALSE(IsFreeForScripts("steps"));

    // Where the game says what is its own, all other images are theirs: agents may have saved them.
    std::filesystem::remove("Images/.made-by-scripts.txt");
    // The list now decides instead of the content: shape is not on it and becomes free despite its
    // zero pixel, while old, which looked like a photograph before, is taken. Its entry is spelled
    // Old.s16, so letter case does not matter here either.
    game.Write("made-files.txt", "Images/Old.s16\nImages/steps.s16\n");
    ASSERT_TRUE(Load());
    EXPECT_FALSE(IsFreeForScripts("old"));
    EXPECT_TRUE(IsFreeForScripts("shape"));
    EXPECT_FALSE(IsFreeForScripts("steps"));
}

// The life event names the photograph without an extension, and it is added after the mark. A
// photograph that a history still shows has to win over the mark, however many rounds follow.
TEST_F(WorldFolders, KeepPhotographsThatCameBackIntoALife) {
    const FilePath photo = TakePhoto("birthday.s32");
    SaveAndLoad();
    theWorld->MarkFileForAttic(photo);
    LifeEvent birthday{};
    birthday.photo = "birthday";
    theWorld->GetHistories().GetHistory("001-fern").events.push_back(birthday);
    for (int i = 0; i < 3; ++i) SaveAndLoad();
    EXPECT_TRUE(Exists("Images/birthday.s32"));
}

TEST_F(WorldFolders, MoveFilesOfAnUnsavedWorldToTheBasement) {
    TakePhoto("saved.s16");
    ASSERT_TRUE(theWorld->Save());
    // Recorded after the save, so the archive does not know it. Load goes back to the saved state
    // and puts the file into the Basement instead of deleting it.
    TakePhoto("unsaved.s16");
    ASSERT_TRUE(Load()) << loadError;
    EXPECT_TRUE(Exists("Images/saved.s16"));
    EXPECT_FALSE(Exists("Images/unsaved.s16"));
    EXPECT_TRUE(IsIn("Basement", "unsaved.s16"));

    // A list that nobody can read does not keep the world from being loaded.
    game.Write("My Worlds/Meadow/Basement/ClimbingOutOfTheBasement", "damaged");
    EXPECT_TRUE(Load()) << loadError;
    EXPECT_TRUE(Exists("Images/saved.s16"));
}

// What was made since then belongs to the world that was copied.
TEST_F(WorldFolders, CanBeCopiedWhileTheWorldRuns) {
    // The folder is copied between the recording of the photograph and the next save. The archive
    // in the copy therefore does not know later.s16, but that of Meadow does. If loading the copy
    // treated it as an unsaved file, as in the test above, Meadow would lose its picture.
    ASSERT_TRUE(theWorld->Save());
    TakePhoto("later.s16");
    std::filesystem::copy("My Worlds/Meadow", "My Worlds/Copy", std::filesystem::copy_options::recursive);
    ASSERT_TRUE(theWorld->Save());
    ASSERT_TRUE(Load("Copy")) << loadError;
    EXPECT_TRUE(Exists("Images/later.s16"));
}

// The agent's slot names the genome, which is why the loaded world wants the file back. It is
// looked for in the Basement of another world as well as in the world's own Attic.
TEST_F(WorldFolders, GiveGenomesBackToWhoeverStillHasThem) {
    game.Write("Genetics/001-fern.gen", "genes");
    AddAgent({2, 1, 1}).GetGenomeSlots().Set(1, "001-fern");
    ASSERT_TRUE(theWorld->Save());
    for (const char* const folder : {"Pond/Basement", "Meadow/Attic"}) {
        const std::string place = std::string("My Worlds/") + folder;
        std::filesystem::create_directories(place);
        // The file is moved, not copied, so whatever the check below reads was put there by Load.
        // The second round starts from the file that the first one brought back.
        std::filesystem::rename("Genetics/001-fern.gen", place + "/001-fern.gen");
        ASSERT_TRUE(Load()) << loadError;
        EXPECT_EQ(platform::ReadWholeFile("Genetics/001-fern.gen"), "genes") << folder;
    }
}

// Whatever other worlds and packages put in its place.
TEST_F(WorldFolders, KeepTheGenomesOfTheirCreatures) {
    // GenomeFilePath needs the name of the current world to find that world's own copy. The
    // function asks theWorld at each call, so it stays right when Load replaces the object.
    DirectoryManager::SetCurrentWorldName([] { return theWorld->name; });
    const std::string name = "001-fern.gen", genome = "Genetics/" + name, kept = "My Worlds/Meadow/Belongings/" + name;
    const auto read = [] { return platform::ReadWholeFile(GenomeFilePath("001-fern")); };
    game.Write(genome, "genes");
    GenomeSlots& slots = AddAgent({2, 1, 1}).GetGenomeSlots();
    slots.Set(1, "001-fern");
    ASSERT_TRUE(theWorld->Save());
    // From here on the shared folder holds other genes under the same name, and reading through
    // GenomeFilePath must still give those in Belongings.
    platform::WriteWholeFile(genome, "poison");
    EXPECT_EQ(read(), "genes");
    // As when the agent is copied.
    theWorld->RecordCreatedFile(GetGenomeFile("001-fern"));
    // Genetics holds the poison at this moment. A save that simply copied the recorded file again
    // would overwrite the good genes in Belongings.
    ASSERT_TRUE(theWorld->Save());
    EXPECT_EQ(platform::ReadWholeFile(kept), "genes");
    // One that came in while another world had the same.
    game.Write("My Worlds/Meadow/Genetics/" + name, "genes");
    // Without the copy in Belongings only the world's own Genetics folder has the right genes.
    // They must be read from there, and no second copy is made by saving.
    std::filesystem::remove(kept);
    SaveAndLoad();
    EXPECT_EQ(read(), "genes");
    EXPECT_FALSE(Exists(kept));
    std::filesystem::remove_all("My Worlds/Meadow/Genetics");
    game.Write(kept, "genes");

    // The agent is looked up anew because slots belonged to a world that SaveAndLoad has replaced.
    // With the slot cleared nobody needs the genes, and after two rounds the world's own copy lies
    // in the Attic, while the file in the shared folder is left alone.
    GetAgentManager().FindAgentByMoniker("001-fern").AsAgent().GetGenomeSlots().Clear(1);
    SaveAndLoad();
    SaveAndLoad();
    EXPECT_EQ(platform::ReadWholeFile(genome), "poison") << "it may be all that another world has";
    EXPECT_EQ(platform::ReadWholeFile("My Worlds/Meadow/Attic/" + name), "genes");
    EXPECT_FALSE(Exists(kept));
}

// The event gives no extension, so a photograph of either format has to be found, here in the
// attic of another world.
TEST_F(WorldFolders, GivePhotographsBackToWhoeverStillShowsThem) {
    LifeEvent birthday{};
    birthday.photo = "birthday";
    theWorld->GetHistories().GetHistory("001-fern").events.push_back(birthday);
    ASSERT_TRUE(theWorld->Save());
    for (const char* const photo : {"birthday.s16", "birthday.s32"}) {
        game.Write(std::string("My Worlds/Pond/Attic/") + photo, "smile");
        ASSERT_TRUE(Load()) << loadError;
        EXPECT_EQ(platform::ReadWholeFile(std::string("Images/") + photo), "smile");
        // Both places are cleared, whether Load moved the file or copied it, so that the first
        // photograph cannot serve the second round.
        for (const char* const folder : {"Images/", "My Worlds/Pond/Attic/"})
            platform::DeleteFile(folder + std::string(photo));
    }
}

// Players copy them, put them back and give them away.
TEST_F(WorldFolders, HoldAllThatTheirWorldsNeed) {
    game.Write("Genetics/001-fern.gen", "genes");
    AddAgent({2, 1, 1}).GetGenomeSlots().Set(1, "001-fern");
    TakePhoto("birthday.s16");
    LifeEvent birthday{};
    birthday.photo = "birthday";
    theWorld->GetHistories().GetHistory("001-fern").events.push_back(birthday);
    const std::string picture = MakeSpriteFile(1, {MakePlainImage(2, {1, 2})});
    game.Write("Images/frame.s16", picture);
    theWorld->RecordCreatedFile(FilePath("frame.s16", ImagesDirectory));
    // The agent shows the image, which gives the world a second reason to need a picture, besides
    // the one named in a life event.
    ASSERT_TRUE(GetAgentManager().CreateSimpleAgent({2, 1, 2}, {"frame", 1, 0, 0}).IsValid());
    ASSERT_TRUE(theWorld->Save());
    // The same name, another picture.
    game.Write("Images/birthday.s16", "smile");
    // Recording it again makes the next save take the new content. For a photograph the later
    // picture counts, so the check at the end expects the smile and not what TakePhoto wrote.
    theWorld->RecordCreatedFile(FilePath("birthday.s16", ImagesDirectory));
    ASSERT_TRUE(theWorld->Save());

    // In the game of somebody else, who has nothing of all that.
    theWorld.reset();
    std::filesystem::copy("My Worlds/Meadow", "My Worlds/Gift", std::filesystem::copy_options::recursive);
    // Meadow goes as well, so that none of its folders can help out. Whatever turns up in Genetics
    // and Images after this was carried by the copied folder alone.
    for (const char* const folder : {"My Worlds/Meadow", "Genetics", "Images"}) std::filesystem::remove_all(folder);
    for (const char* const folder : {"Genetics", "Images"}) std::filesystem::create_directory(folder);
    ASSERT_TRUE(Load("Gift")) << loadError;
    EXPECT_EQ(platform::ReadWholeFile("Genetics/001-fern.gen"), "genes");
    EXPECT_EQ(platform::ReadWholeFile("Images/birthday.s16"), "smile");
    EXPECT_EQ(platform::ReadWholeFile("Images/frame.s16"), picture);
    EXPECT_TRUE(IsFreeForScripts("birthday"));
}

// Once a genome has gone to the attic, the saved list may still name it. The same file coming back
// from elsewhere must not be taken away on the strength of that old entry.
TEST_F(WorldFolders, TakeNothingThatAnotherWorldHasBroughtBack) {
    const FilePath genome("001-fern.gen", GeneticsDirectory);
    // Marks the genome and goes through the two rounds that it takes to move it. Each call writes
    // the file first, so it can be repeated.
    const auto giveUp = [&] {
        game.Write("Genetics/001-fern.gen", "genes");
        theWorld->MarkFileForAttic(genome);
        SaveAndLoad();
        SaveAndLoad();
        EXPECT_FALSE(genome.Exists());
        EXPECT_TRUE(IsIn("Attic", "001-fern.gen"));
    };
    giveUp();
    // The world was not saved since: its list is still the same.
    game.Write("Genetics/001-fern.gen", "genes");
    ASSERT_TRUE(Load());
    EXPECT_TRUE(genome.Exists());
    // A new mark has to work again, although a genome of this name has been in the attic before.
    giveUp();
}

// An earlier program has saved a world that counts on the attic of another one.
TEST_F(WorldFolders, LeaveNothingToBeMissedWhenTheyAreDeleted) {
    game.Write("Genetics/001-fern.gen", "genes");
    AddAgent({2, 1, 1}).GetGenomeSlots().Set(1, "001-fern");
    ASSERT_TRUE(theWorld->Save());
    // Worlds saved by an earlier program have no copies of their own, so the genome can only come
    // from where the other world put it.
    std::filesystem::remove_all("My Worlds/Meadow/Belongings");
    // The first round renames the archive to its own name and changes nothing; the second gives it
    // the old name. Deleting Pond must see the need for the genome in both cases.
    for (const std::string archive : {GetWorldArchiveName(), oldArchive}) {
        const std::string present = std::string("My Worlds/Meadow/") + GetWorldArchiveName();
        std::filesystem::rename(present, "My Worlds/Meadow/" + archive);
        std::filesystem::create_directories("My Worlds/Pond/Attic");
        std::filesystem::rename("Genetics/001-fern.gen", "My Worlds/Pond/Attic/001-fern.gen");
        EXPECT_TRUE(World::Delete("Pond"));
        EXPECT_FALSE(Exists("My Worlds/Pond"));
        ASSERT_TRUE(Load());
        EXPECT_EQ(platform::ReadWholeFile("Genetics/001-fern.gen"), "genes") << archive;
        // Clears what the first round may have left there, so that the second has to rely on Pond
        // being deleted properly.
        std::filesystem::remove_all("My Worlds/Meadow/Attic");
    }
}

// A creature has moved to Pond, where an earlier program has saved it. Its genes are nowhere else, and the player may
// delete the folder of this world.
TEST_F(WorldFolders, LeaveGenomesToWorldsThatKeepNone) {
    // Pond has an archive but no Belongings, so it may depend on the shared Genetics folder.
    // Meadow then puts copies into its own Attic and Basement and leaves the originals in place.
    const FilePath genome("001-fern.gen", GeneticsDirectory), newGenome("001-clay.gen", GeneticsDirectory);
    for (const std::string archive : {GetWorldArchiveName(), oldArchive}) {
        game.Write("My Worlds/Pond/" + archive);
        game.Write("Genetics/001-fern.gen", "genes");
        theWorld->MarkFileForAttic(genome);
        SaveAndLoad();
        // The second save after the mark. The single Load below then deals with both files at
        // once: the marked one goes to the Attic, the one recorded after this save to the
        // Basement.
        ASSERT_TRUE(theWorld->Save());
        game.Write("Genetics/001-clay.gen", "genes");
        theWorld->RecordCreatedFile(newGenome);
        // This one may have come from there, too.
        std::filesystem::remove_all("My Worlds/Meadow/Belongings");
        ASSERT_TRUE(Load());
        EXPECT_FALSE(Exists("My Worlds/Meadow/Belongings")) << "it has none as long as it is not saved";
        EXPECT_TRUE(IsIn("Attic", "001-fern.gen"));
        EXPECT_TRUE(IsIn("Basement", "001-clay.gen"));
        // Found here as well as in Meadow's folders, so they were copied and not moved.
        for (const FilePath& file : {genome, newGenome}) EXPECT_TRUE(file.Exists()) << archive;
        // The next round must show that an archive with the other name is enough by itself.
        std::filesystem::remove("My Worlds/Pond/" + archive);
    }
}

// The file is recorded and not saved, which would send a photograph to the Basement. With
// NoDirectory it lies outside the folders for such files, so Load must leave it alone.
TEST_F(WorldFolders, TakeNoNamesThatLeadElsewhere) {
    game.Write("victim.s16");
    theWorld->RecordCreatedFile(FilePath("victim.s16", NoDirectory));
    ASSERT_TRUE(Load()) << loadError;
    EXPECT_TRUE(Exists("victim.s16"));
}

TEST_F(WorldFolders, GiveCreaturesFromThePorchBack) {
    // One file for each case: new is given back, copied already lies in the export folder and must
    // not be doubled, excluded is not given back, and the warp file goes to the inbox instead.
    for (const char* name : {"new.creature", "copied.creature", "excluded.creature", "friend.warp"})
        game.Write(std::string("My Worlds/Meadow/Porch/") + name, "from the porch");
    game.Write("My Worlds/Meadow/Porch/letter.txt");
    const std::string exported = DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory);
    game.Write(exported + "copied.creature", "from the porch");
    // Has to come before the save, because the next Load replaces the world that was told.
    theWorld->ExcludeFromPorch("excluded.creature");
    SaveAndLoad();
    std::vector<std::string> back;
    ListFilesInDirectory(exported, back, "*");
    EXPECT_THAT(back, ElementsAre("copied.creature", "new.creature"));
    EXPECT_TRUE(Exists(GetWarpInDirectory() + "friend.warp"));
    std::vector<std::string> left;
    ListFilesInDirectory("My Worlds/Meadow/Porch/", left, "*");
    EXPECT_THAT(left, ElementsAre("letter.txt"));

    // What cannot be taken over stays where it is.
    game.Write("My Worlds/Meadow/Porch/waiting.creature");
    std::filesystem::remove_all(exported);
    ASSERT_TRUE(Load());
    EXPECT_TRUE(IsIn("Porch", "waiting.creature"));
}

// Players get them from one another, and many are called the same.
TEST_F(WorldFolders, GiveEveryCreatureOfANameBack) {
    const std::string exported = DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory);
    const std::string path = exported + "friend.creature";
    // All three arrive under one path, so each must get a name of its own in the porch or the
    // later ones would overwrite the earlier.
    for (const char* const guest : {"Rose", "Tim", "Rose"}) {
        game.Write(path, guest);
        ASSERT_NE(theWorld->MoveToPorch(path), "");
    }
    game.Write(exported + "Friend.creature", "Ann");
    game.Write(exported + "2 friend.creature", "Tim");
    ASSERT_TRUE(Load()) << loadError;
    std::vector<std::string> files, guests;
    ListFilesInDirectory(exported, files, "*");
    for (const std::string& file : files) guests.push_back(*platform::ReadWholeFile(exported + file));
    // Three guests from the porch and two files in the folder make five, but Tim already lies
    // there as 2 friend.creature, which leaves four. Rose was handed in twice and comes back
    // twice.
    EXPECT_THAT(guests, UnorderedElementsAre("Ann", "Rose", "Rose", "Tim"));
    // Friend.creature differs only in letter case from the path the guests came from. Ann must
    // still be found under it, so no guest was put in her place.
    EXPECT_EQ(platform::ReadWholeFile(path), "Ann");
}

TEST_F(WorldFolders, DoNotMistakeOneForAnotherThatHasLeft) {
    const std::string exported = DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory) + "fern.creature";
    const std::string arrived = GetWarpInDirectory() + "fern.creature";
    game.Write(arrived);
    // WelcomeGuest takes the name that MoveToPorch chose, not that of the original file. The guest
    // is then forgotten and the world saved, so this first file is settled.
    theWorld->WelcomeGuest(theWorld->MoveToPorch(arrived), "001-fern");
    theWorld->ForgetGuest("001-fern");
    ASSERT_TRUE(theWorld->Save());
    game.Write(exported);
    // Same file name, but moved after the save. If it were taken for the first one, which the
    // saved world has dealt with, Load would not give it back and the creature would be lost.
    ASSERT_NE(theWorld->MoveToPorch(exported), "");
    ASSERT_TRUE(Load()) << loadError;
    EXPECT_TRUE(Exists(exported));
}

// Nobody has logged in yet when the game starts again.
TEST_F(WorldFolders, GivePackagesBackToWhereTheyLay) {
    App::SetUpPrayDirectories();
    const std::string inbox = GetWarpInDirectory();
    std::string inboxOfAnna = inbox;
    // None stands in the path where the name of the user belongs. Were it not found there, replace
    // would throw and end the test at once.
    inboxOfAnna.replace(inbox.find("None"), 4, "anna");
    // Four of the five are called fern, and two even have the same full name in different inboxes,
    // so the name alone cannot tell where a package has to go back to.
    const std::string packages[] = {DirectoryManager::GetMainDirectory(ResourceFilesDirectory) + "family.agents",
                                    DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory) + "fern.creature",
                                    inbox + "fern.warp", inboxOfAnna + "fern.warp", inboxOfAnna + "fern.creature"};
    for (const std::string& package : packages) {
        game.Write(package, "PRAY");
        EXPECT_NE(theWorld->MoveToPorch(package), "");
        EXPECT_FALSE(Exists(package));
    }
    ASSERT_TRUE(Load()) << loadError;
    for (const std::string& package : packages) EXPECT_TRUE(Exists(package)) << package;
    // Once the world is saved with its guests, there is nothing to give back.
    for (const std::string& package : packages) theWorld->WelcomeGuest(theWorld->MoveToPorch(package), "001-fern");
    // Now that each package has been welcomed and the world saved, giving one back would leave the
    // creature both in the world and in the folder.
    SaveAndLoad();
    for (const std::string& package : packages) EXPECT_FALSE(Exists(package));
    // A list from a stranger may name a folder whose scripts fill every world.
    const std::string script = "./Bootstrap/Warp In/frog.zlk";
    game.Write(script, "kill pntr");
    // MoveToPorch takes the script like any other file; the refusal comes when Load decides what
    // to give back.
    EXPECT_NE(theWorld->MoveToPorch(script), "");
    ASSERT_TRUE(Load()) << loadError;
    EXPECT_FALSE(Exists(script));
    // A world from a stranger may have packed a folder under that name, with anything in it.
    game.Write(packages[0], "PRAY");
    const std::string inPorch = "My Worlds/Meadow/Porch/" + theWorld->MoveToPorch(packages[0]);
    std::filesystem::remove(inPorch);
    // Writing a file below that name turns it into a folder. Load has to go on without it and put
    // nothing in the package's old place.
    game.Write(inPorch + "/anything");
    ASSERT_TRUE(Load()) << loadError;
    EXPECT_FALSE(Exists(packages[0]));
    // Undoes SetUpPrayDirectories, so that the manager does not go on searching these folders
    // after the test.
    GetPrayManager().resourceDirectories.clear();
    GetPrayManager().Refresh();
}

// A list from a stranger may name settings, where a game lacks the folder for exports.
TEST_F(WorldFolders, GiveNothingBackBesideTheSettings) {
    // With a dot as the export folder, exported files would lie right among the settings of the
    // game.
    game.Set(MachineConfig(), "Exported Vivizadav Directory", ".");
    DirectoryManager::ReadFromConfigurationFiles();
    App::SetUpPrayDirectories();
    const std::string exported = DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory);
    for (const char* const name : {"server.cfg", "fern.creature"}) {
        game.Write(exported + name);
        EXPECT_NE(theWorld->MoveToPorch(exported + name), "");
    }
    ASSERT_TRUE(Load()) << loadError;
    EXPECT_FALSE(Exists("server.cfg"));
    // The creature is still given back, but to a folder of its own rather than to the configured
    // one.
    EXPECT_TRUE(Exists("My Vivizadav/fern.creature"));
    GetPrayManager().resourceDirectories.clear();
    GetPrayManager().Refresh();
}

namespace {

class Bootstrap : public WorldTest {
  protected:
    // WorldTest has read the configuration before this runs, so it is read again once the second
    // bootstrap directory is set.
    Bootstrap() {
        game.Set(MachineConfig(), "Auxiliary 1 Bootstrap Directory", "Other Bootstrap/");
        AddFolder("Bootstrap/000 Switcher", 0);
        AddFolder("Bootstrap/001 Base", 1);
        AddFolder("Bootstrap/003 Tools", 3);
        AddFolder("Other Bootstrap/004 Guests", 4);
        DirectoryManager::ReadFromConfigurationFiles();
    }
    // Its install script notes the number, its event script is that of all folders.
    void AddFolder(const std::string& path, int32_t number) {
        // For number 4 the file notes 4 when it is run and installs an event script that puts out
        // "4". The classifier is the same in all folders, so the folder installed last wins.
        const std::string digits = std::to_string(number);
        game.Write(path + "/script.zlk",
                   "testnote " + digits + "\nendm\nscrp 2 1 1 1\nouts \"" + digits + "\"\nendm\n");
    }
    // What the install scripts note.
    std::vector<int32_t> Fill(const std::string& world) {
        // Only what this Load runs is returned. The save afterwards lets the next Load of the same
        // world know which folders it has had.
        notes.clear();
        EXPECT_TRUE(Load(world)) << loadError;
        EXPECT_TRUE(theWorld->Save());
        return notes;
    }
    // The folder whose event script holds.
    static std::string GetLast() {
        const MacroScript* const script = theWorld->GetScriptorium().FindExactScript({2, 1, 1, 1});
        // An empty text means that no folder has installed the script.
        return script ? script->GetDebugInfo()->source : "";
    }
};

}  // namespace

TEST_F(Bootstrap, FillsEachWorldOnce) {
    // Folder 0 is left out, as the switcher belongs to the Startup world.
    EXPECT_THAT(Fill("New"), ElementsAre(1, 3, 4));
    EXPECT_THAT(Fill("New"), IsEmpty());
    EXPECT_THAT(Fill("Another"), ElementsAre(1, 3, 4));
    // The scripts of later folders stay in force, but their agents are not made again.
    AddFolder("Bootstrap/002 Extra", 2);
    EXPECT_THAT(Fill("New"), ElementsAre(2));
    EXPECT_EQ(GetLast(), "outs \"4\" ");
}

TEST_F(Bootstrap, KnowsItsFoldersInAnyLetterCase) {
    const auto rename = [](const char* from, const char* to) {
        std::filesystem::rename(std::string("Bootstrap/") + from, std::string("Bootstrap/") + to);
    };
    // A letter outside ASCII, to make sure that its upper and lower case are matched, too.
    AddFolder("Bootstrap/005 Äpfel", 5);
    EXPECT_THAT(Fill("New"), ElementsAre(1, 3, 4, 5));
    rename("000 Switcher", "000 switcher");
    rename("001 Base", "001 BASE");
    rename("005 Äpfel", "005 äpfel");
    EXPECT_THAT(Fill("New"), IsEmpty());
    // The folder that another game has, too, is still one.
    AddFolder("Other Bootstrap/001 base", 1);
    // Now 001 BASE and 001 base lie in two directories and count as one folder, so a world that
    // had the first gets nothing, and a new one notes 1 just once.
    EXPECT_THAT(Fill("New"), IsEmpty());
    EXPECT_THAT(Fill("Another"), ElementsAre(1, 3, 4, 5));
    // These can lie side by side here.
    AddFolder("Bootstrap/003 tools", 6);
    // Within one directory names that differ only in case are two folders, so both 3 and 6 appear.
    // The order follows the names across both directories: 004 comes from the other one and still
    // stands before 005.
    EXPECT_THAT(Fill("A third"), ElementsAre(1, 3, 6, 4, 5));
}

TEST_F(Bootstrap, LeavesOutWhatIsSwitchedOffForTheWorld) {
    // A file named like the game variable sets it for this world alone: 1 leaves out the first
    // auxiliary directory and with it folder 4. A world without the file gets one that says 0.
    game.Write("My Worlds/New/engine_no_auxiliary_bootstrap_1", "1");
    EXPECT_THAT(Fill("New"), ElementsAre(1, 3));
    EXPECT_THAT(Fill("Another"), ElementsAre(1, 3, 4));
    EXPECT_EQ(platform::ReadWholeFile("My Worlds/Another/engine_no_auxiliary_bootstrap_1"), "0");
}

TEST_F(Bootstrap, RunsAScriptOfTheWorldOnce) {
    game.Write("My Worlds/New/magic.zlk", "testnote 100");
    EXPECT_THAT(Fill("New"), ElementsAre(1, 3, 4, 100));
    EXPECT_FALSE(Exists("My Worlds/New/magic.zlk"));
    // The world has been filled already, so only its new script runs. The first one was deleted
    // after its run, or it would be noted here again.
    game.Write("My Worlds/New/magic.zlk", "testnote 101");
    EXPECT_THAT(Fill("New"), ElementsAre(101));
}

TEST_F(Bootstrap, StartsWithTheSwitcherAlone) {
    EXPECT_THAT(Fill("Startup"), ElementsAre(0));
    std::filesystem::remove_all("Bootstrap/000 Switcher");
    // Without this the world would count as filled. Now it starts afresh and, with no switcher
    // folder left, runs start.zlk.
    std::filesystem::remove_all("My Worlds/Startup");
    game.Write("Bootstrap/start.zlk", "testnote 7");
    EXPECT_THAT(Fill("Startup"), ElementsAre(7));
}

TEST_F(WorldFolders, AreListedWithTheirPasswords) {
    for (const char* name : {"Startup", "startup", ".hidden", "Pond"})
        std::filesystem::create_directory("My Worlds/" + std::string(name));
    theWorld->password = "sesame";
    ASSERT_TRUE(theWorld->Save());
    // Startup in either letter case and the hidden folder are not counted, which leaves Meadow and
    // Pond.
    EXPECT_EQ(theWorld->ListWorlds(), 2);
    EXPECT_THAT(theWorld->worldNames, ElementsAre("Meadow", "Pond"));
    MakeWorld();
    // The new world has not been told the password, so it comes from the saved archive. Pond has
    // no archive and index 2 is past the end of the list; both give an empty text.
    EXPECT_EQ(theWorld->GetPassword(0), "sesame");
    EXPECT_EQ(theWorld->GetPassword(1), "");
    EXPECT_EQ(theWorld->GetPassword(2), "");
    EXPECT_EQ(std::filesystem::status(archive).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
}
