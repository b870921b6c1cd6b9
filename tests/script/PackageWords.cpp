/*
 * Builds packages of agents in a temporary game directory and drives the pray words over them:
 * walking and reading chunks, injecting scripts, copying the files that an agent depends on, and
 * making and deleting packages. Pack writes the tags into a chunk and refreshes the manager; the
 * scripts then name that chunk. The results are told by printed codes, by game variables that
 * injected scripts set, and by files on disk. Several tests go on from the state that their
 * earlier steps left, so the order of steps matters.
 */
#include <gmock/gmock.h>

#include "app/App.h"
#include "common/pray/PrayManager.h"
#include "platform/Files.h"
#include "script/compiler/MacroScript.h"
#include "script/machine/RunErrors.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/world/WorldTest.h"

using testing::EndsWith;
using testing::HasSubstr;

namespace {

class PackageWords : public WorldTest {
  protected:
    PackageWords() {
        DirectoryManager::SetCurrentWorldName([] { return theWorld->name; });
        App::SetUpPrayDirectories();
        GetPrayManager().SetFileExtensions({"agents"});
    }
    // The manager is shared and not owned by the fixture, so it has to forget these directories
    // and their chunks before another test uses it.
    ~PackageWords() override {
        GetPrayManager().resourceDirectories.clear();
        GetPrayManager().Refresh();
    }

    // Adds a chunk to a package that the words then know.
    static void Pack(const std::string& name, const StringIntGroup& tags, const std::string& type = "AGNT") {
        GetPrayManager().AddChunkToFile(name, type, "My Agents/test.agents", tags.Write());
        GetPrayManager().Refresh();
    }
    // Gives the smallest set of tags that can be injected: no dependencies, and script tags
    // numbered from 1, so two texts become "Script 1" and "Script 2" with a count of 2. Tests
    // damage the returned copy to provoke each failure.
    static StringIntGroup MakeAgent(const std::vector<std::string>& scripts) {
        StringIntGroup tags;
        tags.SetInteger("Agent Type", 0);
        tags.SetInteger("Dependency Count", 0);
        tags.SetInteger("Script Count", int32_t(scripts.size()));
        for (size_t i = 0; i < scripts.size(); ++i) tags.SetString("Script " + std::to_string(i + 1), scripts[i]);
        return tags;
    }
    // Prints the result code directly followed by the report, so "-1Script 2" is code -1 and
    // report "Script 2". The variable is made an empty string first, and the 1 after the name asks
    // for a real injection.
    static std::string Inject(const std::string& name, const std::string& variable = "va00") {
        return RunThrough("sets " + variable + " \"\" outv pray injt \"" + name + "\" 1 " + variable + " outs " +
                          variable);
    }
};

}  // namespace

TEST_F(PackageWords, WalkFromOneToTheNext) {
    for (const char* const name : {"b", "a", "c"}) Pack(name, {});
    Pack("other", {}, "MISC");
    const auto walk = [](const std::string& word) {
        std::string all;
        for (const char* const from : {"a", "b", "c", "B", ""})
            all += RunThrough("outs pray " + word + " \"AGNT\" \"" + from + "\" outs \",\"");
        return all;
    };
    // The five answers belong to the starts a, b, c, B and the empty name. prev and next go round
    // at the ends, while back and fore give an empty name there. "B" is not taken for "b": like
    // the empty name it is unknown, and leads to the last chunk or to the first.
    EXPECT_EQ(walk("prev"), "c,a,b,c,c,");
    EXPECT_EQ(walk("next"), "b,c,a,a,a,");
    EXPECT_EQ(walk("back"), ",a,b,c,c,");
    EXPECT_EQ(walk("fore"), "b,c,,a,a,");
    // A type without chunks gives an empty name, and "AGNTS" does not match "AGNT", so only the
    // counts 3 and 0 are printed.
    Check({{"outs pray next \"NONE\" \"a\" outv pray coun \"AGNT\" outv pray coun \"AGNTS\"", "30"}});
}

TEST_F(PackageWords, ReadTags) {
    StringIntGroup tags;
    tags.SetInteger("number", 7);
    tags.SetString("text", "words");
    Pack("a", tags);
    const std::string missing = "[Chunk not found in PrayManager::GetChunk - none]";
    // pray test answers 3 before the chunk has been read, 1 afterwards and 0 for an unknown chunk;
    // pray garb brings it back to 3. A tag of the other type counts as absent, so the default is
    // given: 2.5 as the integer 2, and "d" for the string.
    Check({
        {"outv pray test \"a\" outv pray agti \"a\" \"number\" 1 outv pray test \"a\" outv pray test \"none\"", "3710"},
        {"outv pray agti \"a\" \"text\" 2.5 outs pray agts \"a\" \"text\" \"d\" outs pray agts \"a\" \"number\" \"d\"",
         "2wordsd"},
        {"outv pray size \"a\" pray garb 0 outv pray test \"a\"", std::to_string(tags.Write().size()) + "3"},
        {"outv pray agti \"none\" \"x\" 1 outs pray agts \"none\" \"x\" \"\" outv pray size \"none\"",
         missing + missing + missing},
    });
}

TEST_F(PackageWords, InjectAgents) {
    Pack("good", MakeAgent({"setv game \"first\" 1", "setv game \"second\" 2"}));
    // With 0 after the name the agent is only examined: the code is 0 and the game variable is
    // still unset.
    Check({{"outv pray injt \"good\" 0 va00 outv va00 outv game \"first\"", "000"}});
    EXPECT_EQ(Inject("good"), "0");
    Check({{"outv game \"first\" outv game \"second\"", "12"}});

    Pack("bad", MakeAgent({"setv game \"first\" 3", "outs \"said \" kill null", "setv game \"second\" 3"}));
    // The report names the failing script and goes on with what it had printed. Script 1 has
    // already run and is not undone, and script 3 is not reached, hence "32" below: first is the
    // new 3, second is still 2.
    EXPECT_THAT(Inject("bad"), HasSubstr("-2Script 2said "));
    Check({{"outv game \"first\" outv game \"second\"", "32"}});
    Pack("silent", MakeAgent({"kill null"}));
    // A script that printed nothing has the text of its error in the report instead, on a new
    // line.
    EXPECT_THAT(Inject("silent"), HasSubstr("-2Script 1\n" + GetRunErrorText(RunError::NoAgent)));
    // The scripts may have deleted a variable with a name.
    EXPECT_THAT(Inject("bad", "game \"report\""), HasSubstr(GetRunErrorText(RunError::VariableFreed)));

    StringIntGroup short1 = MakeAgent({"setv game \"first\" 4"});
    // The count promises a script that has no tag. The code is -1 and the report is the name of
    // the missing tag.
    short1.SetInteger("Script Count", 2);
    Pack("short", short1);
    EXPECT_EQ(Inject("short"), "-1Script 2");
    StringIntGroup needy = MakeAgent({});
    // A dependency is counted but not described, so the scan fails before any script could matter.
    needy.SetInteger("Dependency Count", 1);
    Pack("needy", needy);
    EXPECT_EQ(Inject("needy"), "-3Failed Dependency Scan");
    StringIntGroup countless = MakeAgent({});
    countless.integerTags.erase("Script Count");
    Pack("countless", countless);
    EXPECT_EQ(Inject("countless"), "-2");
    // Still the 3 from "bad": script 1 of "short" would have set 4, but the missing second script
    // was noticed before the first one ran.
    Check({{"outv game \"first\"", "3"}});
}

// All of an agent is new, or nothing: its scripts, whatever text they stand in, and its files.
TEST_F(PackageWords, LeaveAnAgentAloneThatIsBusy) {
    InstallScript({1, 2, 3, 4}, "stop");
    MacroScript& running = *theWorld->GetScriptorium().FindScript({1, 2, 3, 4});
    // The first text installs a new script, and only the second one replaces the script that is in
    // use. A check made while installing would therefore come too late.
    StringIntGroup agent = MakeAgent({"scrp 1 2 3 5\nstop\nendm", "scrp 1 2 3 4\nstop stop\nendm"});
    agent.SetInteger("Dependency Count", 1);
    agent.SetString("Dependency 1", "notes.wav");
    agent.SetInteger("Dependency Category 1", 1);
    Pack("busy", agent);
    GetPrayManager().AddChunkToFile("notes.wav", "FILE", "My Agents/test.agents", "new");
    // A script with a use counts as running and may not be replaced.
    running.AddUse();
    EXPECT_THAT(Inject("busy"), HasSubstr("-2Script 2\n"));
    // Still one classifier: 1 2 3 5 was not installed, although its text comes first.
    EXPECT_EQ(theWorld->GetScriptorium().GetClassifiers().size(), 1u);
    EXPECT_FALSE(Exists("Sounds/notes.wav"));
    running.RemoveUse();
    // The same package goes in as soon as the use is gone, so the refusal left nothing behind that
    // blocks a second attempt.
    EXPECT_EQ(Inject("busy"), "0");
    EXPECT_TRUE(Exists("Sounds/notes.wav"));
    // Scripts beyond the count are none of the agent's.
    MacroScript& renewed = *theWorld->GetScriptorium().FindScript({1, 2, 3, 4});
    // The use is put on the script looked up after the injection, because `running` refers to the
    // one that was replaced.
    renewed.AddUse();
    agent.SetInteger("Script Count", 1);
    // This text would replace the script in use, but with a count of 1 it is not considered.
    agent.SetString("Script 2", "scrp 1 2 3 4\nstop\nendm");
    Pack("shorter", agent);
    EXPECT_EQ(Inject("shorter"), "0");
    renewed.RemoveUse();
}

// The script may remove the agent whose variable takes the report.
TEST_F(PackageWords, ReportToAnAgentThatIsGone) {
    Pack("bad", MakeAgent({"enum 2 3 4 kill targ next kill null"}));
    AddAgent({2, 3, 4});
    // va01 holds the agent and the report is meant for its variable 5. The injected script kills
    // that agent and then fails on null, yet the code -2 still reaches the caller.
    EXPECT_THAT(RunThrough("enum 2 3 4 seta va01 targ next outv pray injt \"bad\" 1 avar va01 5"), "-2");
    EXPECT_EQ(GetAgentManager().CountByClassifier({2, 3, 4}), 0);
}

TEST_F(PackageWords, InstallFilesThatAgentsNeed) {
    StringIntGroup tags;
    // `tags` is captured by reference and grows from step to step, and each scan packs its present
    // state under a new name. So every step shows which lack is found next.
    const auto scan = [&](const std::string& name) {
        Pack(name, tags);
        return RunThrough("outv pray deps \"" + name + "\" 1");
    };
    EXPECT_EQ(scan("1"), "-1");
    tags.SetInteger("Agent Type", 0);
    EXPECT_EQ(scan("2"), "-2");
    tags.SetInteger("Dependency Count", 3);
    tags.SetString("Dependency 1", "dot.s16");
    tags.SetInteger("Dependency Category 1", 8);
    // Category 8 is refused, with a code of its own, before the missing tags of the later
    // dependencies are noticed.
    EXPECT_EQ(scan("3"), "7");
    tags.SetInteger("Dependency Category 1", 2);
    // The second dependency has no name yet; once it has one, its missing category gives -10.
    EXPECT_EQ(scan("4"), "-4");
    tags.SetString("Dependency 2", "../dot.lxshad");
    EXPECT_EQ(scan("5"), "-10");
    tags.SetInteger("Dependency Category 2", 12);
    tags.SetInteger("Dependency Count", 2);
    // The tags are complete now. A positive code is the number of the first dependency whose file
    // is found nowhere: 1 for dot.s16, then 2 once that has been packed.
    EXPECT_EQ(scan("6"), "1");
    GetPrayManager().AddChunkToFile("dot.s16", "FILE", "My Agents/test.agents", "picture");
    EXPECT_EQ(scan("7"), "2");
    // "../dot.lxshad" is looked up and written as "_dot.lxshad": the leading dots go and the slash
    // becomes an underscore, so the file cannot leave its directory.
    GetPrayManager().AddChunkToFile("_dot.lxshad", "FILE", "My Agents/test.agents", "shader");
    EXPECT_EQ(scan("8"), "0");
    EXPECT_EQ(platform::ReadWholeFile("Images/dot.s16"), "picture");
    EXPECT_EQ(platform::ReadWholeFile("Shaders/_dot.lxshad"), "shader");
    // 0 means found or copied, 1 means failed. Categories 8, 13 and 0 are refused even for a file
    // that exists.
    Check({{"outv pray file \"dot.s16\" 2 0 outv pray file \"dot.s16\" 1 1 outv pray file \"none\" 2 1", "001"},
           {"outv pray file \"dot.s16\" 8 1 outv pray file \"dot.s16\" 13 1 outv pray file \"dot.s16\" 0 1", "111"}});
}

TEST_F(PackageWords, MakeAndDeletePackages) {
    game.Write("My Worlds/Meadow/Journal/kite.txt", "\"en\" group AGNT \"Kite\" \"Agent Type\" 5");
    // The journal of the game itself, read when the first argument is 1; "/kite.txt" is found
    // there as "_kite.txt". With 0 the journal of the world is read.
    game.Write("Journal/_kite.txt", "\"en\" inline FILE \"notes\" \"missing\"");
    EXPECT_THAT(RunThrough("outv pray make 0 \"kite.txt\" 0 \"kite.agents\" va00 outs va00"), EndsWith("***END***\n"));
    // The new package is not counted until pray refr has run, hence 0 and then the 5 from the
    // source.
    Check({{"outv pray coun \"AGNT\" pray refr outv pray agti \"Kite\" \"Agent Type\" 0", "05"}});
    EXPECT_THAT(RunThrough("outv pray make 1 \"/kite.txt\" 1 \"kite.agents\" va00 outs va00"),
                EndsWith("couldn't open the file missing :(\n"));
    Check({{"outv pray kill \"none\" outv pray kill \"Kite\" outv pray coun \"AGNT\"", "010"}});
    EXPECT_FALSE(Exists("My Agents/kite.agents"));
    // Somebody has put another package in its place since the last refresh.
    EXPECT_THAT(RunThrough("outv pray make 0 \"kite.txt\" 0 \"kite.agents\" va00 pray refr"), "0");
    // The manager still lists Kite in this file, but the file no longer holds it, so the kill must
    // fail and leave the file alone.
    game.Write("My Agents/kite.agents", "PRAY");
    Check({{"outv pray kill \"Kite\"", "0"}});
    EXPECT_TRUE(Exists("My Agents/kite.agents"));
    platform::DeleteFile("My Agents/kite.agents");
    EXPECT_THAT(RunThrough("outv pray make 0 \"kite.txt\" 0 \"kite.agents\" va00 pray refr"), "0");
    // A directory of the same name cannot be deleted as a package. The assertion stops the test
    // here, since the check below would mean nothing without that directory.
    ASSERT_TRUE(platform::DeleteFile("My Agents/kite.agents") && platform::MakeDirectory("My Agents/kite.agents"));
    Check({{"outv pray kill \"Kite\"", "0"}});

    platform::DeleteTree("My Worlds/Meadow/Journal");
    EXPECT_THAT(RunThrough("outv pray make 0 \"kite.txt\" 0 \"kite.agents\" va00 outs va00"),
                HasSubstr("1Embedded PRAYBuilder could not change directory to "));
}
