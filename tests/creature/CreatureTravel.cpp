/*
 * Sends creatures out of the world as package files and takes them in again, checking that nothing
 * is lost, doubled or overwritten on the way. The fixture makes one creature; Export and Import
 * run the script commands and return what these print, with "0" for plain success, while GetFiles,
 * GetPackage and Describe show what became of the files and the creature. An import hands over the
 * new creature through the event callback, which a test sets beforehand if it wants to go on with
 * it. Many tests change the world in between, or spoil the package, the creature or the disk.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "agents/AgentTransfer.h"
#include "common/ConfigFile.h"
#include "common/Dialect.h"
#include "common/pray/PrayManager.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/CreatureExport.h"
#include "creature/CreatureFile.h"
#include "creature/CreatureImport.h"
#include "creature/genome/Moniker.h"
#include "creature/language/LinguisticFaculty.h"
#include "platform/Files.h"
#include "tests/creature/CreatureTest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Creatures with all the genes of a meadling.
class CreatureTravel : public CreatureTest {
  protected:
    // The order matters: the meadling's genetics file has to be installed before a creature can be
    // made from it, and only then is there a moniker.
    CreatureTravel() {
        App::SetUpPrayDirectories();
        GetPrayManager().SetFileExtensions({"creature", "lxcreature", "warp"});
        InstallMeadlings();
        AddRoom();
        creature = AddCreature(Genome::Female, "meadling");
        moniker = GetMoniker(creature);
        // So that there are no hyphens to be seen in the name of the file.
        GetHistory(moniker).name = "An-na";
    }
    // The manager outlives the fixture, so it has to forget this test's directories and packages
    // before the next one starts.
    ~CreatureTravel() override {
        GetPrayManager().resourceDirectories.clear();
        GetPrayManager().Refresh();
    }

    std::string Export(const std::string& word = "expo", const std::string& type = "EXPC") {
        return Ask(creature, "outv pray " + word + " \"" + type + "\"");
    }
    // The creature is the target afterwards.
    std::string Import(const std::string& keepsFile = "0") {
        // The 1 asks for the import itself, where a 0 asks only for an answer. keepsFile decides
        // whether the package stays, and testevent runs the callback while targ is the new
        // creature.
        return RunThrough("outv pray impo \"" + moniker + "\" 1 " + keepsFile + " testevent 0");
    }
    std::vector<std::string> GetFiles(const std::string& directory) const {
        std::vector<std::string> names;
        ListFilesInDirectory(directory, names, "*");
        return names;
    }
    // Gives an empty path unless there is exactly one file, so a package too many shows up as a
    // failed comparison.
    std::string GetPackage() const {
        const std::vector<std::string> files = GetFiles(exports);
        return files.size() == 1 ? exports + files[0] : "";
    }
    // All that an archive keeps of it, but for its number in the world.
    static std::string Describe(const AgentHandle& described) {
        // The number is 1 only while the archive is written. With their own numbers, a creature
        // and its equal from a package would differ in their bytes.
        const uint32_t id = std::exchange(described.AsAgent().uniqueId, 1);
        std::string bytes = WriteAgent(described, QuillarksArchive::CloneAlone);
        described.AsAgent().uniqueId = id;
        return bytes;
    }

    const std::string exports = DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory);
    AgentHandle creature;
    std::string moniker;
};

}  // namespace

TEST_F(CreatureTravel, BringsCreaturesBackWhole) {
    Creature& before = creature.AsCreature();
    before.GetBiochemistry().SetConcentration(148, 0.5f);
    before.GetLinguisticFaculty().LearnWord(LinguisticFaculty::Noun, 3, "ball", true);
    // Variables whose names begin with "Pray Extra " are meant for tags, which keep the full name.
    // The total of 15 tags below settles what becomes of the list and of the variable with nothing
    // after the prefix.
    before.namedVariables[ZELKVar("Pray Extra tune")] = ZELKVar("merry");
    before.namedVariables[ZELKVar("Pray Extra list")] = ZELKVar(ZELKVar::List());
    before.namedVariables[ZELKVar("Pray Extra ")] = ZELKVar(1);
    for (int tick = 0; tick < 40; ++tick) before.Update();
    const std::string description = Describe(creature);
    const std::string genes = *platform::ReadWholeFile("Genetics/" + moniker + ".gen");

    EXPECT_EQ(Export(), "0");
    EXPECT_FALSE(creature.IsValid());
    EXPECT_EQ(theWorld->GetHistories().OutOfWorldStatus(moniker), CreatureHistories::Exported);
    std::string fileName = "An_na_" + moniker + ".lxcreature";
    std::ranges::replace(fileName, '-', '_');
    EXPECT_THAT(GetFiles(exports), ElementsAre(fileName));
    const StringIntGroup tags = GetPrayManager().GetTags(moniker);
    EXPECT_EQ(tags.integerTags.at("Genus"), 1);
    EXPECT_EQ(tags.integerTags.at("Pregnancy Status"), 0);
    EXPECT_EQ(tags.stringTags.at("Creature Name"), "An-na");
    EXPECT_EQ(tags.stringTags.at("Head Gallery"), "door");
    EXPECT_EQ(tags.stringTags.at("Pray Extra tune"), "merry");
    EXPECT_EQ(tags.stringTags.size() + tags.integerTags.size(), 15u);

    const std::string question = "outv pray impo \"" + moniker + "\" 0 1 doif targ eq null outs \"n\" endi";
    // With 0 the answer is only that it could be done: targ stays null, and the package remains
    // for the real import.
    EXPECT_EQ(RunThrough(question), "0n");
    AgentHandle back;
    event = [&](ZELKMachine& machine) { back = machine.targ; };
    EXPECT_EQ(Import(), "0");
    ASSERT_TRUE(back.IsCreature());
    EXPECT_EQ(GetMoniker(back), moniker);
    EXPECT_EQ(Describe(back), description);
    EXPECT_EQ(platform::ReadWholeFile("Genetics/" + moniker + ".gen"), genes);
    EXPECT_THAT(GetEvents(moniker), ElementsAre(LifeEvent::Engineered, LifeEvent::Exported, LifeEvent::Imported));
    // As it is not kept, the package moves from the exports to the porch of the world that took
    // the creature in.
    EXPECT_THAT(GetFiles(exports), ElementsAre());
    EXPECT_THAT(GetFiles("My Worlds/Meadow/Porch/"), ElementsAre(fileName));
}

TEST_F(CreatureTravel, BringsBodiesBack) {
    event = [&](ZELKMachine& machine) { creature = machine.targ; };
    CheckSimple({{"gene load targ 1 \"meadling\" new: crea 4 targ 1 2 1 mvsf 1300 1990 testevent 0", ""}});
    ASSERT_TRUE(creature.IsSkeletalCreature());
    moniker = GetMoniker(creature);
    creature.AsSkeletalCreature().DressAllParts(1, 0);
    creature.AsSkeletalCreature().SetPartVariant(2, 0, true);
    creature.AsAgent().Hide();
    for (int tick = 0; tick < 20; ++tick) creature.AsAgent().Update();
    EXPECT_EQ(Export(), "0");
    EXPECT_NE(GetPrayManager().GetTags(moniker).stringTags.at("Head Gallery"), "");

    event = [&](ZELKMachine& machine) { creature = machine.targ; };
    EXPECT_EQ(Import(), "0");
    ASSERT_TRUE(creature.IsSkeletalCreature());
    SkeletalCreature& back = creature.AsSkeletalCreature();
    EXPECT_TRUE(back.IsGrown());
    // It was hidden when it left but comes back shown. It has no place yet; the mvsf below gives
    // it one before it is updated.
    EXPECT_TRUE(back.IsShown());
    EXPECT_TRUE(back.unplaced);
    EXPECT_EQ(back.GetPartClothing(1, 0), 1);
    EXPECT_EQ(back.GetPartVariant(0), 2);
    EXPECT_EQ(Ask(creature, "mvsf 1300 1990"), "");
    for (int tick = 0; tick < 20; ++tick) back.Update();
    EXPECT_TRUE(creature.IsValid());
}

TEST_F(CreatureTravel, ClonesWhoIsStillThere) {
    EXPECT_EQ(Export("expv"), "0");
    const std::string package = *platform::ReadWholeFile(GetPackage());
    AgentHandle back;
    event = [&](ZELKMachine& machine) { back = machine.targ; };
    // After the export nobody in the world has this moniker, so the first import brings the
    // creature itself. The second meets it there and makes a clone, with a new moniker and a
    // history that begins with its cloning.
    EXPECT_EQ(Import("1"), "0");
    const AgentHandle original = back;
    EXPECT_EQ(Import("1"), "1");
    ASSERT_TRUE(back.IsCreature());
    EXPECT_NE(GetMoniker(back), moniker);
    EXPECT_EQ(GetMoniker(original), moniker);
    EXPECT_THAT(GetEvents(GetMoniker(back)), ElementsAre(LifeEvent::Cloned));
    EXPECT_EQ(GetHistory(GetMoniker(back)).sex, Genome::Female);
    EXPECT_TRUE(Exists("Genetics/" + GetMoniker(back) + ".gen"));
    EXPECT_TRUE(Exists("Genetics/" + moniker + ".gen"));
    EXPECT_EQ(platform::ReadWholeFile(GetPackage()), package);

    GetAgentManager().KillAgent(original);
    theWorld->GetHistories().PurgeHistory(moniker);
    // With the creature and its history gone, only this variable is left to ask for a clone.
    theWorld->gameVariables.Get("engine_clone_upon_import").SetInteger(1);
    EXPECT_EQ(Import("1"), "1");
}

// Whatever they are called by now. Else they would come back from there beside themselves.
TEST_F(CreatureTravel, LeavesNothingInThePorchOfThoseWhoLeaveAgain) {
    // The first round brings the creature itself back, the second a clone with another moniker.
    // The new name Bea changes the file name of the next export, so the old file in the porch
    // cannot be found by that name.
    for (const int32_t asClone : {0, 1}) {
        ASSERT_EQ(Export(), "0");
        event = [&](ZELKMachine& machine) { creature = machine.targ; };
        theWorld->gameVariables.Get("engine_clone_upon_import").SetInteger(asClone);
        ASSERT_EQ(Import(), std::to_string(asClone));
        EXPECT_THAT(GetFiles("My Worlds/Meadow/Porch/"), SizeIs(1));
        moniker = GetMoniker(creature);
        GetHistory(moniker).name = "Bea";
    }
    ASSERT_EQ(Export(), "0");
    EXPECT_THAT(GetFiles("My Worlds/Meadow/Porch/"), IsEmpty());
    EXPECT_THAT(GetFiles(exports), SizeIs(1));
}

// A friend has brought it meanwhile.
TEST_F(CreatureTravel, WritesIntoNoPackageThatHoldsTheCreature) {
    ASSERT_EQ(Export(), "0");
    const std::string path = GetPackage();
    const std::string package = *platform::ReadWholeFile(path);
    event = [&](ZELKMachine& machine) { creature = machine.targ; };
    ASSERT_EQ(Import(), "0");
    // The import has moved the package to the porch; this puts a copy back at the path where the
    // next export would write.
    game.Write(path, package);
    EXPECT_EQ(Export(), "1");
    EXPECT_TRUE(creature.IsValid());
    EXPECT_EQ(platform::ReadWholeFile(path), package);
}

TEST_F(CreatureTravel, TakesNoGenomeOfAnotherWorldAfterAFailure) {
    ASSERT_EQ(Export(), "0");
    const std::string package = GetPackage();
    MakeWorld();
    theWorld->name = "Other";
    // The disk refuses to take it.
    game.Write("My Worlds/Other/Genetics", "in the way");
    // A file in the place of the directory keeps the genome from being written. The package has to
    // outlive that, as the creature itself is nowhere else.
    EXPECT_EQ(Import(), "4");
    EXPECT_EQ(GetPackage(), package);
    platform::DeleteFile("My Worlds/Other/Genetics");
    EXPECT_EQ(Import(), "0");
    EXPECT_TRUE(Exists("My Worlds/Other/Genetics/" + moniker + ".gen"));
}

// The player has changed its genes meanwhile. An earlier program has saved another world, for which files stay.
TEST_F(CreatureTravel, BringsItselfAgainAfterAVisitThatWasNotSaved) {
    game.Write("My Worlds/Old/" + std::string(GetWorldArchiveName()));
    ASSERT_EQ(Export(), "0");
    MakeWorld();
    theWorld->name = "Other";
    ASSERT_TRUE(theWorld->Save());
    game.Write("My Worlds/Other/Genetics/" + moniker + ".gen", "other genes");
    // Recorded after the save, the file belongs to a visit that loading undoes: it goes to the
    // basement and no longer stands in the way of the genome in the package.
    theWorld->RecordCreatedFile(GetGenomeFile(moniker));
    ASSERT_TRUE(Load("Other")) << loadError;
    EXPECT_TRUE(Exists("My Worlds/Other/Basement/" + moniker + ".gen"));
    EXPECT_EQ(Import(), "0");
}

TEST_F(CreatureTravel, TakesChildrenAndPhotographsAlong) {
    GenomeSlots& slots = creature.AsAgent().GetGenomeSlots();
    // Crossing the genome with itself fills slot 1 with a child, which is what makes her count as
    // pregnant.
    slots.Cross(1, slots, 0, slots, 0, 0, 0, 0, 0, true);
    const std::string child = slots.Get(1);
    GetHistory(moniker).events[0].photo = "smile";
    game.Write("Images/smile.s16", "a picture");
    EXPECT_EQ(Export(), "0");
    EXPECT_EQ(GetPrayManager().GetTags(moniker).integerTags.at("Pregnancy Status"), 1);
    EXPECT_EQ(GetPrayManager().CheckChunk(child + ".genetics"), PrayManager::StoredCompressed);

    // In another world, which knows nothing of her.
    MakeWorld();
    theWorld->name = "Other";
    platform::MakeDirectory("My Worlds/Other");
    for (const std::string& file :
         {std::string("Images/smile.s16"), "Genetics/" + moniker + ".gen", "Genetics/" + child + ".gen"})
        platform::DeleteFile(file);
    EXPECT_EQ(Import(), "0");
    EXPECT_EQ(platform::ReadWholeFile("My Worlds/Other/Images/smile.s16"), "a picture");
    EXPECT_TRUE(Exists("Genetics/" + child + ".gen"));
    // The child's moniker leads to the mother, as she carries its genome in a slot again.
    EXPECT_EQ(GetAgentManager().FindAgentByMoniker(child), GetAgentManager().FindCreatureByMoniker(moniker));
    EXPECT_EQ(GetEvents(child).back(), LifeEvent::Imported);
}

// Scripts choose the names, and those of a friend's game choose the same ones.
TEST_F(CreatureTravel, KeepsItsPhotographsAmongOthersOfTheirNames) {
    GetHistory(moniker).events[0].photo = "smile";
    game.Write("Images/smile.s16", "a picture");
    EXPECT_EQ(Export(), "0");
    // A copy, as the history itself belongs to the world that is about to be replaced.
    const CreatureHistory left = GetHistory(moniker);
    MakeWorld();
    theWorld->name = "Other";
    platform::MakeDirectory("My Worlds/Other");
    // Both names are taken by other pictures, so the import goes on to the next free one, "3
    // smile", and changes the life event to match.
    for (const std::string name : {"smile", "2 smile"}) game.Write("Images/" + name + ".s16", "the player's");
    event = [&](ZELKMachine& machine) { creature = machine.targ; };
    EXPECT_EQ(Import(), "0");
    EXPECT_EQ(GetHistory(moniker).events[0].photo, "3 smile");
    const FilePath photo("3 smile.s16", ImagesDirectory);
    EXPECT_EQ(platform::ReadWholeFile(photo.GetFullPath()), "a picture");

    // At home scripts know it by its old name.
    EXPECT_EQ(Export(), "0");
    MakeWorld();
    theWorld->name = "Meadow";
    // The home world remembers the photograph as "smile" and still has the same picture, so the
    // event returns to that name although the package comes from a world that called it "3 smile".
    GetHistory(moniker) = left;
    game.Write("Images/smile.s16", "a picture");
    EXPECT_EQ(Import(), "0");
    EXPECT_EQ(GetHistory(moniker).events[0].photo, "smile");
}

TEST_F(CreatureTravel, KeepsExportsOfOtherTypesApart) {
    const std::string other = GetMoniker(AddCreature());
    // A short type is repeated to four letters, "AB" to ABAB, and a long one is cut, so "ABABCD"
    // below means the package that is already there and is refused without a new life event.
    EXPECT_EQ(Export("expo", "AB"), "0");
    EXPECT_EQ(GetPrayManager().GetChunkType(moniker + ".ABAB"), "ABAB");
    EXPECT_EQ(GetPrayManager().CheckChunk(moniker + ".ABAB.genetics"), PrayManager::StoredCompressed);
    event = [&](ZELKMachine& machine) { creature = machine.targ; };
    EXPECT_EQ(RunThrough("outv pray impo \"" + moniker + ".ABAB\" 1 1 testevent 0"), "0");
    ASSERT_TRUE(creature.IsCreature());
    const std::string path = GetPackage();
    const std::string package = *platform::ReadWholeFile(path);
    const size_t eventCount = GetEvents(moniker).size();
    EXPECT_EQ(Export("expo", "ABABCD"), "1");
    EXPECT_TRUE(creature.IsValid());
    EXPECT_EQ(GetEvents(moniker).size(), eventCount);
    EXPECT_EQ(platform::ReadWholeFile(GetPackage()), package);
    // Whoever takes one of the two in takes its file away.
    EXPECT_EQ(Export(), "0");
    EXPECT_EQ(platform::ReadWholeFile(path), package);
    EXPECT_EQ(Import(), "0");
    EXPECT_EQ(GetPackage(), path);

    EXPECT_EQ(RunThrough("outv pray expo \"\""), Fail(RunError::NoTarget));
    CheckSimple({{"outv pray expv \"\"", Fail(RunError::TargetNotACreature)}});
    EXPECT_EQ(RunThrough("outv pray impo \"" + other + "\" 1 1"), "2");
}

TEST_F(CreatureTravel, LosesNobodyWhenAFileCannotBeWritten) {
    const std::vector<int32_t> events = GetEvents(moniker);
    // The last thing that is read.
    GetHistory(moniker).events[0].photo = "missing";
    // The picture does not exist, so the export fails late, and neither a life event nor a file
    // may remain of it.
    EXPECT_NE(Export(), "0");
    EXPECT_TRUE(creature.IsValid());
    EXPECT_EQ(GetEvents(moniker), events);
    EXPECT_THAT(GetFiles(exports), ElementsAre());
    GetHistory(moniker).events[0].photo.clear();
    std::filesystem::remove_all(exports);
    EXPECT_NE(Export(), "0");
    EXPECT_TRUE(creature.IsValid());
    platform::MakeDirectory(exports);
    EXPECT_EQ(Export(), "0");
}

// Nobody could take it in again.
TEST_F(CreatureTravel, KeepsWhoHasTooMuchForAFile) {
    ZELKVar& burden = creature.AsCreature().namedVariables[ZELKVar("x")];
    // The text alone is as long as the limit, and the rest of the creature comes on top. Each
    // burden is taken off again before the next, so that one limit is tested at a time.
    burden = ZELKVar(std::string(CreatureLoad::MostBytesOfArchive, 'x'));
    EXPECT_NE(Export(), "0");
    ASSERT_TRUE(creature.IsValid());
    EXPECT_THAT(GetFiles(exports), ElementsAre());
    burden = ZELKVar();
    // Scripts read these before they take anybody in.
    ZELKVar& tag = creature.AsCreature().namedVariables[ZELKVar("Pray Extra x")];
    tag = ZELKVar(std::string(15'000'000, 'x'));
    EXPECT_NE(Export(), "0");
    ASSERT_TRUE(creature.IsValid());
    EXPECT_THAT(GetFiles(exports), ElementsAre());
    tag = ZELKVar();
    GenomeSlots& slots = creature.AsAgent().GetGenomeSlots();
    std::vector<std::string> genomes(CreatureLoad::MostGenomes + 1, moniker);
    slots.Restore(genomes);
    EXPECT_NE(Export(), "0");
    ASSERT_TRUE(creature.IsValid());
    slots.Restore({moniker});
    const std::vector<LifeEvent> past = GetHistory(moniker).events;
    // Filled exactly to the limit, so that the event of the export itself is one too many.
    GetHistory(moniker).events.resize(CreatureLoad::MostLifeEvents);
    EXPECT_NE(Export(), "0");
    ASSERT_TRUE(creature.IsValid());
    GetHistory(moniker).events = past;
    EXPECT_EQ(Export(), "0");
}

// One who is often photographed at night has a file that looks like a stranger's, who wants to fill the memory.
TEST_F(CreatureTravel, BringsBackWhoHasManyDarkPhotographs) {
    game.Write("Images/night.s16", std::string(1'200'000, '\0'));
    LifeEvent event{};
    event.photo = "night";
    // The events it has stay, and those added up to the hundredth all name one picture of 1.2 MB.
    // Counted for each event, that comes to nearly 120 MB of zeros, which pack into very little.
    GetHistory(moniker).events.resize(100, event);
    ASSERT_EQ(Export(), "0");
    GetPrayManager().Refresh();
    EXPECT_EQ(Import(), "0");
}

// The package itself packs all the more then, and looks like a stranger's.
TEST_F(CreatureTravel, BringsBackWhoComesFromAWorldWithoutCompression) {
    creature.AsCreature().namedVariables[ZELKVar("x")] = ZELKVar(std::string(8'000'000, 'x'));
    // At level 0 the archive keeps its eight million equal letters at full length, which leaves
    // them to the packing of the package.
    QuillarksArchive::SetCompressionLevel(0);
    ASSERT_EQ(Export(), "0");
    GetPrayManager().Refresh();
    EXPECT_EQ(Import(), "0");
}

// From strangers: some kilobytes that unpack to as many megabytes, and pictures that are looked for one by one.
TEST_F(CreatureTravel, TakesInNobodyWhoTakesAllMemoryOrTime) {
    Creature& own = creature.AsCreature();
    // Two archives that pack small: one with a text as long as the limit, one with ten thousand
    // overlay names to look up. Variables and overlays are cleared after use, as the genuine
    // package is exported from this same creature.
    std::vector<std::string> greedy;
    own.namedVariables[ZELKVar("x")] = ZELKVar(std::string(CreatureLoad::MostBytesOfArchive, 'x'));
    greedy.push_back(WriteAgent(creature, QuillarksArchive::CloneAlone));
    own.namedVariables.clear();
    auto& overlays = own.FindImage(0)->overlayGalleryNames;
    for (int32_t key = 0; key < 10'000; ++key) overlays[key] = GalleryFilePath("door");
    greedy.push_back(WriteAgent(creature, QuillarksArchive::CloneAlone));
    overlays.clear();

    // Empty events: their text of 14 MB packs well.
    std::ostringstream pastBytes;
    // Built by hand in the form of a GLST chunk, the list of monikers first and then the history.
    // The archive is closed before its bytes are taken, so that nothing is still waiting to be
    // written.
    QuillarksArchive past(pastBytes, QuillarksArchive::CompatibleVersion);
    past.Write(std::vector{moniker});
    CreatureHistory eventful = GetHistory(moniker);
    eventful.events.resize(250'000);
    past.Write(eventful);
    past.Close();

    ASSERT_EQ(Export(), "0");
    const std::string path = GetPackage();
    // The genuine package is taken apart into copies of its chunks, as its file is deleted before
    // each attempt and built anew with one kind of chunk exchanged.
    std::vector<std::tuple<std::string, std::string, std::string>> chunks;
    for (const std::string type : {"GLST", "CREA", "GENE", "EXPC"})
        for (const std::string_view name : GetPrayManager().GetChunkNamesOfType(type))
            chunks.emplace_back(name, type, *GetPrayManager().GetChunk(name));
    std::vector<std::pair<std::string, std::string>> attempts = {{"GLST", std::move(pastBytes).str()}};
    for (const std::string& archive : greedy) attempts.emplace_back("CREA", archive);
    for (const auto& [greedyType, archive] : attempts) {
        platform::DeleteFile(path);
        for (const auto& [name, type, bytes] : chunks)
            PrayManager::AppendChunk(name, type, path, type == greedyType ? archive : bytes);
        EXPECT_LT(std::filesystem::file_size(path), 100'000u);
        GetPrayManager().Refresh();
        EXPECT_EQ(Import(), "4");
    }
}

// Each becomes a file.
TEST(CreatureLoad, HoldsHundredsOfPhotographsButNotAThousand) {
    // The load adds up over all calls: 500 chunks pass, the next 500 do not. They are tiny, so it
    // is their number that counts.
    CreatureLoad load(1000);
    const auto add = [&] {
        for (int photo = 0; photo < 500; ++photo) load.AddChunk("a small picture");
    };
    EXPECT_NO_THROW(add());
    EXPECT_THROW(add(), BasicException);
}

// Half a package would have taken the creature's name for good.
TEST_F(CreatureTravel, LeavesNothingOfAnExportThatWasCutOff) {
    // The signal ends the process it strikes, so the export that is cut off runs in a child and
    // the tests go on in the parent.
    const pid_t child = fork();
    if (child == 0) {
        signal(SIGXFSZ, SIG_DFL);
        // Writing past 1000 bytes of a file raises SIGXFSZ, whose default action ends the process
        // in the middle of the export.
        const rlimit size = {1000, RLIM_INFINITY};
        setrlimit(RLIMIT_FSIZE, &size);
        Export();
        // Leaves without destructors or exit handlers, which are the business of the parent's test
        // run.
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    ASSERT_TRUE(WIFSIGNALED(status));
    EXPECT_THAT(GetFiles(exports), ElementsAre());
    GetPrayManager().Refresh();
    EXPECT_EQ(Export(), "0");
}

// Its own script goes on to its end.
TEST_F(CreatureTravel, LetsCreaturesExportThemselves) {
    Install(1000, "inst setv va00 pray expo \"EXPC\" testnote va00 stop", creature.AsAgent().GetClassifier());
    Install(ScriptEvent::Drop, "testnote 5", creature.AsAgent().GetClassifier());
    // It is carried when it leaves, and a Drop script that ran then would note a 5. Only the 0 may
    // appear, which also shows that the script got past its own export to the note.
    agent.PickUp(creature);
    Start(creature.AsAgent(), 1000);
    Update(creature.AsAgent());
    EXPECT_THAT(TakeNotes(), ElementsAre(0));
    EXPECT_FALSE(creature.IsValid());
    EXPECT_EQ(theWorld->GetHistories().OutOfWorldStatus(moniker), CreatureHistories::Exported);
}

// Whatever byte of it changes: the creature is what it was, or nothing happens.
TEST_F(CreatureTravel, RefusesDamagedPackages) {
    creature.AsCreature().namedVariables[ZELKVar("x")] = ZELKVar("y");
    const std::string description = Describe(creature);
    ASSERT_EQ(Export(), "0");
    const std::string path = GetPackage();
    const std::string package = *platform::ReadWholeFile(path);
    const size_t eventCount = GetEvents(moniker).size();
    const std::vector<std::string> genetics = GetFiles("Genetics/");
    const int32_t agents = Agent::GetLiveAgentCount();
    int32_t refused = 0;
    // Every seventh byte of the first 400, which makes 58 places, and from there on steps of a
    // 150th of the package.
    for (size_t place = 0; place < package.size(); place += place < 400 ? 7 : package.size() / 150) {
        std::string damaged = package;
        damaged[place] ^= 1;
        // Each round starts with an empty directory and one damaged package, whatever the import
        // before has done with its file.
        std::filesystem::remove_all(exports);
        platform::MakeDirectory(exports);
        platform::WriteWholeFile(path, damaged);
        GetPrayManager().Refresh();
        AgentHandle back;
        const int32_t result = CreatureImport::Run(moniker, true, back);
        if (back.IsValid()) {
            EXPECT_EQ(Describe(back), description) << place;
            // As before the import.
            back.AsAgent().GetGenomeSlots().Restore({});
            GetAgentManager().KillAgent(back);
            GetAgentManager().FlushRemovals();
            // Takes back the event that the import added, so that every round can compare with the
            // same count.
            GetHistory(moniker).events.pop_back();
        } else {
            EXPECT_TRUE(result == CreatureImport::Failed || result == CreatureImport::NotFound) << place;
            ++refused;
        }
        ASSERT_EQ(GetEvents(moniker).size(), eventCount) << place;
        ASSERT_EQ(GetFiles("Genetics/"), genetics) << place;
        // The handle lets go of the agent before the living ones are counted.
        back.Clear();
        ASSERT_EQ(Agent::GetLiveAgentCount(), agents) << place;
    }
    // A change that does no harm is allowed above, so this makes sure that refusals are not rare.
    EXPECT_GT(refused, 130);
}

TEST_F(CreatureTravel, KeepsPackagesThatTheGameIsNotReadyFor) {
    ASSERT_EQ(Export(), "0");
    const std::string package = GetPackage();
    const std::string file = "Catalogue/meadow.catalogue";
    const std::string texts = *platform::ReadWholeFile(file);
    std::string incomplete = texts;
    // One changed letter hides the Migration Parameters from the catalogue. The import then fails
    // because of the game and not the package, which therefore has to stay where it is.
    incomplete.replace(texts.find("Migration Parameters"), 1, "X");
    game.Write(file, incomplete);
    EXPECT_TRUE(GetApp().RefreshCatalogue());
    EXPECT_EQ(Import(), "4");
    EXPECT_EQ(GetPackage(), package);
    game.Write(file, texts);
    EXPECT_TRUE(GetApp().RefreshCatalogue());
    EXPECT_EQ(Import(), "0");
}

// It is sound, and another game of the player can read it.
TEST_F(CreatureTravel, RefusesCreaturesOfOtherDialectsWithoutBlame) {
    // Both directions, as each dialect has to refuse the other's creatures. The package stays in
    // place, and back in its own dialect the import succeeds.
    const std::pair<Dialect, Dialect> journeys[] = {{Dialect::Mossbrook, Dialect::Standard},
                                                    {Dialect::Standard, Dialect::Mossbrook}};
    for (const auto& [from, to] : journeys) {
        theDialect = from;
        ASSERT_EQ(Export("expv"), "0");
        const std::string package = GetPackage();
        theDialect = to;
        EXPECT_EQ(Import(), "4");
        EXPECT_EQ(GetPackage(), package);
        theDialect = from;
        event = [&](ZELKMachine& machine) { creature = machine.targ; };
        ASSERT_EQ(Import(), "0");
    }
    theDialect = Dialect::Standard;
}

// A stranger's creature may have any name, but no file of the game.
TEST_F(CreatureTravel, KeepsTheFilesOfTheGame) {
    // The creature now goes by the name of a genetics file that belongs to the game. The import
    // therefore answers "1", a clone with a moniker of its own, and leaves pip.gen in place.
    creature.AsAgent().GetGenomeSlots().Restore({"pip"});
    ASSERT_EQ(Export(), "0");
    moniker = "pip";
    EXPECT_EQ(Import(), "1");
    EXPECT_TRUE(Exists("Genetics/pip.gen"));
}

// Its genetics file is still there, and begins with four digits.
TEST_F(CreatureTravel, KnowsCreaturesOfLateGenerations) {
    // The first three characters give way to 1000, which makes this moniker one character longer
    // than the one it comes from.
    const std::string late = "1000" + moniker.substr(3);
    game.Write("Genetics/" + late + ".gen", *platform::ReadWholeFile("Genetics/" + moniker + ".gen"));
    creature.AsAgent().GetGenomeSlots().Restore({late});
    moniker = late;
    ASSERT_EQ(Export(), "0");
    EXPECT_EQ(Import(), "0");
}
