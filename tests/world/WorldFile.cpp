/*
 * Checks that a world survives saving and loading, and that no mishap in between costs the player
 * the last good file. The tests save the world, tamper with the archive or its neighbours (".bak"
 * for the backup, ".tmp" for a save under way, ".kept" for files that are not the world's own),
 * and load again. Some fork a child that saves under a file size limit or until it is killed,
 * while the parent examines what is left on the disk. The file also puts its own fsync in front of
 * the system's, to see what is flushed and when.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/fsuid.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zlib.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <random>
#include <sstream>

#include "common/ConfigFile.h"
#include "creature/genome/Genome.h"
#include "creature/genome/Moniker.h"
#include "creature/histories/CreatureHistories.h"
#include "display/images/TintManager.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "platform/Process.h"
#include "tests/world/WorldTest.h"
#include "world/map/Map.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Called with the path of each file just before it is flushed. Whoever sets it has to clear it
// again, as the callback may refer to local variables of a test.
std::function<void(const std::string&)> whenFlushed;

}  // namespace

// Nobody sees whether a file is on the disk until the power fails; but all have to go this way.
extern "C" int fsync(int file) {
    std::error_code error;
    if (whenFlushed) whenFlushed(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), error));
    return int(syscall(SYS_fsync, file));
}

namespace {

class WorldFile : public WorldTest {
  protected:
    // A file that cannot be read counts as empty, so comparing contents alone does not tell a
    // missing file from an empty one.
    static std::string ReadFile(const std::string& path) { return platform::ReadWholeFile(path).value_or(""); }
    std::string ReadArchive(const std::string& extension = "") const { return ReadFile(archive + extension); }
    // Of all files of the world.
    std::map<std::string, std::string> ReadAll() const {
        std::map<std::string, std::string> files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator("My Worlds/Meadow"))
            if (entry.is_regular_file()) files[entry.path()] = ReadFile(entry.path());
        return files;
    }
    static AgentHandle Find(const Classifier& kind) {
        std::vector<AgentHandle> found;
        GetAgentManager().FindByClassifier(kind, found);
        return found.empty() ? AgentHandle() : found[0];
    }
};

}  // namespace

TEST_F(WorldFile, HoldsTheWholeWorld) {
    for (const int32_t compatibleSaves : {0, 1}) {
        const UserSetting setting("CompatibleSaves", std::to_string(compatibleSaves));
        MakeWorld();
        theWorld->name = "Meadow";
        theWorld->worldTick = 100;
        theWorld->paused = true;
        theWorld->lengthOfDayInMinutes = 7;
        theWorld->gameVariables.Get("berries").SetFloat(1.5f);
        theWorld->GetTint(3).BuildTintTable(1, 2, 3, 4, 5);
        theWorld->GetHistories().GetHistory("moniker").events.resize(2);
        Agent& first = AddAgent({2, 1, 1});
        Agent& second = AddAgent({2, 1, 2});
        // The two refer to each other. Loading has to close this circle again with the new agents.
        first.variables[0].SetAgent(second.GetSelfHandle());
        second.variables[0].SetAgent(first.GetSelfHandle());
        for (int i = 0; i < 3; ++i) AddAgent({2, 2, 2}).variables[0].SetInteger(i);
        theWorld->SetSelectedCreature(first.GetSelfHandle());
        for (const int32_t number : {1000, 1001, 1002})
            theWorld->WriteMessage(first.GetSelfHandle(), second.GetSelfHandle(), number, ZELKVar(number), {}, 5);
        theWorld->shaderEffects.push_back({second.GetSelfHandle(), "mist", {}, 0, 0});
        GetAgentManager().categoryLinks[6] = 2;
        const uint32_t secondId = second.uniqueId;
        const std::string worldId = theWorld->uniqueId;
        ASSERT_TRUE(theWorld->Save());
        // Spoils the links after the save, so the values expected below can only come from
        // loading: 2 where it was set, and -1 where nothing was.
        GetAgentManager().categoryLinks.fill(9);

        ASSERT_TRUE(Load()) << loadError;
        EXPECT_EQ(theWorld->archiveVersion,
                  compatibleSaves ? QuillarksArchive::CompatibleVersion : QuillarksArchive::CurrentVersion);
        EXPECT_EQ(theWorld->uniqueId, worldId);
        EXPECT_EQ(theWorld->worldTick, 100);
        EXPECT_TRUE(theWorld->paused);
        EXPECT_EQ(theWorld->lengthOfDayInMinutes, 7);
        EXPECT_EQ(theWorld->gameVariables.Get("berries").GetFloat(), 1.5f);
        EXPECT_EQ(theWorld->GetTint(3).GetParameters().rawBlue, 3);
        EXPECT_EQ(theWorld->GetHistories().GetHistory("moniker").events.size(), 2);
        EXPECT_EQ(theWorld->GetMap().GetRoomIds().size(), 4);
        // The compatible form has no room for shader effects and drops them.
        EXPECT_EQ(theWorld->shaderEffects.size(), compatibleSaves ? 0 : 1);
        EXPECT_EQ(GetAgentManager().categoryLinks[6], 2);
        EXPECT_EQ(GetAgentManager().categoryLinks[200], -1);

        const AgentHandle newFirst = Find({2, 1, 1});
        const AgentHandle newSecond = Find({2, 1, 2});
        ASSERT_TRUE(newFirst.IsValid() && newSecond.IsValid());
        EXPECT_TRUE(theWorld->GetSelectedCreature() == newFirst);
        EXPECT_TRUE(newFirst.AsAgent().variables[0].GetAgent() == newSecond);
        EXPECT_TRUE(newSecond.AsAgent().variables[0].GetAgent() == newFirst);
        EXPECT_EQ(newSecond.AsAgent().uniqueId, secondId);
        // The three agents made after the second one took the next ids. The counter must go on
        // behind them, or an id would be given twice.
        EXPECT_GT(AddAgent({9, 9, 9}).uniqueId, secondId + 3);
        // Agents of one kind keep their order.
        std::vector<AgentHandle> alike;
        GetAgentManager().FindByClassifier({2, 2, 2}, alike);
        ASSERT_EQ(alike.size(), 3);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(alike[size_t(i)].AsAgent().variables[0].GetInteger(), i);
    }
}

TEST_F(WorldFile, HoldsScriptsInTheMiddle) {
    InstallScript({2, 1, 1, 1000}, "setv va00 5 wait 3 testnote va00 addv va00 1 testnote va00");
    const auto tick = [](int32_t count) {
        for (; count > 0; --count) GetAgentManager().ForEachAgent([](Agent& agent) { agent.Update(); });
    };
    // Runs until both notes are there and tells how many ticks that took. The limit of 50 keeps a
    // script that got lost from hanging the test.
    const auto finish = [&] {
        notes.clear();
        int32_t ticks = 0;
        for (; notes.size() < 2 && ticks < 50; ++ticks) tick(1);
        return ticks;
    };
    Agent& agent = AddAgent({2, 1, 1});
    ASSERT_EQ(agent.ExecuteScriptForEvent(1000, ZELKVar(), ZELKVar(), ZELKVar()), ScriptResult::Started);
    // Two ticks leave the script inside its wait of 3, with va00 already set.
    tick(2);
    ASSERT_TRUE(theWorld->Save());
    // The world that was saved runs on first and gives the measure: the loaded one needs the same
    // number of ticks and notes the same values.
    const int32_t ticksLeft = finish();
    EXPECT_THAT(notes, ElementsAre(5, 6));
    ASSERT_TRUE(Load()) << loadError;
    EXPECT_EQ(finish(), ticksLeft);
    EXPECT_THAT(notes, ElementsAre(5, 6));
}

TEST_F(WorldFile, KeepsWhatWasLoadedAsTheBackup) {
    ASSERT_TRUE(theWorld->Save());
    const std::string loaded = ReadArchive();
    EXPECT_EQ(loaded.substr(0, 9), "Quillarks");
    EXPECT_FALSE(Exists(archive + ".bak"));
    ASSERT_TRUE(Load());
    theWorld->worldTick = 1;
    ASSERT_TRUE(theWorld->Save());
    // The first save after loading turns the loaded file into the backup. Later saves of the same
    // session leave it alone, so the backup does not become a state from a minute ago.
    EXPECT_EQ(ReadArchive(".bak"), loaded);
    const std::string firstSave = ReadArchive();
    theWorld->worldTick = 2;
    ASSERT_TRUE(theWorld->Save());
    EXPECT_EQ(ReadArchive(".bak"), loaded);
    EXPECT_NE(ReadArchive(), firstSave);
    EXPECT_FALSE(Exists(archive + ".tmp"));

    // The program ended after the old file became the backup, and before the new one took its place.
    std::filesystem::rename(archive, archive + ".tmp");
    ASSERT_TRUE(Load()) << loadError;
    // The tick of 0 comes from the backup. The ".tmp" file holds the tick of 2, but it is not
    // taken for the world.
    EXPECT_EQ(theWorld->worldTick, 0);
    ASSERT_TRUE(theWorld->Save());
    EXPECT_EQ(ReadArchive(".bak"), loaded);

    // A world that had to be loaded from its backup does not replace it.
    game.Write(archive, "damaged");
    // Damage alone does not lead to the backup. The caller has to ask for it.
    EXPECT_FALSE(Load());
    ASSERT_TRUE(Load("Meadow", true)) << loadError;
    EXPECT_EQ(theWorld->worldTick, 0);
    ASSERT_TRUE(theWorld->Save());
    EXPECT_EQ(ReadArchive(".bak"), loaded);
}

TEST_F(WorldFile, TakesItsPlaceWhenAllThatItCountsOnIsOnTheDisk) {
    const std::string top = std::filesystem::current_path().string() + "/";
    std::vector<std::string> flushed;
    whenFlushed = [&](const std::string& path) {
        // Only what is flushed while the archive is still missing counts, that is, before the new
        // one takes its place. Paths are cut to start at the working folder, and min keeps substr
        // from throwing on shorter ones.
        if (!Exists(archive)) flushed.push_back(path.substr(std::min(path.size(), top.size())));
    };
    const std::string genome = GenomeFilePath("001-fern");
    Genome::Parse("dna3genegend", "001-fern").Write(genome);
    Run("file oope 1 \"diary\" 0 outs \"fern was born\" file oclo");
    platform::WriteWholeFile("Images/new.s16", "x", platform::Flush::Later);
    platform::ReplaceFile("Images/new.s16", "Images/birth.s16", platform::Flush::Later);
    EXPECT_THAT(flushed, ElementsAre()) << "who plays does not wait for the disk";
    EXPECT_TRUE(theWorld->Save());
    // The folders are in the list because a new name is only sure to last once its folder has been
    // flushed too. The picture is expected under its final name, although it was written under
    // another one.
    for (const char* const path : {"Genetics", "Genetics/001-fern.gen", "Images", "Images/birth.s16", "Journal",
                                   "Journal/diary", "My Worlds", "My Worlds/Meadow"})
        EXPECT_THAT(flushed, Contains(path));

    flushed.clear();
    // Lets the callback record again during the next save.
    std::filesystem::remove(archive);
    EXPECT_TRUE(theWorld->Save());
    EXPECT_THAT(flushed, Not(Contains("Genetics/001-fern.gen"))) << "once is enough";
    // The callback refers to variables that end with this test.
    whenFlushed = nullptr;
}

// The player has moved or deleted the folder, or a script has.
TEST_F(WorldFile, IsSavedWhenItsFilesHaveGone) {
    for (const std::string& lost : {archive, std::string("My Worlds/Meadow"), std::string("My Worlds")}) {
        ASSERT_TRUE(theWorld->Save());
        ASSERT_TRUE(Load()) << loadError;
        // A new tick tells the save made after the loss from any older file.
        const uint32_t tick = ++theWorld->worldTick;
        std::filesystem::remove_all(lost);
        EXPECT_TRUE(theWorld->Save()) << lost;
        ASSERT_TRUE(Load()) << loadError;
        EXPECT_EQ(theWorld->worldTick, tick) << lost;
    }
}

// An old copy was put back while the game runs, the disk with the world came late, or the file could not be read.
TEST_F(WorldFile, NeverReplacesAFileThatIsNotItsOwn) {
    ASSERT_TRUE(theWorld->Save());
    for (const std::string& kept : {archive + ".kept", archive + ".kept.1"}) {
        ASSERT_TRUE(Load()) << loadError;
        // The second save replaces a file that this session wrote itself, which must not be set
        // aside.
        for (int save = 0; save < 2; ++save) ASSERT_TRUE(theWorld->Save());
        // The file holds the name it should end up with, so the check below shows that neither its
        // contents nor an earlier kept file was mixed up.
        game.Write("old copy", kept);
        std::filesystem::rename("old copy", archive);
        const uint32_t tick = ++theWorld->worldTick;
        // The first save moves the foreign file aside; the second finds its own again. A further
        // ".kept" file here would upset the numbering that the next round expects.
        for (int save = 0; save < 2; ++save) ASSERT_TRUE(theWorld->Save());
        EXPECT_EQ(ReadFile(kept), kept);
        ASSERT_TRUE(Load()) << loadError;
        EXPECT_EQ(theWorld->worldTick, tick);
    }
    game.Write(archive, "damaged");
    ASSERT_TRUE(Load("Meadow", true)) << loadError;
    ASSERT_TRUE(theWorld->Save());
    // The names ".kept" and ".kept.1" are taken, so the damaged file gets the next free number.
    EXPECT_EQ(ReadArchive(".kept.2"), "damaged");
    EXPECT_FALSE(Exists(archive + ".kept.3"));
}

TEST_F(WorldFile, IsNotMadeAnewInALockedFolder) {
    ASSERT_TRUE(theWorld->Save());
    std::filesystem::permissions("My Worlds/Meadow", std::filesystem::perms::none);
    // Nothing is locked for the superuser.
    std::filesystem::permissions(".", std::filesystem::perms::all);
    constexpr uid_t nobody = 65534;
    // Changes only the user for file access and returns the former one. It reports no failure, but
    // an ordinary user has no need of it, as the folder is locked for its owner as well.
    const int user = setfsuid(nobody);
    const bool isLoaded = Load();
    // User and permissions are put back before anything is checked, so a failure leaves no locked
    // folder behind.
    setfsuid(uid_t(user));
    std::filesystem::permissions("My Worlds/Meadow", std::filesystem::perms::owner_all);
    EXPECT_FALSE(isLoaded);
    EXPECT_THAT(loadError, HasSubstr("Permission denied"));
}

// A world of that name would come up at each start, and no way would lead to the others.
TEST_F(WorldFile, IsNeverThatOfTheStart) {
    ASSERT_TRUE(Load("STARTUP")) << loadError;
    EXPECT_TRUE(theWorld->IsStartup());
}

TEST_F(WorldFile, TellsWhatIsMissing) {
    // Returns what loading wrote to the error output. It uses EXPECT_TRUE because ASSERT_TRUE
    // cannot stand in a function that returns a value.
    const auto load = [&](bool useBackup = false) {
        testing::internal::CaptureStderr();
        EXPECT_TRUE(Load("Meadow", useBackup)) << loadError;
        return testing::internal::GetCapturedStderr();
    };
    ASSERT_TRUE(theWorld->Save());
    EXPECT_THAT(load(), Not(HasSubstr("Meadow")));
    // Saving after a load also makes the backup that the later steps fall back on.
    ASSERT_TRUE(theWorld->Save());
    // The archive itself is sound, so it is loaded and only the lost save is mentioned. The second
    // load finds nothing more to tell.
    game.Write(archive + ".tmp", "half a wor");
    EXPECT_THAT(load(), HasSubstr("The last save of the world \"Meadow\" was cut off."));
    EXPECT_THAT(load(), Not(HasSubstr("Meadow"))) << "once is enough";
    EXPECT_THAT(load(true), HasSubstr("The file of the world \"Meadow\" is missing or damaged."));
    // A missing archive leads to the backup without being asked for, unlike a damaged one.
    std::filesystem::remove(archive);
    EXPECT_THAT(load(), HasSubstr("The file of the world \"Meadow\" is missing or damaged."));
}

TEST_F(WorldFile, MayHaveItsOldName) {
    ASSERT_TRUE(theWorld->Save());
    const std::string stored = ReadArchive();
    const std::string oldName = "My Worlds/Meadow/RirAvuduZidEvedaradavAvOv";
    // Leaves the world with nothing but the old name. The next save turns that file into the
    // backup and writes the archive under the new name.
    std::filesystem::rename(archive, oldName);
    ASSERT_TRUE(Load()) << loadError;
    ASSERT_TRUE(theWorld->Save());
    EXPECT_EQ(ReadArchive(".bak"), stored);
    EXPECT_FALSE(Exists(oldName));
    EXPECT_TRUE(Exists(archive));
}

TEST_F(WorldFile, IsMadeAnewOnlyWhenNothingIsThere) {
    EXPECT_TRUE(Load("Pond"));
    // Without a backup, asking for one is an error and must not lead to a new, empty world.
    EXPECT_FALSE(Load("Pond", true));
    EXPECT_EQ(loadError, "Could not open world archive '" + FilePath("Pond", WorldsDirectory).GetFullPath() +
                             "/VozudOvaRidAzevUzUdeDozev.bak'");
    // These names are empty or lead out of a single folder below the worlds. "../Meadow" would
    // have ended up beside them, which the last check looks for.
    for (const char* name : {"", "..", "../Meadow", "a/b"}) EXPECT_FALSE(Load(name)) << name;
    EXPECT_FALSE(Exists("Meadow"));
}

TEST_F(WorldFile, StaysAsItWasWhenASaveFails) {
    ASSERT_TRUE(theWorld->Save());
    // After loading, the next save has to make a backup, which the second failure needs.
    ASSERT_TRUE(Load());
    AddAgent({2, 1, 1});
    const auto before = ReadAll();
    const auto expectFailure = [&](const char* reason) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(theWorld->Save());
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(reason));
    };
    // A folder in the place of the file keeps it from being opened for writing.
    std::filesystem::create_directory(archive + ".tmp");
    expectFailure("Could not create temporary world archive '");
    std::filesystem::remove(archive + ".tmp");
    // The folder is not empty, so it can neither be replaced by a file nor simply be removed.
    std::filesystem::create_directories(archive + ".bak/full");
    expectFailure("Could not update world backup '");
    std::filesystem::remove_all(archive + ".bak");
    // Comparing all files also shows that the failed saves left no temporary file behind.
    EXPECT_EQ(ReadAll(), before);

    theWorld->name.clear();
    expectFailure("has no name yet");
    EXPECT_EQ(ReadAll(), before);
}

TEST_F(WorldFile, IsNotSavedInAFormThatCannotHoldIt) {
    const UserSetting setting("CompatibleSaves", "1");
    // The setting alone does no harm; it is the wrapping metaroom added below that the compatible
    // form cannot hold.
    EXPECT_TRUE(theWorld->Save());
    Map& map = theWorld->GetMap();
    int32_t id = 0;
    int32_t roomId = 0;
    ASSERT_TRUE(map.AddMetaRoom(1000, 0, 1000, 100, "", id));
    for (const int32_t left : {1000, 1500}) ASSERT_TRUE(map.AddRoom(id, left, left + 500, 0, 0, 100, 100, roomId));
    ASSERT_TRUE(map.SetMetaRoomWrap(id, true));
    // The save has to fail here and not quietly drop the wrap.
    EXPECT_FALSE(theWorld->Save());
}

// What the limit does to a file, a full disk does too.
TEST_F(WorldFile, SurvivesAFullDisk) {
    ASSERT_TRUE(theWorld->Save());
    ASSERT_TRUE(Load());
    const auto before = ReadAll();
    // The archive must outgrow the largest limit below, 5000 bytes, or a save would succeed and
    // the child would end with 1.
    for (int i = 0; i < 100; ++i) AddAgent({2, 1, 1}).variables[0].SetString(std::string(1000, char('a' + i % 26)));
    // The limit applies to a whole process, so a child takes it on and the parent stays free to
    // write.
    const pid_t child = fork();
    if (child == 0) {
        platform::InstallQuitSignals();
        for (const rlim_t limit : {0, 100, 3000, 5000}) {
            // Only the soft limit is set. The hard one stays open, so the next round may raise it
            // again.
            const rlimit size = {limit, RLIM_INFINITY};
            setrlimit(RLIMIT_FSIZE, &size);
            if (theWorld->Save()) _exit(1);
        }
        // Leaves without destructors, which would otherwise clean up things that the parent still
        // uses.
        _exit(0);
    }
    int status = -1;
    waitpid(child, &status, 0);
    // Zero means that every save reported its failure and that no signal ended the child, such as
    // the SIGXFSZ that Linux sends for writing past the limit.
    EXPECT_EQ(status, 0);
    EXPECT_EQ(ReadAll(), before);
}

// Killed at any moment, the world is the old one or the new one. All of its agents tell which.
TEST_F(WorldFile, SurvivesItsProgram) {
    constexpr int32_t agentCount = 20;
    for (int32_t i = 0; i < agentCount; ++i) AddAgent({2, 1, 1});
    const auto start = std::chrono::steady_clock::now();
    // Measures one save, so that the moments of the kill, between 0 and 5 times as long, fall into
    // the first few saves of the child.
    ASSERT_TRUE(theWorld->Save());
    const auto duration =
        std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now() - start);
    std::mt19937 random(1);
    std::uniform_int_distribution<useconds_t> moments(0, useconds_t(5 * duration.count()));
    uint32_t lastTick = 0;
    for (int32_t round = 0; round < 20; ++round) {
        ASSERT_TRUE(Load()) << loadError;
        std::vector<AgentHandle> agents;
        GetAgentManager().FindByClassifier({2, 1, 1}, agents);
        // Each agent carries the tick of the save it belongs to. One that differs from the world's
        // tick would mean a mixture of two saves.
        ASSERT_EQ(agents.size(), agentCount);
        for (const AgentHandle& agent : agents)
            ASSERT_EQ(agent.AsAgent().variables[0].GetInteger(), int32_t(theWorld->worldTick));
        // The world may stand still when the child was killed too early, but it never goes back.
        ASSERT_GE(theWorld->worldTick, lastTick);
        lastTick = theWorld->worldTick;

        const pid_t child = fork();
        if (child == 0) {
            for (;;) {
                ++theWorld->worldTick;
                for (const AgentHandle& agent : agents)
                    agent.AsAgent().variables[0].SetInteger(int32_t(theWorld->worldTick));
                if (!theWorld->Save()) _exit(1);
            }
        }
        // A busy machine may need more time for the first save.
        usleep(moments(random) * useconds_t(lastTick == 0 ? round + 1 : 1));
        kill(child, SIGKILL);
        int status = 0;
        waitpid(child, &status, 0);
        // A child that ended by itself had a save that failed.
        ASSERT_TRUE(WIFSIGNALED(status));
    }
    // If no child had ever finished a save, the rounds above would have proved nothing.
    EXPECT_GT(lastTick, 0);
}

// What the archive holds, without its packing. Now and then another bit means the same, as in a long run of zeros.
std::string Unpack(const std::string& archive) {
    constexpr size_t headerSize = 79;
    if (archive.size() < headerSize) return "";
    // There is room for 8 MiB. If the data is damaged or does not fit, only the header is
    // returned, which differs from the unpacked form of a sound archive.
    std::string payload(8 << 20, 0);
    uLongf size = payload.size();
    const auto* const data = reinterpret_cast<const Bytef*>(archive.data()) + headerSize;
    const int result =
        uncompress(reinterpret_cast<Bytef*>(payload.data()), &size, data, uLong(archive.size() - headerSize));
    payload.resize(result == Z_OK ? size : 0);
    return archive.substr(0, headerSize) + payload;
}

TEST_F(WorldFile, IsRefusedWhenItIsDamaged) {
    Agent& agent = AddAgent({2, 1, 1});
    agent.variables[0].SetAgent(AddAgent({2, 1, 2}).GetSelfHandle());
    ASSERT_TRUE(theWorld->Save());
    const std::string sound = ReadArchive();
    // A refusal has to give a reason, leave the file as it is and leave no half-loaded agents in
    // the world.
    const auto expectRefusal = [&](const std::string& bytes, const std::string& what) {
        game.Write(archive, bytes);
        loadError.clear();
        ASSERT_FALSE(Load()) << what;
        ASSERT_FALSE(loadError.empty()) << what;
        ASSERT_EQ(ReadArchive(), bytes);
        ASSERT_EQ(GetAgentManager().CountByClassifier({}), 0);
    };
    const std::string payload = Unpack(sound);
    // Tries about 40 places spread over the file. The header alone has 79 bytes, so the step is at
    // least 1 and the loop moves on.
    const size_t step = sound.size() / 40;
    for (size_t place = 0; place < sound.size(); place += step) {
        std::string changed = sound;
        changed[place] ^= 0x10;
        // Skips a changed bit that makes no difference to the contents. The header is compared as
        // it stands, so any change there has to be refused.
        if (Unpack(changed) != payload) expectRefusal(changed, "changed at " + std::to_string(place));
        // At place 0 this is an empty file, which must not pass for a missing one.
        expectRefusal(sound.substr(0, place), "cut off at " + std::to_string(place));
    }
    expectRefusal(sound.substr(0, sound.size() - 1), "without its last byte");
    game.Write(archive, sound);
    EXPECT_TRUE(Load()) << loadError;
}

// Each one is stored inside the one that refers to it.
TEST_F(WorldFile, HoldsLongChainsOfAgents) {
    constexpr int32_t length = 20'000;
    AgentHandle last = AddAgent({2, 1, 1}).GetSelfHandle();
    // Each agent refers to the next, which makes a nesting of 20,000 levels. One function call per
    // level could use up the stack.
    for (int32_t i = 1; i < length; ++i) {
        const AgentHandle next = AddAgent({2, 1, 1}).GetSelfHandle();
        last.AsAgent().variables[0].SetAgent(next);
        last = next;
    }
    ASSERT_TRUE(theWorld->Save());
    // Lets go of the last agent of the old world before loading replaces it.
    last.Clear();
    ASSERT_TRUE(Load()) << loadError;
    // The first agent found has to be the head of the chain, which holds because agents of one
    // kind keep their order. Starting further down would give a smaller count.
    AgentHandle agent = Find({2, 1, 1});
    int32_t count = 0;
    for (; agent.IsValid(); agent = agent.AsAgent().variables[0].GetAgent()) ++count;
    EXPECT_EQ(count, length);
}
