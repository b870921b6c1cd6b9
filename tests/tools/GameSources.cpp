/*
 * Makes small but whole games from text sources in a temporary folder and checks what comes of it:
 * the files made, the message about a mistake, or the hints on stderr. A test starts with a copy
 * of games/least and one package beside it, changes some sources and makes the game, mostly
 * through Make, whose empty answer means success. Many tests make the game several times in the
 * same folder, so what one try leaves behind is there for the next. That order matters: a number
 * of them check just how an earlier try, failed or not, bears on a later one.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <regex>

#include "common/Catalogue.h"
#include "common/pray/PrayManager.h"
#include "script/language/ZELKDescription.h"
#include "tests/Programs.h"
#include "tests/Support.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// The least game, with some sources more.
class GameSources : public testing::Test {
  protected:
    GameSources() {
        LoadLanguage();
        folder.Write("source/packages/frog.pray", "\"en\" group AGNT \"Frog\"");
        folder.Write("source/packages/frog.zlk", "");
        // The source folder exists by now, with the package in it, and a recursive copy merges
        // into it. Without an option to overwrite, the copy would throw if games/least had a
        // frog.pray or frog.zlk of its own in its packages.
        std::filesystem::copy(GetSourcePath("games/least"), folder / "source",
                              std::filesystem::copy_options::recursive);
    }
    // Making a game has filled it with what that game says.
    ~GameSources() override { LoadEngineCatalogue(); }

    // What is wrong, as its author reads it, but for the folder; empty when all is well.
    std::string Make() const {
        // A message begins with the full path of the source, so cutting off as many characters as
        // the folder's part has leaves "user.cfg: cannot be read", for example. That holds for
        // messages about sources only. Any exception but a SourceError passes through and fails
        // the test.
        try {
            MakeGame(folder / "source", folder / "made");
            return "";
        } catch (const SourceError& error) {
            return std::string(error.what()).substr((folder / "source/").size());
        }
    }

    const TestFolder folder;
};

}  // namespace

TEST_F(GameSources, TellTheLineOfTheFirstMistake) {
    // The untouched game has to succeed first; otherwise a case below could fail for a reason that
    // has nothing to do with its text. It also means that the cases meet a folder in which a game
    // has been made already.
    ASSERT_EQ(Make(), "");
    // The answer is what follows the file in the message, and just its beginning has to fit. The
    // first case thus expects "machine.cfg:2: a line holds a name and a value", whatever comes
    // after. A mistake that belongs to no line, such as a missing setting, has no number after the
    // file.
    const struct {
        std::string file;
        std::string text;
        std::string answer;
    } cases[] = {
        {"machine.cfg", "\"Game Name\" A\n\"Main Directory\" a b", ":2: a line holds a name and a value"},
        {"machine.cfg", "\"Game Name\" A\n", ": the line \"Main Directory\" is missing"},
        {"scripts/a/toad.zlk", "* A toad.\n\nscrp 2 5 2 1\n\n* Hop\n\tsetv va00 1\n\tvelo 5\nendm\n",
         ":7: A number was expected"},
        {"scripts/a/toad.zlk", "scrp 2 5 2 1\nendm\nscrp 2 5 2 2\n\tdoif 1 eq 1 * why\n\t\tstop\nendm\nouts \"a\"\n",
         ":5: The script ends inside a block"},
        {"scripts/a/toad.zlk", "outs \"a\"\nendm\n\nouts \"b\" hop", ":4: A command was expected (at \"hop\")"},
        {"scripts/a/toad.zlk", "outs \"a\"\nscrp 2 5 2\nendm", ":2: four numbers must follow scrp"},
        {"scripts/a/toad.zlk", "rscr\nendm\nscrp 2 5 2 1\nendm", ":3: nothing can follow the script for the removal"},
        {"catalogue/toad.catalogue", "TAG \"a\"\nARRAY \"b\" 2\n\"c\"\n", ":2: Number of strings doesn't match"},
        {"catalogue/toad.catalogue", "TAG \"a\"\n\"open\n\"b\"\n", ":2: Error parsing file"},
        {"catalogue/toad.catalogue", "\nTAG \"Agent Categories\"\n",
         ":2: Tag identifier clash: \"Agent Categories\" stands in " + (folder / "source/catalogue/least.catalogue")},
        {"sprites/toad.pic", "gallery toad png", ":1: \"png\" is no format"},
        {"sprites/toad.pic", "gallery toad s16\nsize 8 8\nframe\ngallery frog s16",
         ":4: each gallery has a file of its own, and this one has \"toad\""},
        {"sprites/toad.pic", "gallery toad s16\nsize 8 8\nframe\npath fill 000000", ":4: a path needs points"},
        {"sprites/toad.pic", "gallery toad s16\nsize 8 1e9", ":2: \"1e9\" must be a whole number from 1 to 65535"},
        {"sprites/toad.pic", "gallery dot s32\nsize 8 8\nframe",
         ": " + (folder / "source/sprites/dot.pic") + " makes Images/dot.s32 already"},
        // The game would find one of them only.
        {"sprites/toad.pic", "gallery DOT s32\nsize 8 8\nframe",
         ": " + (folder / "source/sprites/dot.pic") + " makes Images/dot.s32 already"},
        {"body/toad.pic", "kind male z\nages 0 1\npart a\nside\npart a\nside", ":5: Images/a00z.c16 is made twice"},
        {"body/toad.pic", "kind male z\nages 0 1\npart b\nside\n joint nekc 6 -14",
         ":5: this part has no joint \"nekc\", but neck, left-hip,"},
        {"body/toad.pic", "kind male z\nages 0 1\npart a\ngroup round\nface eye round\nside\n at eye 0 0\n at eyy 3 0",
         ":8: no face above has \"eyy\""},
        {"sounds/toad.tune", "sound croak\n\nsound croak", ":3: Sounds/croak.wav is made twice"},
        {"scenes/toad.pic", "gallery toad blk\nsize 1000 640\nframe", ":3: the sides of a blk background must be"},
        {"sprites/a.font", "height 2\nletters A B\n", ":2: a number from 0 to 255 is missing"},
        {"sprites/a.font", "height 2\nletters 0 A B\n x. .o", ":3: \".o\" must be drawn with x for ink"},
        {"sounds/toad.tune", "sound croak\n\n sine over 80 ms", ":3: a tone needs a pitch"},
        {"sounds/toad.tune", "sound croak\n noise from -5 over 80", ":2: \"from\" needs a number from 0 to 600000"},
        {"sounds/toad.tune", "midi song\n note 60 over x", ":2: a number of beats"},
        {"music/none.music", "Track(T) {\n Wave(high) }", ":2: \"Wave\" does not belong here"},
        {"music/none.music", "Track(T) {\n LoopLayer(A) {\n Wave(high) }\n}", ":3: no file beside it has the sound"},
        {"music/none.music", "Track(Frühling) {", ":1: \"ü\" stands where a"},
        {"shaders/toad.frag", "\uFEFF#version 450\n", ":1: a shader cannot begin with a byte order mark"},
        {"genetics/toad.genome", "include frog\n", ":1: there is no frog.genome beside it"},
        {"packages/toad.pray", "\"en\"\ngroup AGNT \"Toad\"\n\"Agent Type\" zero\n", ":3: The only valid symbol"},
        {"packages/toad.catalogue", "\nARRAY \"a\" 2 \"b\"", ":2: Number of strings doesn't match"},
        {"catalogue/toad.catalogue", "TAG \"a\"\n\"Kröte → Teich\"\n", ":2: the game has no letter \"→\""},
        {"scripts/a/toad.zlk", "outs \"Kröte\"\nhüpf", ":2: A command was expected (at \"hüpf\")"},
        {"packages/toad.pray", "\"en\"\n", ": nothing is in this package"},
        {"packages/toad.pray",
         "\"en\" group AGNT \"A\" \"Agent Type\" 0 \"Dependency Count\" 0\n\"Script Count\" 2\n\"Script 1\" \"\"",
         ":2: \"Script Count\" is 2, but there is no \"Script 2\""},
        {"packages/toad.pray",
         "\"en\" group AGNT \"A\" \"Agent Type\" 0 \"Script Count\" 0\n\"Dependency Count\" 0 \"Dependency 1\" "
         "\"a.s16\"",
         ":2: \"Dependency Count\" is 0, but there is \"Dependency 1\" too"},
        {"packages/toad.pray",
         "\"en\" group AGNT \"A\" \"Agent Type\" 0 \"Script Count\" 0 \"Dependency Count\" 1 \"Dependency 1\" "
         "\"a.s16\"\n"
         "\"Dependency Category 1\" 8",
         ":2: 8 is no category of files"},
        {"packages/toad/frog.pray", "\"en\"",
         ": " + (folder / "source/packages/frog.pray") + " makes My Agents/frog.agents already"},
        {"packages/toad/frog.zlk", "outs \"\"",
         ": " + (folder / "source/packages/frog.zlk") + " makes frog.zlk already"},
        {"packages/toad.pray", "\"en\"\nbundle", ":2: Expecting group or inline."},
        {"packages/toad.pray", "\"en\"\ninline FILE \"a.s16\"\n\"a.s16\"", ":3: Oh dear, couldn't open the file a.s16"},
    };
    for (const auto& [file, text, answer] : cases) {
        // This must be asked before the case is written, since writing creates the file.
        // Afterwards a source that the game had, such as machine.cfg, gets its old text back, and
        // one that came with the case is removed, so that the next case meets no mistake but its
        // own.
        const bool isNew = !std::filesystem::exists(folder / ("source/" + file));
        const std::string before = folder.Read("source/" + file);
        folder.Write("source/" + file, text);
        // The second time as well, though some files have been made by then.
        for (int i = 0; i < 2; ++i) EXPECT_THAT(Make(), testing::StartsWith(file + answer)) << text;
        folder.Write("source/" + file, before);
        if (isNew) std::filesystem::remove(folder / ("source/" + file));
    }
    // Shows that the cases have been undone, and that so many failed tries have left nothing
    // behind that would stop a good one.
    EXPECT_EQ(Make(), "");
}

// What is made of a genome is the same then, but creatures would pass over the new kind of thing.
TEST_F(GameSources, AreComparedWithACatalogueThatChanges) {
    // A genome is checked against the catalogue in either folder. The genome itself stays as it is
    // between the two tries, so a maker that looked for changes in the genome alone would miss the
    // mistake.
    for (const char* const place : {"genetics", "packages"}) {
        // The lobe has 1x1 neurons, which is enough as long as the catalogue names one kind of
        // thing.
        const std::string genome = folder.Write("source/" + std::string(place) + "/toad.genome",
                                                "genus 0\nlobe noun time=1 size=1x1 tissue=0\n");
        ASSERT_EQ(Make(), "");
        const std::string before = folder.Read("source/catalogue/least.catalogue");
        // Two arrays grow by one text here: 1 "animal" becomes 2 "animal" "0 0 0", and 1 "2 5 0"
        // becomes 2 "2 5 0" "0 0 0". Both must grow, because a catalogue whose arrays differ in
        // length is refused for that reason, before the genome's one neuron for two kinds could be
        // noticed.
        folder.Write("source/catalogue/least.catalogue",
                     std::regex_replace(before, std::regex("1 (\"animal\"|\"2 5 0\")"), "2 $1 \"0 0 0\""));
        EXPECT_THAT(Make(), HasSubstr("toad.genome:2: the lobe \"noun\" needs a neuron for each of the 2"));
        // Put back for the second round, which begins with a game that can be made.
        folder.Write("source/catalogue/least.catalogue", before);
        std::filesystem::remove(genome);
    }
}

TEST_F(GameSources, ReplaceGenesOfTheSameVariantOnly) {
    const std::string common = "genus 0\nappearance head variant=1 genus=0\ngait 1 3 variant=1\n";
    folder.Write("source/genetics/frog.genome", common + "gait 1 4 variant=2\n");
    folder.Write("source/genetics/newt.genome",
                 "include frog\ngait 1 5 variant=2\nappearance head variant=2 genus=0\n");
    // This spells out what newt must become. Its gait 1 5 takes the place of frog's gait 1 4, as
    // both have variant=2, while gait 1 3 with variant=1 stays. With the head it is different:
    // variant=2 replaces the one with variant=1, so there the variant does not keep two genes
    // apart.
    folder.Write("source/genetics/toad.genome",
                 std::regex_replace(common, std::regex("head variant=1"), "head variant=2") + "gait 1 5 variant=2\n");
    ASSERT_EQ(Make(), "");
    // Comparing the bytes compares the order of the genes as well: newt names the gait before the
    // head, toad the head before the gaits, and the files are still the same.
    EXPECT_EQ(folder.Read("made/Genetics/newt.gen"), folder.Read("made/Genetics/toad.gen"));
}

// By the program: the tests know all words anyway.
TEST_F(GameSources, MaySayAllThatTheLanguageHas) {
    // A command can begin a line, but a word that gives a value needs a command before it that
    // takes such a value. An integer word is therefore written after "setv va00 ". A word of a
    // table that is not listed here makes at() throw, so a new kind of word cannot slip by
    // untested.
    const std::map<int32_t, std::string> beginnings = {
        {CommandTable, ""}, {IntegerTable, "setv va00 "}, {StringTable, "sets va00 "}, {AgentTable, "seta va00 "}};
    // The simplest operand for each letter that a word can have among its parameter types. A
    // letter without an entry makes at() throw, too.
    const std::map<char, std::string> operands = {{'i', "0"},    {'f', "0.5"},  {'d', "0"},
                                                  {'s', "\"\""}, {'a', "targ"}, {'v', "va00"},
                                                  {'m', "0"},    {'b', "[]"},   {'c', "1 eq 1"}};
    std::string script;
    for (const ZELKDescription::Table& table : theZELKDescription.GetTables())
        for (const CommandDescription& word : table) {
            // Words without a parent are left out. For the others it is the parent's table that
            // decides the beginning, not the table in which the loop finds the word.
            if (word.parentName.empty()) continue;
            script += beginnings.at(word.parentTableIndex) + word.GetFullName();
            for (const char type : word.parameterTypes) script += " " + operands.at(type);
            script += "\n";
        }
    // Without this check, a loop that found no words would leave an empty script, and that would
    // pass everything below. The line also shows the form of an entry: a command, so nothing
    // before it, then its full name "NET: LINE" and the operand 0 for its one parameter.
    ASSERT_THAT(script, HasSubstr("\nNET: LINE 0\n"));
    folder.Write("source/scripts/all.zlk", script);
    const ProgramEnd end = RunProgram("makegame", {"source", "made"}, folder.Path());
    EXPECT_EQ(end.exitCode, 0) << end.output;
    EXPECT_EQ(folder.Read("made/Bootstrap/all.zlk"), script);
}

// A game that runs would show one half of a change without the other.
TEST_F(GameSources, ChangeTheGameOnlyWhenAllAreSound) {
    folder.Write("source/scripts/pond/toad.zlk", "outs \"toad\"\n");
    ASSERT_EQ(Make(), "");
    std::filesystem::remove_all(folder / "source/scripts/pond");
    folder.Write("source/scripts/frog.zlk", "outs \"frog\"\n");
    // A gallery without a format is the mistake. The two changes before it are sound in
    // themselves, one script gone and one new, yet neither may show in the made game as long as
    // this picture cannot be made.
    folder.Write("source/sprites/frog.pic", "gallery frog");
    EXPECT_THAT(Make(), HasSubstr("frog.pic:1"));
    EXPECT_FALSE(std::filesystem::exists(folder / "made/Bootstrap/frog.zlk"));
    EXPECT_TRUE(std::filesystem::exists(folder / "made/Bootstrap/pond/toad.zlk"));

    folder.Write("source/sprites/frog.pic", "gallery frog s16\nsize 8 8\nframe");
    EXPECT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/Bootstrap/frog.zlk"), "outs \"frog\"\n");
    // The whole folder is gone, not just the script in it, since its last source went away.
    EXPECT_FALSE(std::filesystem::exists(folder / "made/Bootstrap/pond"));
}

// The engine writes into the settings when somebody has played: then they are newer than their source.
TEST_F(GameSources, GetNewSettingsIntoAGameThatWasPlayed) {
    folder.Write("source/user.cfg", "FullScreen 0\nLanguage en\n");
    ASSERT_EQ(Make(), "");
    folder.Write("source/user.cfg", "FullScreen 0\nLanguage de\nMaxFPS 30\n");
    // Each line here has its own fate. FullScreen is 0 in both sources, so the player's 1 stays.
    // Language went from en to de in the source, so the source wins. WindowGeometryX is in the
    // played file alone and stays. MaxFPS is new in the source and is added at the end.
    const std::string played = "FullScreen 1\nLanguage en\nWindowGeometryX 5\n";
    const std::string path = folder.Write("made/user.cfg", played);
    // An hour ahead is later than anything the test writes, however coarse the file times of the
    // disk are. Without it, the played file could bear the same time as the made one.
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    ASSERT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/user.cfg"), "FullScreen 1\nLanguage de\nWindowGeometryX 5\nMaxFPS 30\n");
}

TEST_F(GameSources, KeepTheCommentsOfSettingsAfterAMistake) {
    const std::string settings = "# In a window\nFullScreen 0\n", server = "\"Override Server\" pond.example # ours\n";
    folder.Write("source/user.cfg", settings);
    folder.Write("source/server.cfg", server);
    folder.Write("source/scripts/toad.zlk", "hop");
    // The mistake comes while no settings have been made yet. The next try must still take both
    // files over whole, as the exact comparisons below show: the comment above FullScreen and the
    // one behind the server's name are kept.
    EXPECT_THAT(Make(), HasSubstr("toad.zlk:1"));
    folder.Write("source/scripts/toad.zlk", "");
    EXPECT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/user.cfg"), settings);
    EXPECT_EQ(folder.Read("made/server.cfg"), server);

    // What was played between the mistake and its mend counts, too.
    folder.Write("source/user.cfg", settings + "Language de\n");
    folder.Write("source/scripts/toad.zlk", "hop");
    // The failed try has seen the new line "Language de", but must not count as the last one that
    // was made. If it did, the line could pass for an old one at the next try and be left out of
    // the player's file.
    EXPECT_THAT(Make(), HasSubstr("toad.zlk:1"));
    const std::string path = folder.Write("made/user.cfg", "# In a window\nFullScreen 1\n");
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    std::filesystem::remove(folder / "source/server.cfg");
    folder.Write("source/scripts/toad.zlk", "");
    EXPECT_EQ(Make(), "");
    // FullScreen stays 1, because the source has said 0 all along; Language is new since the last
    // game that was made, and is added.
    EXPECT_EQ(folder.Read("made/user.cfg"), "# In a window\nFullScreen 1\nLanguage de\n");
    // Settings without a source go away like any other made file.
    EXPECT_FALSE(std::filesystem::exists(folder / "made/server.cfg"));
}

// A catalogue whose source has another name now says everything twice until the game is complete.
TEST_F(GameSources, CanChangeTheirNames) {
    ASSERT_EQ(Make(), "");
    // The text stays the same, so the new source repeats each tag of the old made file. Two
    // sources with the same tag are a mistake, as the case with the "Tag identifier clash" shows;
    // here one of the two is a leftover and must not be held against the other.
    std::filesystem::rename(folder / "source/catalogue/least.catalogue", folder / "source/catalogue/most.catalogue");
    EXPECT_EQ(Make(), "");
    EXPECT_FALSE(std::filesystem::exists(folder / "made/Catalogue/least.catalogue"));
}

// What an earlier try has left does not keep its old name.
TEST_F(GameSources, CanChangeTheLetterCaseOfTheirNames) {
    // The source is toad.pic throughout; the name of the made file comes from the gallery line
    // alone.
    const auto makeAs = [&](const std::string& name) {
        folder.Write("source/sprites/toad.pic", "gallery " + name + " s16\nsize 8 8\nframe");
        return Make();
    };
    // An empty package cannot be made, so the first try fails and "Toad" never gets into the game.
    // What that try has left on the disk may still bear the name, and on a disk that ignores
    // letter case, a file written as "toad" would then keep the capital letter.
    const std::string mistake = folder.Write("source/packages/toad.pray", "");
    EXPECT_NE(makeAs("Toad"), "");
    std::filesystem::remove(mistake);
    for (const std::string name : {"toad", "TOAD"}) {
        EXPECT_EQ(makeAs(name), "");
        EXPECT_TRUE(std::filesystem::exists(folder / ("made/Images/" + name + ".s16")));
    }
    EXPECT_FALSE(std::filesystem::exists(folder / "made/Images/toad.s16"));
}

// The first try has made the picture of the copy.
TEST_F(GameSources, KeepTheirPicturesWhenACopyWasForgotten) {
    ASSERT_EQ(Make(), "");
    const std::string dot = folder.Read("made/Images/dot.s32");
    const std::string frame = " s32\nsize 8 8\nframe\n";
    // The gallery is still called dot, as happens to a source that began as a copy of dot.pic, so
    // both sources want to make Images/dot.s32.
    folder.Write("source/sprites/bird.pic", "gallery dot" + frame);
    EXPECT_THAT(Make(), HasSubstr("bird.pic makes Images/dot.s32 already"));
    folder.Write("source/sprites/bird.pic", "gallery bird" + frame);
    EXPECT_EQ(Make(), "");
    // The picture must be the one from dot.pic again, not the blank frame that bird.pic had under
    // this name. EXPECT_TRUE tells just that they differ, where EXPECT_EQ would print the bytes of
    // both.
    EXPECT_TRUE(folder.Read("made/Images/dot.s32") == dot);
}

// The game reads them all.
TEST_F(GameSources, MayLieInFoldersThatDifferInLetterCase) {
    // The least game has a folder "020 dot" with a dot.zlk in it. This needs a disk that tells the
    // two folders apart; on another one the line would overwrite that script, and the last check
    // would not find its text.
    folder.Write("source/scripts/020 DOT/dot.zlk", "outs \"DOT\"\n");
    EXPECT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/Bootstrap/020 DOT/dot.zlk"), "outs \"DOT\"\n");
    EXPECT_THAT(folder.Read("made/Bootstrap/020 dot/dot.zlk"), HasSubstr("new: simp"));
}

TEST_F(GameSources, MayBeLinks) {
    folder.Write("source/packages/frog.zlk", "outs \"frog\"\n");
    // A relative link starts from the folder in which it lies: up from "020 dot" to scripts, up
    // again to source, then down to packages/frog.zlk. The made script holds the text that is
    // found there.
    std::filesystem::create_symlink("../../packages/frog.zlk", folder / "source/scripts/020 dot/toad.zlk");
    EXPECT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/Bootstrap/020 dot/toad.zlk"), "outs \"frog\"\n");
}

TEST_F(GameSources, MayGoBackToOlderOnes) {
    const std::string dot = folder / "source/scripts/020 dot/dot.zlk", old = folder.Write("old.zlk", "outs \"old\"\n");
    // Renaming keeps the time of a file, so dot.zlk is an hour older after the change than it was
    // before. A maker that made again only what is newer than the made file would keep the script
    // of the first try.
    std::filesystem::last_write_time(old, std::filesystem::last_write_time(dot) - std::chrono::hours(1));
    ASSERT_EQ(Make(), "");
    std::filesystem::rename(old, dot);
    EXPECT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/Bootstrap/020 dot/dot.zlk"), "outs \"old\"\n");
}

// The game reads them from one folder, wherever their sources lie.
TEST_F(GameSources, MayHaveTranslationsInAFolderOfTheirOwn) {
    folder.Write("source/catalogue/toad.catalogue", "TAG \"toad\" \"toad\"\n");
    // The same tag as in toad.catalogue is no clash here, since "-de" marks the file as its
    // translation; that must hold in a folder below, too.
    folder.Write("source/catalogue/de/toad-de.catalogue", "TAG \"toad\" \"Kröte\"\n");
    EXPECT_EQ(Make(), "");
    // Making a game leaves its texts in the global catalogue. The tag gives the text of
    // toad.catalogue there, so the translation has not taken its place.
    EXPECT_EQ(theCatalogue.GetText("toad", 0), "toad");
}

TEST_F(GameSources, NameWhatNoGameStartsWithout) {
    const std::string least = folder.Read("source/catalogue/least.catalogue");
    std::filesystem::remove(folder / "source/catalogue/least.catalogue");
    EXPECT_THAT(Make(), HasSubstr("\"World Friendly Name\""));
    // This takes away two of the three texts and says 1 in place of 3. The number still fits the
    // texts that are left, so the catalogue can be read, and the complaint is about what the game
    // needs.
    folder.Write("source/catalogue/least.catalogue", std::regex_replace(least, std::regex("3 \"2 1 1\" \"0 0\""), "1"));
    EXPECT_THAT(Make(), HasSubstr("\"Pointer Information\" and its 3 texts"));
    // One array is empty now while its counterpart still has one text, so the two no longer go
    // together. The replacement starts from the whole text in least, which undoes the change
    // before it.
    folder.Write("source/catalogue/least.catalogue", std::regex_replace(least, std::regex("1 \"animal\""), "0"));
    EXPECT_THAT(Make(), HasSubstr("as many \"Agent Classifiers\" as"));
    // The catalogue still has its mistake from above, but the missing settings are told first.
    std::filesystem::remove(folder / "source/user.cfg");
    EXPECT_EQ(Make(), "user.cfg: cannot be read");
}

// The game is made all the same: somebody may be playing it.
TEST_F(GameSources, TellTheLineOfWhatStandsTwiceOrCountsForNothing) {
    const std::string font = "height 2\nletters 0 missing A dots\n x x x\n",
                      lobes = "genus 0\nlobe toad time=1 size=2x1 tissue=0\n";
    const struct {
        std::string file;
        std::string text;
        std::string hint;
    } cases[] = {
        {"sprites/a.font", font + "letters 0 41\n x", ":4: hint: the letter \"41\" is there already"},
        {"sprites/b.font", font + "accent 0 dots Adots A", ":4: hint: \"Adots\" is no letter"},
        {"sprites/c.font", font + "colour 0\ncolour 0", ":5: hint: a font has one colour only"},
        {"music/none.music",
         "Effect(T) {}\nTrack(T) {\n AleotoricLayer(A) { Effect(T) } LoopLayer(T) {}\n}\nTrack(U) { LoopLayer(A) {} }\n"
         "Track(t) {}",
         ":6: hint: \"t\" is there already"},
        {"music/toad.tune", "sound croak\nmidi croak\nsound Croak", ":3: hint: the music has Croak.wav already"},
        {"genetics/a.genome",
         "genus 0\ngait 1 1\ngait 1 2 male\ngait 1 3 variant=1\ngait 1 4 variant=2\ngait 1 5 variant=1",
         ":6: hint: \"gait 1 variant=1\" is there already"},
        {"genetics/b.genome", lobes + "tract toad 0-1 3 > toad 0-1 2 time=3 migratory",
         ":3: hint: no creature gets this"},
        {"genetics/c.genome", lobes + "tract toad 0-1 3 > toad 0-1 0 time=3", ":3: hint: no creature gets this"},
        {"genetics/e.genome",
         "genus 0\norgan clock=1 damage=1 life=1 phase=1 noenergy=1\n"
         "organ clock=1 damage=1 life=1 phase=1 noenergy=1 male",
         ":3: hint: who lacks an organ"},
        {"packages/toad.pray", "\"en\" (- group AGNT \"A\" -)\ngroup AGNT \"A\" \"B\" \"A\"\ngroup AGNT \"A\"",
         ":3: hint: \"A\" is in the package already"},
    };
    // The sources are written together and made in one go, which is why each case has a file of
    // its own.
    for (const auto& [file, text, hint] : cases) folder.Write("source/" + file, text);
    // This takes in all genes of a.genome, the repeated one among them. The hint about it must
    // still come once, as the loop below checks.
    folder.Write("source/genetics/d.genome", "include a\n");
    testing::internal::CaptureStderr();
    EXPECT_EQ(Make(), "");
    const std::string said = testing::internal::GetCapturedStderr();
    for (const auto& [file, text, hint] : cases) {
        const size_t place = said.find(file + hint);
        EXPECT_NE(place, std::string::npos) << file + hint;
        // A second search from behind the first place must find nothing. If the first has failed
        // already, place + 1 wraps round to 0, and the search merely starts from the beginning
        // again.
        EXPECT_EQ(said.find(file + hint, place + 1), std::string::npos) << said;
    }
}

// One gallery may go on, and several packages may each have a copy of the same script.
TEST_F(GameSources, MaySayTheSameTwice) {
    const std::string frame = "gallery toad s16\nsize 8 8\nframe\n";
    // The second gallery line repeats the name and so adds another frame to the same file. It is a
    // different name that would be a mistake there.
    folder.Write("source/sprites/toad.pic", frame + frame);
    // The constructor has written an empty frog.zlk right in packages, and this one is empty, too.
    // Two scripts of one name are accepted because they say the same; with "outs" in one of them,
    // a case further up is refused.
    folder.Write("source/packages/toad/frog.zlk", "");
    for (const char* const copy : {"toad", "frog"})
        folder.Write("source/packages/" + std::string(copy) + "/pond-de.catalogue", "TAG \"pond\"\n");
    testing::internal::CaptureStderr();
    EXPECT_EQ(Make(), "");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

// The game is made all the same.
TEST_F(GameSources, TellWhatPlayersWouldMiss) {
    // The translation below has one text of two for "toad" and all of "pond", so there must be a
    // hint about the first and no word about the second.
    const std::string words = "TAG \"toad\" \"toad\" \"frog\"\nTAG \"pond\" \"pond\"\n";
    folder.Write("source/catalogue/toad.catalogue", words);
    folder.Write("source/catalogue/toad-de.catalogue", "TAG \"toad\" \"Kröte\"\nTAG \"pond\" \"Teich\"\n");
    folder.Write("source/catalogue/frog-names.catalogue", "TAG \"names\"\n");
    folder.Write("source/catalogue/frog-help.catalogue", "TAG \"help\"\n");
    folder.Write("source/genetics/toad.genome", "genus 0\n");
    // Three packages now offer an agent called "Frog": these two and frog.pray from the
    // constructor. The hint is expected for toad.pray and not for frog.pray; frog-de.pray counts
    // as its translation.
    for (const char* const name : {"toad", "frog-de"})
        folder.Write("source/packages/" + std::string(name) + ".pray", "\"en\" group AGNT \"Frog\"");
    folder.Write("source/scripts/a/toad.zlk", "scrp 2 5 2 1\nendm\nscrp 2 5 2 2\nendm\nscrp 2 5 2 1 * Hop\nendm");
    folder.Write("source/packages/toad-red.pray", "\"en\" group AGNT \"Red toad\"");
    folder.Write("source/packages/hop-far.catalogue", "TAG \"far\"\n");
    folder.Write("source/packages/hop.catalogue", "TAG \"hop\"\n");
    // Others may have a "newt-red".
    folder.Write("source/packages/newt-blue.pray", "\"en\" group AGNT \"Newt\"");
    folder.Write("source/packages/newt-words.catalogue", "TAG \"newt\"\n");
    // Learnt Specials gets 1 of its 12 texts, so it is listed with that count. Creature Reach gets
    // both of its texts and must not be listed. Tags that are missing altogether, such as Brain
    // Parameters, are listed by name alone.
    folder.Write("source/catalogue/minds.catalogue",
                 "ARRAY \"Creature Reach\" 2 \"5\" \"5\" ARRAY \"Learnt Specials\" 1 \"yes\"");
    testing::internal::CaptureStderr();
    EXPECT_EQ(Make(), "");
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_THAT(said, HasSubstr("toad-de.catalogue: hint: \"toad\" is not complete, as it is in toad.catalogue"));
    EXPECT_THAT(said, Not(HasSubstr("pond")));
    EXPECT_THAT(said, HasSubstr("\n  Brain Parameters\n"));
    EXPECT_THAT(said, HasSubstr("\n  Default Tovi Speak\n"));
    EXPECT_THAT(said, HasSubstr("\n  Learnt Specials (it has 1 of 12)\n"));
    EXPECT_THAT(said, Not(HasSubstr("Creature Reach")));
    EXPECT_THAT(said, HasSubstr("toad.pray: hint: a game shows one \"Frog\" only"));
    EXPECT_THAT(said, Not(HasSubstr("frog.pray: hint: a game shows")));
    EXPECT_THAT(said, HasSubstr("a/toad.zlk:5: hint: this script takes the place of one above"));
    EXPECT_THAT(said, HasSubstr("frog-names.catalogue: hint: the game takes \"names\" for a language, and reads either "
                                "this file or frog-help.catalogue"));
    EXPECT_THAT(said, HasSubstr("toad-red.pray: hint: the game takes \"red\" for a language"));
    EXPECT_THAT(said, HasSubstr("hop-far.catalogue: hint: the game takes \"far\" for a language"));
    EXPECT_THAT(said, HasSubstr("newt-blue.pray: hint: the game takes \"blue\" for a language"));
    EXPECT_THAT(said, HasSubstr("newt-words.catalogue: hint: the game takes \"words\" for a language"));
    // Several files above end with "-de", and that is a language indeed. The hint is for endings
    // such as "red" or "far", which the game takes for one although they are just words.
    EXPECT_THAT(said, Not(HasSubstr("takes \"de\"")));
}

TEST_F(GameSources, SpeakInTheLettersOfTheGame) {
    folder.Write("source/machine.cfg", "\"Game Name\" Frösche\n\"Main Directory\" .\n");
    // Sources are read as UTF-8, while the game has one byte for each letter, as in Windows-1252.
    // The euro sign thus becomes 0x80, the dash 0x96 and the ü 0xFC, and the byte order mark at
    // the beginning is dropped.
    folder.Write("source/catalogue/toad.catalogue", "\uFEFFTAG \"pond\"\n\"5 € – günstig\"\n");
    folder.Write("source/scripts/a/toad.zlk", "outs \"Kröte\"\n");
    // This source has the game's own byte for ö already, which is not valid UTF-8. It must come
    // through as it is and end up equal to toad.zlk, which has the same text in UTF-8.
    folder.Write("source/scripts/a/old.zlk", "outs \"Kr\xF6te\"\n");
    folder.Write("source/packages/frog.pray", "\"de\" group AGNT \"Kröte\"");
    const std::string missing = "height 1\nletters 0 missing\n x\n";
    folder.Write("source/sprites/a.font", missing + "letters 0 Ä\n xxx\n");
    // C4 is the code of Ä in the game's letters, in hexadecimal. Both fonts say the same in two
    // ways, so their pictures must be equal.
    folder.Write("source/sprites/b.font", missing + "letters 0 C4\n xxx\n");
    ASSERT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/machine.cfg"), "\"Game Name\" Fr\xF6sche\n\"Main Directory\" .\n");
    EXPECT_EQ(folder.Read("made/Catalogue/toad.catalogue"), "TAG \"pond\"\n\"5 \x80 \x96 g\xFCnstig\"\n");
    for (const char* const script : {"toad", "old"})
        EXPECT_EQ(folder.Read("made/Bootstrap/a/" + std::string(script) + ".zlk"), "outs \"Kr\xF6te\"\n");
    EXPECT_THAT(folder.Read("made/My Agents/frog.agents"), HasSubstr("Kr\xF6te"));
    EXPECT_EQ(folder.Read("made/Images/a.s16"), folder.Read("made/Images/b.s16"));
}

TEST_F(GameSources, MayHaveLineEndsOfWindows) {
    // Besides genes there is a bare "#", an indented line and an empty line at the end. With
    // "\r\n" the first becomes "#\r" and the last "\r", and neither may be taken for a gene or
    // change what is made.
    const std::string genome = "#\n# Toads\ngenus 0\nlobe toad time=1 size=1x1 tissue=0\n update load #210\n\n";
    folder.Write("source/genetics/a.genome", genome);
    folder.Write("source/genetics/b.genome", std::regex_replace(genome, std::regex("\n"), "\r\n"));
    ASSERT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/Genetics/a.gen"), folder.Read("made/Genetics/b.gen"));
}

TEST_F(GameSources, MayHaveTabsInPlaceOfBlanks) {
    const std::string font = "height 1\nletters 0 missing\n x\n";
    const std::string genome = "genus 0\nlobe toad time=1 size=1x1 tissue=0\n init stop\n update nop\n";
    const auto withTabs = [](const std::string& text) { return std::regex_replace(text, std::regex(" "), "\t"); };
    folder.Write("source/sprites/a.font", font);
    // The lines added behind the font are one with nothing but a tab, a bare "#" and a comment
    // with a tab in it. They must count for nothing, as the equal pictures show.
    folder.Write("source/sprites/b.font", withTabs(font) + "\t\n#\n#\tInk\n");
    folder.Write("source/genetics/a.genome", genome);
    // Also genes themselves.
    folder.Write("source/genetics/b.genome", withTabs(genome).replace(genome.find("lobe"), 0, "\t"));
    ASSERT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/Images/a.s16"), folder.Read("made/Images/b.s16"));
    EXPECT_EQ(folder.Read("made/Genetics/a.gen"), folder.Read("made/Genetics/b.gen"));
}

TEST_F(GameSources, MayAllBeginWithAByteOrderMark) {
    for (const auto& [file, text] : {std::pair("sprites/toad.pic", "gallery toad s16\nsize 8 8\nframe"),
                                     std::pair("sprites/a.font", "height 1\nletters 0 missing\n x"),
                                     std::pair("body/toad.pic", "kind male z\nages 0 1\npart b\nside"),
                                     std::pair("sounds/toad.tune", "sound toad\n sine 200 over 80 ms"),
                                     std::pair("genetics/toad.genome", "genus 0"),
                                     std::pair("packages/toad.pray", "\"en\" group AGNT \"Toad\"")}) {
        // The mark would stick to the first word of the file if it were not skipped. The files
        // stay in the folder, so later rounds make the earlier ones again. A shader is the
        // exception: there the mark is a mistake, as a case further up shows.
        folder.Write("source/" + std::string(file), "\uFEFF" + std::string(text));
        EXPECT_EQ(Make(), "") << file;
    }
}

TEST_F(GameSources, GoIntoPackagesWhateverTheirKind) {
    const std::pair<std::string, std::string> sources[] = {
        {"croak.tune", "sound croak\n sine 200 over 80 ms\n"},
        {"toad.genome", "genus 0\n"},
        {"elf.pic",
         "kind male z\nages 0 1\npart a\nside\n ellipse 0 0 5 5 fill 90b060\nfront\n ellipse 0 0 5 5 fill 90b060\n"},
        {"ink.font", "height 1\nletters 0 missing\n x\n"},
        {"pond.pic", "gallery pond s16\nsize 8 8\nframe\n rect 0 0 8 8 fill 4080c0\n"},
    };
    for (const auto& [name, text] : sources) folder.Write("source/packages/" + name, text);
    // The names come from what the sources say, not always from their files: elf.pic gives the two
    // files called a00z, and both go into the package.
    const std::vector<std::string> files = {"croak.wav", "toad.gen", "a00z.c16", "a00z.att", "pond.s16", "ink.s16"};
    std::string package = "\"en\"";
    // The first name is that of the chunk in the package, the second that of the file to be put
    // in. They are the same here, so the chunks can be looked up by the same list.
    for (const std::string& file : files) package += " inline FILE \"" + file + "\" \"" + file + "\"";
    folder.Write("source/packages/frog.pray", package);
    ASSERT_EQ(Make(), "");

    PrayManager packages;
    // The folder and the ending have to be set before Refresh, which looks for packages by them.
    // Reading with the game's own manager shows that the made file is one that the game can open.
    packages.resourceDirectories = {folder / "made/My Agents"};
    packages.SetFileExtensions({"agents"});
    packages.Refresh();
    for (const std::string& file : files) EXPECT_GT(packages.GetChunk(file)->size(), 8u) << file;

    // A change of any of them is one of the package.
    folder.Write("source/packages/croak.tune", "sound quack\n sine 200 over 80 ms\n");
    EXPECT_THAT(Make(), HasSubstr("couldn't open the file croak.wav"));
}

// What was made of them before would hide the mistake until somebody else makes the game.
TEST_F(GameSources, AreMissedWhenTheyAreTakenOut) {
    const std::string pond = folder.Write("source/packages/toad/pond.catalogue", "TAG \"pond\" \"pond\"");
    folder.Write("source/packages/frog.pray", "\"en\" inline FILE \"pond.catalogue\" \"pond.catalogue\"");
    const std::string croak = folder.Write("source/music/high/croak.tune", "sound croak\n sine 200 over 80 ms\n");
    folder.Write("source/music/none.music", "Track(T) {\n LoopLayer(A) {\n Wave(croak) }\n}");
    // Given.glsl has to be one that other shaders take in: without it, what fails is compiling
    // them.
    std::filesystem::copy(GetSourcePath("games/meadow/shaders"), folder / "source/shaders");
    ASSERT_EQ(Make(), "");
    for (const auto& [file, answer] :
         {std::pair(pond, "couldn't open the file pond.catalogue"), std::pair(croak, "has the sound \"croak\""),
          std::pair(folder / "source/shaders/Given.glsl", "cannot be compiled")}) {
        // The file is moved out of the source folder and back, one at a time. Moving keeps its
        // text and its time, so the game must be whole again afterwards without any other change.
        std::filesystem::rename(file, folder / "away");
        EXPECT_THAT(Make(), HasSubstr(answer));
        std::filesystem::rename(folder / "away", file);
        EXPECT_EQ(Make(), "");
    }
}

TEST_F(GameSources, AreMissedWhenNothingIsMadeOfThem) {
    // Some of these must be told and others passed over. Hidden files and the copy with "~" are
    // left in peace, but "in c#" is told, as it merely ends with "#". Text beside the source
    // folders is nobody's mistake; a script there, or a folder "sprite" with pictures in it,
    // probably is one.
    for (const char* const file : {"sounds/frog.wav", "sounds/.hidden", "sounds/frog.tune~", "sounds/in c#",
                                   "packages/frog.tune", "scripts/a/frog.txt", "notes.txt", "notes/frog.txt",
                                   ".old/frog.zlk", "toad.zlk", "sprite/a/frog.pic", "sprite/toad.pic"})
        folder.Write("source/" + std::string(file), "");
    // The first two links lead to themselves, so asking what they lead to gives an error that must
    // not end the search. The third leads to a folder: it is told itself, and its contents are not
    // searched a second time.
    std::filesystem::create_symlink("loop", folder / "source/loop");
    std::filesystem::create_symlink("loop.txt", folder / "source/sprites/loop.txt");
    std::filesystem::create_symlink(folder / "source/sprites", folder / "source/scripts/sprites");
    // The game itself may lie there, too.
    MakeGame(folder / "source", folder / "source/build/frogs");
    // ElementsAre wants this very order, which is that of the paths. The folder "sprite" stands
    // there once as a whole, although two files lie in it.
    EXPECT_THAT(FindIdleFiles(folder / "source"),
                ElementsAre(folder / "source/scripts/a/frog.txt", folder / "source/scripts/sprites",
                            folder / "source/sounds/frog.wav", folder / "source/sounds/in c#", folder / "source/sprite",
                            folder / "source/sprites/loop.txt", folder / "source/toad.zlk"));
}

// Emacs has a link that leads nowhere beside each file with unsaved changes, and a copy with them; macOS leaves its own
// notes on the disks of others.
TEST_F(GameSources, MayLieBesideWhatEditorsAndSystemsLeave) {
    for (const char* const file :
         {"catalogue/least.catalogue", "scripts/020 dot/dot.zlk", "sprites/dot.pic", "music/none.music"}) {
        const std::filesystem::path source = folder / ("source/" + std::string(file));
        const std::string name = source.filename().string();
        std::filesystem::create_symlink("author@machine.123:45", source.parent_path() / (".#" + name));
        // Were this copy read, it would say everything for the second time: the one of dot.pic,
        // for example, would make Images/dot.s32 again, which is a mistake.
        std::filesystem::copy(source, source.parent_path() / ("#" + name + "#"));
        // Write starts from the test's folder, so the path is put together anew from "source" and
        // not taken from the full path above.
        folder.Write(("source" / std::filesystem::path(file).parent_path() / ("._" + name)).string(), "\x05\x16\x07");
    }
    EXPECT_EQ(Make(), "");
    // The name ends with .zlk like that of a real script, so the ending alone would let it in.
    EXPECT_FALSE(std::filesystem::exists(folder / "made/Bootstrap/020 dot/._dot.zlk"));
    EXPECT_THAT(FindIdleFiles(folder / "source"), ElementsAre());
}

TEST_F(GameSources, AreMissedWhenTheGameReadsNoScriptThere) {
    const auto listMissed = [&] {
        testing::internal::CaptureStderr();
        EXPECT_EQ(Make(), "");
        const std::string said = testing::internal::GetCapturedStderr();
        // The brackets catch the path below scripts, and the iterator is asked for that part
        // alone. The pattern needs a name, because the iterator keeps pointing to it and does not
        // accept a temporary one.
        const std::regex hint("source/scripts/(.*): hint: it never runs");
        return std::vector<std::string>(std::sregex_token_iterator(said.begin(), said.end(), hint, 1), {});
    };
    // Scripts are read one folder deep, and in "Subboot 1/4" two deep; whatever lies a folder
    // further down never runs. Hidden folders are passed over without a hint. In the answer
    // "Subboot" comes before "a", as capital letters sort first.
    for (const char* const file : {"toad.zlk", "a/toad.zlk", "a/old/toad.zlk", "a/.old/toad.zlk", ".old/a/toad.zlk",
                                   "Subboot 1/4/toad.zlk", "Subboot 1/4/old/toad.zlk"})
        folder.Write("source/scripts/" + std::string(file), "");
    EXPECT_THAT(listMissed(), ElementsAre("Subboot 1/4/old/toad.zlk", "a/old/toad.zlk", "toad.zlk"));
    // The game begins with those beside the folders then.
    std::filesystem::remove_all(folder / "source/scripts/000 Switcher");
    EXPECT_THAT(listMissed(), ElementsAre("Subboot 1/4/old/toad.zlk", "a/old/toad.zlk"));
}

TEST_F(GameSources, AreMissedWhenTheMusicDoesNotPlayThem) {
    const std::string script = folder.Write("source/music/none.music", "Track(T) { LoopLayer(A) { Wave(croak) } }");
    // The music plays croak and not hop. One sound in use is enough for the file, so there is no
    // hint about croak.tune as long as the script exists.
    folder.Write("source/music/croak.tune", "sound hop\n sine 200 over 80 ms\nsound croak\n sine 200 over 80 ms\n");
    folder.Write("source/music/song.tune", "midi song\n note 60\n");
    for (const bool hasMusic : {true, false}) {
        if (!hasMusic) std::filesystem::remove(script);
        testing::internal::CaptureStderr();
        EXPECT_EQ(Make(), "");
        const std::string said = testing::internal::GetCapturedStderr();
        EXPECT_THAT(said, HasSubstr("song.tune: hint: the music has none of its sounds"));
        // Both sides must agree: with the script there is no hint about croak.tune, without it
        // there is one. The song gets its hint either way, as the check before this shows.
        EXPECT_EQ(said.find("croak.tune: hint") == std::string::npos, hasMusic);
    }
}

// It may have come from somebody else, with the list of what was made there.
TEST_F(GameSources, ChangeNothingOutsideTheMadeFolder) {
    namespace fs = std::filesystem;
    const std::string letter = folder.Write("home/letter.txt", "private");
    folder.Write("made/Images/old.s16", "made from a source that is gone");
    // The list in the made folder names what an earlier making has put there, and a file on it
    // that no longer has a source is removed. Each round writes a list with one name, to see what
    // the maker would remove for it.
    const auto isListed = [&](const std::string& name) { folder.Write("made/made-files.txt", name + "\n"); };
    fs::create_symlink("../home", folder / "made/home");
    // The first four names all lead to the letter: upwards out of the folder, by its full path,
    // through the link "home", and upwards from within Images. The last is an honest leftover
    // inside the folder.
    for (const std::string& name : {std::string("../home/letter.txt"), letter, std::string("home/letter.txt"),
                                    std::string("Images/../../home/letter.txt"), std::string("Images/old.s16")}) {
        isListed(name);
        EXPECT_EQ(Make(), "");
        EXPECT_EQ(folder.Read("home/letter.txt"), "private") << name;
    }
    // Proves that the list is followed at all. If it were ignored, the letter would have survived
    // the rounds above for no good reason.
    EXPECT_FALSE(fs::exists(folder / "made/Images/old.s16"));

    // What its author has linked elsewhere stays whole, too.
    for (const std::string name : {"Images", ".unfinished"}) {
        // Removing a folder removes the links in it and not what they lead to, so the letter is
        // still there for the next round.
        fs::remove_all(folder / "made");
        fs::create_directories(folder / "made");
        fs::create_symlink("../home", folder / "made/" + name);
        // MakeGame is called directly, because Make cuts the length of the source path off a
        // message, and this one need not begin with that path.
        EXPECT_THROW(MakeGame(folder / "source", folder / "made"), SourceError) << name;
        // The letter is still the one thing in there: nothing was removed and nothing written
        // through the link.
        EXPECT_EQ(std::distance(fs::directory_iterator(folder / "home"), {}), 1) << name;
    }
    // The folder itself may be a link.
    fs::remove_all(folder / "made");
    fs::create_directory(folder / "other disk");
    fs::create_symlink("other disk", folder / "made");
    EXPECT_EQ(Make(), "");
    EXPECT_TRUE(fs::exists(folder / "other disk/machine.cfg"));
}
