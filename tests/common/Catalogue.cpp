/*
 * Covers the catalogue of tagged texts: parsing, lookup, reading a directory, and comparing and
 * merging two catalogues. Most tests parse a literal with Read, which names the source "c", and
 * pass the failing call to ErrorOf, which turns the exception into its text. Exact messages are
 * compared, so a change of wording or code number in Catalogue shows up here.
 */
#include "common/Catalogue.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/Support.h"

namespace {

// Catches Catalogue::Err alone; an exception of another type escapes and fails the test.
std::string ErrorOf(const std::function<void()>& action) {
    try {
        action();
    } catch (const Catalogue::Err& error) {
        return error.what();
    }
    return "no error";
}

Catalogue Read(std::string_view text) {
    Catalogue catalogue;
    catalogue.ReadText(text, "c");
    return catalogue;
}

}  // namespace

TEST(Catalogue, GivesTextsByTagAndIndex) {
    // A string before the first tag is accepted but belongs to no tag. A tag without strings still
    // exists, with a count of 0.
    const Catalogue catalogue = Read(
        "\"nobody's\" # comment\n"
        "TAG \"trees\" \"oak\" \"ash\"\n"
        "ARRAY OVERRIDE \"birds\" 1 \"wren\"\n"
        "TAG \"nothing\"\n");
    EXPECT_STREQ(catalogue.Get("trees", 1), "ash");
    EXPECT_EQ(catalogue.GetCount("trees"), 2);
    EXPECT_EQ(catalogue.GetText("birds", 0), "wren");
    EXPECT_TRUE(catalogue.HasTag("nothing"));
    EXPECT_FALSE(catalogue.HasTag("nobody's"));

    const auto get = [&](const char* tag, int index) { return ErrorOf([&] { catalogue.Get(tag, index); }); };
    EXPECT_EQ(get("trees", 2), "Catalogue Error: CLE0012: Index 2 out of range 0 to 1 for tag trees");
    EXPECT_EQ(get("trees", -1), "Catalogue Error: CLE0012: Index -1 out of range 0 to 1 for tag trees");
    EXPECT_EQ(get("fish", 0), "Catalogue Error: CLE0016: Couldn't find Tag \"fish\"");
    // GetCount reports an unknown tag with a code of its own, CLE0015, where Get uses CLE0016.
    EXPECT_EQ(ErrorOf([&] { catalogue.GetCount("fish"); }), "Catalogue Error: CLE0015: Couldn't find Tag \"fish\"");
}

TEST(Catalogue, RefusesWhatIsNotWellFormed) {
    const std::pair<const char*, const char*> cases[] = {
        {"\n\nTAG 5", "CLE0005: Expecting string or OVERRIDE (in \"c\", line 2)"},
        {"TAG OVERRIDE OVERRIDE \"a\"", "CLE0005: Expecting string or OVERRIDE (in \"c\", line 0)"},
        {"TAG \"a\" TAG \"a\"", "CLE0006: Tag identifier clash (tag a in \"c\", line 0)"},
        {"ARRAY \"a\" -1", "CLE0007: Expecting number (in \"c\", line 0)"},
        {"tag \"a\"", "CLE0008: Syntax error (\"c\", line 0)"},
        {"\x80", "CLE0008: Syntax error (\"c\", line 0)"},
        {"TAG \"a\" \"\\q\"", "CLE0009: Error parsing file (\"c\", line 0)"},
        {"ARRAY \"a\" 3 \"1\" \"2\"\n",
         "CLE0010: Number of strings doesn't match array count (tag a in \"c\", line 1)"},
        {"ARRAY \"a\" 3 \"1\" \"2\" TAG \"b\"",
         "CLE0011: Number of strings doesn't match array count (tag a in \"c\", line 0)"},
        {"ARRAY \"a\" 99999999999 \"1\"",
         "CLE0010: Number of strings doesn't match array count (tag a in \"c\", line 0)"},
        {"7", "CLE0014: Unexpected number (\"c\", line 0)"},
    };
    for (const auto& [text, message] : cases)
        EXPECT_EQ(ErrorOf([&] { Read(text); }), std::string("Catalogue Error: ") + message) << text;
}

TEST(Catalogue, KeepsWhatWasReadBeforeAnError) {
    Catalogue catalogue;
    // The stray 3 comes while b is still being read: a is complete by then, but b is known by name
    // only and has no place for its strings yet.
    EXPECT_THROW(catalogue.ReadText("TAG \"a\" \"1\" TAG \"b\" \"2\" 3", "c"), Catalogue::Err);
    EXPECT_STREQ(catalogue.Get("a", 0), "1");
    EXPECT_EQ(ErrorOf([&] { catalogue.Get("b", 0); }),
              "Catalogue Error: CLE0013: Internal catalogue error, unexpected -1");
}

TEST(Catalogue, ReadsADirectoryInPathOrder) {
    const TestFolder folder;
    folder.Write("texts/Beta.catalogue", "TAG \"a\" \"first\"");
    folder.Write("texts/alpha.catalogue", "TAG OVERRIDE \"a\" \"second\"");
    folder.Write("texts/alpha-de.catalogue", "TAG OVERRIDE \"a\" \"zweiter\"");
    folder.Write("texts/notes.txt", "not a catalogue");
    Catalogue english, german;
    // Capitals sort before small letters, so Beta is read first and the override in alpha replaces
    // its text. In the other order Beta's plain TAG would clash. Reading notes.txt would be a
    // syntax error.
    english.AddDir(folder / "texts", "en");
    EXPECT_STREQ(english.Get("a", 0), "second");
    german.AddDir(folder / "texts", "de");
    EXPECT_STREQ(german.Get("a", 0), "zweiter");

    // The second reading meets Beta's plain TAG while the tag is already there.
    EXPECT_THAT(ErrorOf([&] { english.AddDir(folder / "texts", "en"); }), testing::HasSubstr("CLE0006"));
    for (const char* missing : {"none", "texts/deep"})
        EXPECT_EQ(ErrorOf([&] { english.AddDir(folder / missing, "en"); }),
                  "Catalogue Error: CLE0002: Error reading directory \"" + (folder / missing) + "\"");
}

TEST(Catalogue, CataloguesAreComparedAndMerged) {
    Catalogue own = Read("TAG \"short\" \"1\" TAG OVERRIDE \"fixed\" \"own\" TAG \"same\" \"1\" \"2\" \"3\"");
    const Catalogue fitting =
        Read("TAG \"short\" \"1\" \"2\" TAG \"fixed\" \"other\" \"more\" TAG \"same\" \"1\" TAG \"new\" \"n\"");
    // Differing lengths are no conflict as long as the items that both have are equal. The texts
    // of "fixed" differ, but its OVERRIDE exempts it in both directions.
    own.CheckTagsAgainst(fitting);
    fitting.CheckTagsAgainst(own);
    // The longer list wins: "short" grows to 2 and "same" keeps its 3. An override in own stays,
    // even against a longer list, and an incoming override replaces, even with a shorter one.
    own.Merge(fitting);
    EXPECT_EQ(own.GetCount("short"), 2);
    EXPECT_STREQ(own.Get("fixed", 0), "own");
    EXPECT_EQ(own.GetCount("same"), 3);
    EXPECT_STREQ(own.Get("new", 0), "n");
    own.Merge(Read("TAG OVERRIDE \"same\" \"x\""));
    EXPECT_EQ(own.GetCount("same"), 1);

    const Catalogue ofWorld =
        Read("TAG \"new\" \"x\" \"y\" TAG \"more\" \"m\" TAG OVERRIDE \"fixed\" \"f\" TAG OVERRIDE \"rule\" \"r\"");
    // Returns the tags it did not take: "new" because own has it already and "rule" because the
    // predicate names it. The override for "fixed" is taken.
    EXPECT_EQ(own.AddTags(ofWorld, [](std::string_view tag) { return tag == "rule"; }),
              (std::vector<std::string>{"new", "rule"}));
    EXPECT_EQ(own.GetCount("new"), 1);
    EXPECT_STREQ(own.Get("more", 0), "m");
    EXPECT_STREQ(own.Get("fixed", 0), "f");

    const Catalogue different = Read("TAG \"short\" \"1\" \"zwei\"");
    // Items count from 0, so item 1 is the second: "2" against "zwei".
    EXPECT_EQ(ErrorOf([&] { own.CheckTagsAgainst(different); }),
              "Catalogue Error: CLE0019: Two tags with the same name \"short\" but different contents at item 1");
}
