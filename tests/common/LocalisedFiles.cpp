/*
 * Checks how ListLocalisedFiles picks one file for each base name from copies marked with a
 * language code, and how IsLanguageCode tells such a code from other words. The files are empty,
 * since the choice depends on their names alone.
 */
#include "common/LocalisedFiles.h"

#include <gtest/gtest.h>

#include "tests/Support.h"

namespace {

using Names = std::vector<std::string>;

// The files chosen for a language, without the directory.
Names Choose(const Names& files, const std::string& language) {
    const TestFolder folder;
    for (const std::string& file : files) folder.Write("texts/" + file, "");
    Names paths;
    // The marker keeps a refusal apart from a list that is merely empty.
    if (!ListLocalisedFiles(folder / "texts", language, "*.catalogue", paths)) return {"(nothing)"};
    for (std::string& path : paths) path.erase(0, (folder / "texts/").size());
    return paths;
}

}  // namespace

TEST(LocalisedFiles, TheCopyThatFitsBestIsChosen) {
    struct Case {
        std::string language;
        Names files;
        std::string chosen;
    };
    // The full code wins, then the language without its region, as de for de-AT. A copy for
    // another region, de-CH, loses to the file without a code. Failing these, a copy marked EN in
    // capitals is taken, with or without a region; en in small letters has no such rank, so de is
    // chosen before it. If nothing fits, some copy is still listed.
    const Case cases[] = {
        {"de", {"text.catalogue", "text-de.catalogue"}, "text-de.catalogue"},
        {"de-AT", {"text.catalogue", "text-de.catalogue", "text-de-AT.catalogue"}, "text-de-AT.catalogue"},
        {"de-AT", {"text.catalogue", "text-de.catalogue", "text-de-CH.catalogue"}, "text-de.catalogue"},
        {"de-AT", {"text.catalogue", "text-de-CH.catalogue"}, "text.catalogue"},
        {"fr", {"text-EN.catalogue", "text-de.catalogue"}, "text-EN.catalogue"},
        {"fr", {"text-EN-GB.catalogue", "text-de.catalogue"}, "text-EN-GB.catalogue"},
        {"fr", {"text-de.catalogue", "text-en.catalogue"}, "text-de.catalogue"},
        {"en", {"text-en-GB.catalogue", "text-EN.catalogue"}, "text-EN.catalogue"},
        {"fr", {"text--odd-.catalogue"}, "text--odd-.catalogue"},
    };
    for (const Case& entry : cases) EXPECT_EQ(Choose(entry.files, entry.language), Names{entry.chosen}) << entry.chosen;
}

TEST(LocalisedFiles, EachBaseNameIsListedOnce) {
    // Only the language code is split off: a.b and a are different base names, while both files of
    // b give one entry.
    EXPECT_EQ(Choose({"b.catalogue", "b-de.catalogue", "a.b.catalogue", "a.catalogue", "x.txt"}, "de"),
              (Names{"a.b.catalogue", "a.catalogue", "b-de.catalogue"}));
    // The second entry is a directory whose name fits the pattern, and directories do not count.
    EXPECT_EQ(Choose({"x.txt", "deep.catalogue/y"}, "de"), Names{"(nothing)"});
    Names paths;
    EXPECT_FALSE(ListLocalisedFiles("no/such/place", "de", "*", paths));
}

TEST(LocalisedFiles, TellLanguagesFromOtherWords) {
    for (const char* const code : {"de", "EN", "de-AT"}) EXPECT_TRUE(IsLanguageCode(code)) << code;
    for (const char* const word : {"", "x1", "ball", "-", "de-old", "up-side"})
        EXPECT_FALSE(IsLanguageCode(word)) << word;
}
