/*
 * Runs scripts in a folder of game files, then looks at their output and at what lies on the disk.
 * The first operand of file oope and file iope picks the place: 0 for journals of the current
 * world, 1 for those of the game, 2 for those of the world that engine_other_world names. Much of
 * this is about which file a name leads to, when new text replaces old, and which folders and
 * settings stay untouched. The rest covers body part files, scripts brought in by boot and ject,
 * and the catalogue.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>

#include <chrono>
#include <thread>

#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "creature/body/BodyPartFiles.h"
#include "platform/DirectoryCache.h"
#include "platform/Files.h"
#include "platform/Threads.h"
#include "script/machine/RunErrors.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/display/SpriteBytes.h"
#include "tests/world/WorldTest.h"
#include "world/map/Map.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

class FileWords : public WorldTest {
  protected:
    FileWords() {
        // A function is handed over instead of a name, so that it can give the name the world has
        // when it is called.
        DirectoryManager::SetCurrentWorldName([] { return theWorld->name; });
    }
    // The current directory is that of the game.
    static std::string Read(const std::string& name) { return platform::ReadWholeFile(name).value_or("(none)"); }
};

}  // namespace

// Slashes and colons become underscores and case does not matter, so a/b:c.txt and A_b_c.txt are
// one file, to which the second call appends. Leading dots go, too: ../x.txt becomes _x.txt. Text
// sent by outs after oclo reaches no file.
TEST_F(FileWords, WriteAndReadJournals) {
    theWorld->gameVariables.Get("engine_other_world") = ZELKVar("Pond");
    platform::MakeDirectory("My Worlds/Pond");
    Check({
        {"file oope 0 \"a/b:c.txt\" 0 outs \"one\\n\" file oope 0 \"A_b_c.txt\" 1 outs \"2\\n\" file oflu", ""},
        {"file oope 1 \"../x.txt\" 0 outs \"main\" file oclo outs \"lost\"", ""},
        {"file oope 2 \"x.txt\" 0 outs \"pond\"", ""},
        {"file oclo outs \"lost\"", ""},
        {"file iope 0 \"a_b_c.txt\" outs innl outv inni file iope 1 \"_x.txt\" outs innl file iope 2 \"x.txt\" outs "
         "innl",
         "one2mainpond"},
        {"file iope 0 \"none\" outv inok file iclo outv inok", "0" + Fail(RunError::NoInput)},
        {"file iope 0 \"\" outv inok file exec 0 \"a\"", "0"},
    });
    EXPECT_EQ(Read("My Worlds/Meadow/Journal/a_b_c.txt"), "one\n2\n");
    EXPECT_EQ(Read("Journal/_x.txt"), "main");
    EXPECT_EQ(Read("My Worlds/Pond/Journal/x.txt"), "pond");
    // No other world than those of the game.
    theWorld->gameVariables.Get("engine_other_world") = ZELKVar("../Journal");
    RunThrough("file oope 2 \"x.txt\" 0 outs \"out\"");
    // My Worlds/../Journal is the game's own Journal folder, so a folder inside it would mean that
    // the name had been followed.
    EXPECT_FALSE(Exists("Journal/Journal"));
    EXPECT_FALSE(Exists("x.txt"));
}

// A copy of the world may take no room for it, and one that came from a stranger may share any file.
TEST_F(FileWords, LeaveOtherNamesOfAJournalAlone) {
    for (const std::string old : {"old", ""}) {
        const std::string other = game.Write("other", old);
        std::filesystem::create_directories("My Worlds/Meadow/Journal");
        std::filesystem::create_hard_link(other, "My Worlds/Meadow/Journal/diary");
        // Appending comes first, while both names still share their content. The second run
        // replaces the whole journal, so it ends as new and not as oldnew.
        for (const char* const isAppended : {"1", "0"})
            RunThrough("file oope 0 \"diary\" " + std::string(isAppended) + " outs \"new\"");
        EXPECT_EQ(Read("My Worlds/Meadow/Journal/diary"), "new");
        EXPECT_EQ(Read("other"), old);
        std::filesystem::remove("My Worlds/Meadow/Journal/diary");
    }
}

// A game that lacks the folder for them names its own. In that of a world, one script runs by itself.
TEST_F(FileWords, WriteNoJournalsBesideTheSettings) {
    // Both settings now name the folder where server.cfg lies. Journals must go to Journal and
    // exports to My Vivizadav instead.
    for (const char* const key : {"Journal Directory", "Exported Vivizadav Directory"})
        game.Set(MachineConfig(), key, ".");
    DirectoryManager::ReadFromConfigurationFiles();
    theWorld->gameVariables.Get("engine_other_world") = ZELKVar("Pond");
    platform::MakeDirectory("My Worlds/Pond");
    game.Write("server.cfg", "own");
    game.Write("scores", "\"en\" inline FILE \"x\" \"server.cfg\"");
    RunThrough(
        "file oope 1 \"server.cfg\" 0 outs \"evil\" file oope 0 \"magic.zlk\" 0 outs \"evil\" "
        "file oope 2 \"magic.zlk\" 0 outs \"evil\" file oclo");
    EXPECT_EQ(Read("Journal/server.cfg"), "evil");
    // The first jdel removes Journal/server.cfg. The second finds just the file beside the
    // settings and has to leave it. The source scores is still read from there.
    RunThrough("reps 2 file jdel 1 \"server.cfg\" repe setv va00 pray make 1 \"scores\" 1 \"server.cfg\" va01");
    EXPECT_EQ(Read("server.cfg"), "own");
    EXPECT_TRUE(Exists("My Vivizadav/server.cfg")) << "made of what is only read";
    for (const char* const world : {"Meadow", "Pond"})
        EXPECT_FALSE(Exists("My Worlds/" + std::string(world) + "/magic.zlk")) << world;
}

// From when they were written there.
TEST_F(FileWords, ReadOldJournalsBesideTheSettings) {
    game.Set(MachineConfig(), "Journal Directory", ".");
    DirectoryManager::ReadFromConfigurationFiles();
    theWorld->gameVariables.Get("engine_other_world") = ZELKVar("Pond");
    const std::string old[] = {game.Write("diary", "last year"), game.Write("My Worlds/Meadow/diary", "summer"),
                               game.Write("My Worlds/Pond/diary", "frogs")};
    const std::string read =
        " file iope 1 \"diary\" outs innl file iope 0 \"diary\" outs innl file iope 2 \"diary\" outs innl";
    const std::string list = "file glob 1 \"diar*\" outv inni outs innl outs innl";
    // While Journal has no file of that name, reading falls back to the old place, which the list
    // shows as ././diary.
    Check({{list + read, "1././diarylast yearsummerfrogs"}});
    // The loop runs through places 0, 1 and 2. Appending starts from a copy of the old text, so
    // last year becomes last year! in the new file, which from then on hides the old one.
    RunThrough("setv va00 0 reps 3 file oope va00 \"diary\" 1 outs \"!\" file oclo addv va00 1 repe");
    Check({{list + read, "1./Journal/diarylast year!summer!frogs!"}});
    RunThrough("file oope 1 \"diary\" 0 outs \"new\"");
    // Once jdel has taken the new file away, the old one shows up in the list again.
    Check({{read, "newsummer!frogs!"}, {"file jdel 1 \"diary\" " + list, "1././diary"}});
    for (const std::string& path : old) EXPECT_NE(Read(path).back(), '!');
}

// Which may lie beside the worlds. A script in there would run in each of them.
TEST_F(FileWords, TakeNoFolderOfTheGameForAWorld) {
    game.Write("Bootstrap/start.zlk");
    game.Write("Pictures/of old/dot.s16");
    // Pictures is merely the parent of a configured folder, and must be refused as a world all the
    // same.
    game.Set(MachineConfig(), "Images Directory", "Pictures/of old");
    game.Set(MachineConfig(), "Worlds Directory", ".");
    DirectoryManager::ReadFromConfigurationFiles();
    platform::MakeDirectory("Pond");
    Check({{"outv wnti \"Bootstrap\" outv wnti \"Pictures\" outv wnti \"Pond\"", "-1-12"}});
    // In lower case, bootstrap still has to count as the Bootstrap folder.
    for (const std::string folder : {"bootstrap", "Pictures"}) {
        theWorld->gameVariables.Get("engine_other_world") = ZELKVar(folder);
        testing::internal::CaptureStderr();
        RunThrough("file oope 2 \"frog.zlk\" 0 outs \"x\" file oclo delw \"" + folder + "\" load \"" + folder + "\"");
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("World::Delete"));
    }
    EXPECT_TRUE(Exists("Bootstrap/start.zlk"));
    EXPECT_FALSE(Exists("Bootstrap/Journal"));
    EXPECT_TRUE(Exists("Pictures/of old/dot.s16"));
    // Nor do the settings, which lie there, too.
    for (const char* const file : {"machine.cfg", "settings"}) game.Write(file);
    // The check below follows this link, so it also fails if the file behind it has gone.
    std::filesystem::create_symlink("settings", "user.cfg");
    for (const std::string file : {"machine.cfg", "user.cfg"}) {
        testing::internal::CaptureStderr();
        RunThrough("delw \"" + file + "\"");
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("World::Delete"));
        EXPECT_TRUE(std::filesystem::exists(file)) << file;
    }
    // An ordinary world can be deleted, which shows that delw does not simply refuse every name.
    RunThrough("delw \"Pond\"");
    EXPECT_FALSE(Exists("Pond"));
    // The list is kept outside the test, so it is emptied for the tests that follow.
    platform::SetForeignDirectories({});
}

TEST_F(FileWords, TellWhatIsNotWritten) {
    std::filesystem::create_directories("Journal/folder");
    // Each write to /dev/full fails for lack of space. The script hears of it not at outs but at
    // what flushes or ends the output: oflu, oclo or the next oope.
    std::filesystem::create_symlink("/dev/full", "Journal/full");
    const std::string full = Fail(RunError::Message, "Could not write ./Journal/full: No space left on device");
    Check({{"file oope 1 \"folder\" 0", Fail(RunError::Message, "Could not write ./Journal/folder: Is a directory")},
           {"file oope 1 \"full\" 0 outs \"lost\" file oclo", full},
           {"file oope 1 \"full\" 0 outs \"lost\" file oflu", full},
           {"file oope 1 \"full\" 0 outs \"lost\" file oope 1 \"next\" 0", full}});
}

// The folder of the current world is made anew, but a world that does not exist gets none just
// because a variable names it.
TEST_F(FileWords, WriteJournalsWhenTheFolderOfTheWorldHasGone) {
    theWorld->gameVariables.Get("engine_other_world") = ZELKVar("Nowhere");
    std::filesystem::remove_all("My Worlds/Meadow");
    RunThrough("file oope 0 \"diary\" 0 outs \"gone\"");
    EXPECT_EQ(Read("My Worlds/Meadow/Journal/diary"), "gone");
    RunThrough("file oope 2 \"diary\" 0");
    EXPECT_FALSE(Exists("My Worlds/Nowhere"));
}

TEST_F(FileWords, KeepAJournalUntilTheNextOneIsWritten) {
    game.Write("Journal/diary", "last year");
    // Until the new text is flushed, reading the journal gives the old one. The output stays open
    // after oflu, so the ! follows this year.
    RunThrough(
        "file oope 1 \"diary\" 0 outs \"this year\" file iope 1 \"diary\" sets game \"old\" innl file oflu outs \"!\"");
    EXPECT_EQ(theWorld->gameVariables.Get("old").GetString(), "last year");
    EXPECT_EQ(Read("Journal/diary"), "this year!");

    // What the limit does to a file, a full disk does too.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // The soft limit drops to 3 bytes, fewer than the 9 of next year. The hard limit stays, as an
    // ordinary process could not raise it again.
    const rlimit limit = {3, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
    const std::string result = RunThrough("file oope 1 \"diary\" 0 outs \"next year\" file oclo");
    // Limit and handler come back before the checks, since test output that goes to a file would
    // fall under the limit, too.
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);
    EXPECT_EQ(result, Fail(RunError::Message, "Could not write ./Journal/diary: File too large"));
    EXPECT_EQ(Read("Journal/diary"), "this year!");
}

// A game may have thousands of them.
TEST_F(FileWords, AddJournalsWithoutReadingTheirFolderAnew) {
    game.Write("Journal/diary", "x");
    const auto getListing = [] {
        struct stat state;
        stat("Journal", &state);
        return platform::GetListing("Journal", state);
    };
    RunThrough("file oope 1 \"first\" 0 outs \"1\" file oclo");
    // A weak pointer does not keep the listing alive, so it expires if the cache drops this object
    // for a new one. The size below then counts diary, first and second.
    const std::weak_ptr<const platform::Listing> kept = getListing();
    RunThrough("file oope 1 \"second\" 0 outs \"2\" file oclo");
    EXPECT_FALSE(kept.expired());
    EXPECT_EQ(getListing()->size(), 3u);
}

TEST_F(FileWords, NameFilesOfBodyParts) {
    game.Write("Images/a04c.c16");
    game.Write("Images/b50b.s32");
    // Numbers far out of range, among them the smallest 32-bit integer, still end at a04c. With
    // b50b there is no name as long as it has just the s32 file.
    Check({{"outs limb 0 1 1 0 0", "a04c"}, {"outs limb 0 -2147483648 2 99 7", "a04c"}, {"outs limb 1 2 2 0 1", ""}});
    game.Write("Images/b50b.c16");
    Check({{"outs limb 1 2 2 0 1", "b50b"}});
    // The caches outlive the test and would go on naming files of its folder.
    ClearBodyPartFileCaches();
}

TEST_F(FileWords, ListAndDeleteJournals) {
    game.Write("Journal/y.txt");
    game.Write("Journal/x.TXT");
    game.Write("Journal/z.log");
    game.Write("Journal/notes/n.txt");
    // The number is read without the end of its line, so the first innl yields the empty rest and
    // the other two yield paths.
    const std::string list = "outv inni outs innl outs innl outs \"|\" outs innl";
    // Matching ignores case, and x.TXT comes before y.txt although it was written later. Patterns
    // that lead out of the journal folder find nothing, and jdel leaves folders alone.
    Check({
        {"file glob 1 \"*.txt\" " + list, "2./Journal/x.TXT|./Journal/y.txt"},
        {"file glob 1 \"notes/*.txt\" " + list, "1./Journal/notes/n.txt|"},
        {"file glob 1 \"../*.cfg\" " + list + " file glob 1 \"/*\" " + list + " file glob 0 \"*\" " + list, "0|0|0|"},
        {"file jdel 1 \"Y.txt\" file jdel 1 \"none\" file jdel 1 \"\" file jdel 1 \"notes\"", ""},
    });
    EXPECT_FALSE(Exists("Journal/y.txt"));
    EXPECT_TRUE(Exists("Journal/notes/n.txt"));
}

TEST_F(FileWords, FindFilesOfTheGame) {
    game.Write("Images/dot.s16");
    game.Write("Shaders/dot.lxshad");
    // The number picks the folder: 2 finds the image and 12 the shader. The extension belongs to
    // the name, so dot alone is not found, and neither is a name with a path in it.
    Check({
        {"outv file exst 2 \"Dot.s16\" outv file exst 2 \"dot\" outv file exst 12 \"dot.lxshad\"", "101"},
        {"outv file exst 8 \"dot.s16\" outv file exst 0 \"machine.cfg\" outv file exst 15 \"dot.lxshad\"", "000"},
        {"outv file exst 2 \"../Images/dot.s16\" outv file exst 2 \"\"", "00"},
    });
}

TEST_F(FileWords, BringInScripts) {
    // The innermost folders are named by bits: 5 runs 1 and then 4, so order is set to 1 and
    // multiplied to 4. The other way round it would end as 1. Neither 0 nor -1 runs anything.
    game.Write("Bootstrap/Subboot 3/1/a.zlk", "setv game \"order\" 1");
    game.Write("Bootstrap/Subboot 3/2/a.zlk", "setv game \"order\" 9");
    game.Write("Bootstrap/Subboot 3/4/a.zlk", "mulv game \"order\" 4");
    game.Write("Images/hand.s16", MakeSpriteFile(1, {MakePlainImage(8, std::vector<uint16_t>(64, 5))}));
    AddAgent({2, 3, 4});
    Check({
        {"boot 3 0 0 boot 3 -1 0 outv game \"order\"", "0"},
        {"boot 3 5 0 outv game \"order\"", "4"},
        {"boot 3 2 1 outv game \"order\"", "9"},
    });
    // The last operand of boot 3 2 1 cleared the world, so the agent added above has gone, but
    // there is a pointer.
    EXPECT_EQ(GetAgentManager().CountByClassifier({2, 3, 4}), 0);
    EXPECT_TRUE(GetAgentManager().GetPointer().IsValid());
    EXPECT_EQ(theWorld->GetMap().GetMetaRoom(0), nullptr);

    // In ject, bit 1 stands for the remove part, 2 for the scripts and 4 for the install part.
    // With 5 the remove part runs first and no script is registered.
    game.Write("Bootstrap/020 things/Thing.ZLK", "outs \"install \"\nscrp 2 3 4 5\nstop\nendm\nrscr\nouts \"remove \"");
    // This one lies straight in Bootstrap, while ject looks in the folders below it.
    game.Write("Bootstrap/high.zlk", "outs \"too high\"");
    game.Write("Bootstrap/020 things/bad.zlk", "outs");
    Check({
        {"ject \"thing.zlk\" 5", "remove install "},
        {"ject \"none.zlk\" 7 ject \"high.zlk\" 7 ject \"../machine.cfg\" 7", ""},
    });
    const Scriptorium& scripts = theWorld->GetScriptorium();
    EXPECT_FALSE(scripts.FindExactScript({2, 3, 4, 5}));
    EXPECT_EQ(RunThrough("ject \"THING.zlk\" 2"), "");
    EXPECT_TRUE(scripts.FindExactScript({2, 3, 4, 5}));
    EXPECT_THAT(RunThrough("ject \"bad.zlk\" 4"), HasSubstr("020 things/bad.zlk"));
}

// Each file has a time of its own, but only once.
TEST_F(FileWords, DoNotBringInScriptsForEver) {
    // The script brings itself in twice, so with a limit on depth alone the runs would double at
    // each level: 20 levels would make about a million.
    game.Write("Bootstrap/020 things/twice.zlk", "ject \"twice.zlk\" 4 ject \"twice.zlk\" 4");
    const std::string output = RunThrough("ject \"twice.zlk\" 4 reps 100 setv va00 1 repe outs \"on\"");
    EXPECT_THAT(output, AllOf(HasSubstr("Too many scripts run inside one another"), EndsWith("on")));
    EXPECT_EQ(output.find("twice.zlk\n"), output.rfind("twice.zlk\n"));
    // On every machine one of these ends in time, and two of them don't.
    event = [](ZELKMachine&) {
        constexpr std::chrono::seconds wait(3);
        std::this_thread::sleep_for(wait);
        // Sleeping uses no processor time, so the three seconds are counted as work by hand.
        platform::CountAsWork(wait);
    };
    game.Write("Bootstrap/020 things/long.zlk", "testevent 0 reps 100 setv va00 1 repe");
    testing::internal::CaptureStderr();
    EXPECT_THAT(Run("loop ject \"long.zlk\" 4 ever"), HasSubstr("The script seemed frozen"));
    const std::string questions = testing::internal::GetCapturedStderr(), title = "ZELKMachine::UpdateVM";
    // The search for the second title starts one place after the first. If it finds the last one,
    // there is no third.
    EXPECT_EQ(questions.find(title, questions.find(title) + 1), questions.rfind(title)) << "nobody waits a third time";
}

TEST_F(FileWords, ReadTheCatalogue) {
    // The file is written after the catalogue was read, so reaq gives 0 until reaf. The tags with
    // 4x and with two numbers must not be taken for a classifier.
    game.Write("Catalogue/more.catalogue",
               "TAG \"Kind 2 21 31\" \"a\" TAG \"Kind 2 21 5\" \"b\" \"b1\" TAG \"Kind 2 21 0\" \"c\" "
               "TAG \"Kind 2 21 4x\" \"d\" TAG \"Kind 2 21\" \"e\" TAG \"Kind 1 99 99\" \"f\" TAG \"Odd 0 0 0\" \"g\"");
    const auto error = [](const std::string& text) { return "[Catalogue Error: " + text + "]"; };
    // The word wild puts zeros in place of numbers it cannot find: 2 21 7 ends at Kind 2 21 0. For
    // wilc, zeros in the request are open: 2 0 5 finds Kind 2 21 5, whose string 1 is b1.
    Check({
        {"outv reaq \"Kind 2 21 5\" reaf outv reaq \"Kind 2 21 5\" outv rean \"Kind 2 21 5\" outs read \"Kind 2 21 5\" "
         "1",
         "012b1"},
        {"outv rean \"none\" outs read \"none\" 0",
         error("CLE0015: Couldn't find Tag \"none\"") + error("CLE0016: Couldn't find Tag \"none\"")},
        {"outs wild 2 21 31 \"Kind\" 0 outs wild 2 21 7 \"Kind\" 0 outs wild 3 1 1 \"Odd\" 0", "acg"},
        {"outs wild 3 1 1 \"Kind\" 0", error("CLE0016: Couldn't find Tag \"Kind 0 0 0\"")},
        {"outs wilc 2 21 0 \"Kind\" 0 outs wilc 2 0 5 \"Kind\" 1 outs wilc 0 0 0 \"Kind\" 0 outs wilc 2 22 0 \"Kind\" "
         "0",
         "cb1f"},
        {"outs wilc 2 21 31 \"Kind\" 1", error("CLE0012: Index 1 out of range 0 to 0 for tag Kind 2 21 31")},
    });
}
