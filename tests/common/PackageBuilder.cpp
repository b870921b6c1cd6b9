/*
 * Checks PRAYBuilder, which compiles a text source into a package file while it is constructed.
 * Afterwards its output holds the log and its succeeded flag the outcome. The first test reads the
 * package back through PrayManager, so that writer and reader are checked together; the others
 * provoke errors, which must arrive in the log and not as exceptions.
 */
#include <gmock/gmock.h>

#include "common/pray/PrayBuilder.h"
#include "common/pray/PrayManager.h"
#include "platform/Files.h"
#include "tests/Support.h"

using testing::HasSubstr;

namespace {

// Source, result and the files the source mentions share one folder, which is also the directory
// given to the builder for its lookups.
PRAYBuilder Compile(const TestFolder& folder, const std::string& source) {
    return PRAYBuilder(folder.Write("source.txt", source), folder / "made.agents", folder.Path());
}

}  // namespace

TEST(PackageBuilder, MakesWhatItsSourceDescribes) {
    const TestFolder folder;
    // A zero, a line break and the byte FF would show if the data were cut at a zero or treated as
    // text on the way.
    const std::string picture("\0\r\n\xFF picture", 12);
    folder.Write("kite.s16", picture);
    // The source asks for sub/kite.zlk. The builder turns the separator into an underscore, so a
    // source cannot reach into other directories.
    folder.Write("sub_kite.zlk", "inst");
    // The block comments contain an open quote, a line break and a number, which must not become
    // tokens.
    const PRAYBuilder builder = Compile(folder,
                                        "(- any \"thing\n-) \"en\" # the language\n"
                                        "group AGNT \"Kite\"\n"
                                        "\"Agent Type\" 0 \"Count\" 1 \"Count\" 2\n"
                                        "\"Count\" \"text\" (- 5 -) \"Script 1\" @ \"sub/kite.zlk\"\n"
                                        "inline FILE \"kite.s16\" \"kite.s16\"\n"
                                        "group EMTY \"Last\"");
    // Setting the integer Count twice gives a warning and the later value. The string Count gives
    // none, because integers and strings are kept apart.
    EXPECT_EQ(builder.output,
              "Embedded PRAYBuilder now processing...\n"
              "Please wait, preparing StringIntGroup chunk...\n"
              "Chunk is of type: AGNT and is called Kite\n"
              "Warning, redefinition of Count from 1 to 2\n"
              "Trying to add a file mapping to sub_kite.zlk\n"
              "Parsing inline chunk...\n"
              "Chunk is of type: FILE and is called kite.s16\n"
              "The data for the inline chunk comes from kite.s16\n"
              "Please wait, preparing StringIntGroup chunk...\n"
              "Chunk is of type: EMTY and is called Last\n"
              "\n\n***END***\n");
    EXPECT_TRUE(builder.succeeded);

    PrayManager packages;
    packages.resourceDirectories = {folder.Path()};
    packages.SetFileExtensions({"agents"});
    packages.Refresh();
    const StringIntGroup tags = packages.GetTags("Kite");
    EXPECT_THAT(tags.integerTags, testing::ElementsAre(testing::Pair("Agent Type", 0), testing::Pair("Count", 2)));
    // The @ put the content of the file into the tag instead of its name.
    EXPECT_THAT(tags.stringTags,
                testing::ElementsAre(testing::Pair("Count", "text"), testing::Pair("Script 1", "inst")));
    EXPECT_EQ(*packages.GetChunk("kite.s16"), picture);
    EXPECT_TRUE(packages.GetTags("Last").stringTags.empty());
}

TEST(PackageBuilder, StopsAtTheFirstError) {
    struct Case {
        std::string source;
        std::string message;
    };
    // A valid beginning, so that the cases built on it fail at the tag that follows.
    const std::string head = "\"en\" group AGNT \"Kite\" ";
    // Lines count from 0. A chunk type needs exactly four characters, so AGENT and GNT are both
    // refused. The lexer takes -1 for a symbol, hence the complaint about @. The byte E4 begins no
    // token and the lexer stays in front of it, so the builder has to stop there, inside a comment
    // as well.
    const Case cases[] = {
        {"", "Error on line 0. Expecting Quoted String, got End of File ()"},
        {"group", "Error on line 0. Expecting Quoted String, got Symbol or keyword (group)"},
        {"\"en\" group AGENT \"Kite\"", "Offending token was AGENT on line 0"},
        {"\"en\"\ninline GNT \"Kite\"", "Offending token was GNT on line 1"},
        {"\"en\" bundle", "Expecting group or inline. Error on line 0"},
        {"\"en\" inline FILE \"a\" \"../source.txt\"", "Oh dear, couldn't open the file _source.txt :("},
        {head + "\"Count\" -1", "The only valid symbol in this context is \"@\". Error on line 0"},
        {head + "\"Count\"", "Expecting number,symbol or string. Error on line 0"},
        {head + "\"Script 1\" @ \"missing\"", "Oh dear, couldn't open the file missing :("},
        {head + "5", "Expecting Quoted String, got Numerical Value (5)"},
        {head + "\xE4", "Error on line 0"},
        // A game must survive these.
        {"\"en\" (- open", "Unexpected end of file processing comment :("},
        {"\"en\" (- \xE4 -)", "Unexpected end of file processing comment :("},
    };
    for (const Case& entry : cases) {
        // Each case gets a new folder, so that no made.agents of an earlier case is there to be
        // added to.
        const TestFolder folder;
        const PRAYBuilder builder = Compile(folder, entry.source);
        EXPECT_FALSE(builder.succeeded) << entry.source;
        EXPECT_THAT(builder.output, HasSubstr(entry.message));
    }
    const TestFolder folder;
    EXPECT_THAT(PRAYBuilder(folder / "none", folder / "made.agents", folder.Path()).output,
                HasSubstr("Oh dear, couldn't open input file " + folder / "none"));
}

TEST(PackageBuilder, ReportsAFileThatIsNoPackage) {
    const TestFolder folder;
    // Chunks are added to a package that exists already, so foreign content under that name is an
    // error and is not overwritten.
    folder.Write("made.agents", "something else");
    EXPECT_THAT(Compile(folder, "\"en\" group AGNT \"Kite\"").output,
                HasSubstr("Erkleroo, excepted during group add :( (File " + folder / "made.agents" +
                          " does not look like a prayfile to me. (PrayManager::AddChunkToFile))"));
}
