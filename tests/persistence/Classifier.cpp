/*
 * Tests how a Classifier is matched, ordered, stored and given a help name from the catalogue.
 * Storing goes through a real archive in memory, and the help names come from a small text that
 * replaces the contents of the global catalogue, which is cleared again at the end.
 */
#include "persistence/Classifier.h"

#include <gtest/gtest.h>

#include <sstream>

#include "common/Catalogue.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

TEST(Classifier, MatchesPatternsInWhichZeroIsAny) {
    // The fourth number plays no part in matching: a pattern with 1 there still matches this 9.
    // Equality does compare it.
    const Classifier kind(2, 15, 1000, 9);
    for (const Classifier& pattern : {Classifier(0, 0, 0), Classifier(2, 0, 0), Classifier(2, 0, 1000),
                                      Classifier(0, 15, 0), Classifier(2, 15, 1000, 1)})
        EXPECT_TRUE(pattern.Matches(kind)) << pattern.Format();
    for (const Classifier& pattern : {Classifier(3, 0, 0), Classifier(2, 15, 1), Classifier(0, 14, 1000)})
        EXPECT_FALSE(pattern.Matches(kind)) << pattern.Format();
    EXPECT_FALSE(Classifier(2, 15, 1000) == kind);
}

TEST(Classifier, SortsAsUnsignedNumbers) {
    // Earlier numbers decide first, and -1 counts as 0xFFFFFFFF, the largest value, so it comes
    // last.
    const Classifier inOrder[] = {{1, 255, 255, 255}, {2, 0, 0, 0},  {2, 0, 0, 1},
                                  {2, 0, 7, 0},       {2, 0, -1, 0}, {-1, 0, 0, 0}};
    for (size_t i = 1; i < std::size(inOrder); ++i) {
        EXPECT_TRUE(inOrder[i - 1] < inOrder[i]) << i;
        EXPECT_FALSE(inOrder[i] < inOrder[i - 1]) << i;
    }
}

TEST(Classifier, IsMissingInTheOldestArchives) {
    const int32_t versions[] = {Since::Oldest - 1, Since::Oldest};
    for (const int32_t version : versions) {
        std::stringstream stream;
        {
            QuillarksArchive archive(stream, version);
            Classifier(3, 7, 11, 6).Write(archive);
        }
        QuillarksArchive archive(stream);
        Classifier kind(1, 1, 1, 1);
        // A Read that returns false leaves the object as it was, here 1 1 1 1.
        EXPECT_EQ(kind.Read(archive), version == Since::Oldest);
        EXPECT_EQ(kind.Format(true), version == Since::Oldest ? "3 7 11 6" : "1 1 1 1");
    }
}

TEST(Classifier, TakesTheClosestHelpName) {
    theCatalogue.Clear();
    theCatalogue.ReadText(R"(
        TAG "Agent Help 2 15 0" "berry"
        TAG "Agent Help 2 0 0" "thing"
        TAG "Agent Help 2 15 7" "blue berry"
        TAG "Agent Help 0 0 0" "anything"
        TAG "Agent Help 4 0 0"
        TAG "Agent Help 5 -1 0" "shadow")",
                          "test");
    // Numbers are widened to 0 from the right until a tag fits: 2 15 1000 finds 2 15 0, and 2 16 1
    // finds 2 0 0. The family is not widened, so 3 15 1000 does not get "anything". A tag without
    // a text, as for family 4, adds nothing.
    const auto name = [](int32_t family, int32_t genus, int32_t species) {
        std::string text = "x";
        Classifier(family, genus, species).AppendHelpName(text);
        return text;
    };
    EXPECT_EQ(name(2, 15, 7), "x (blue berry)");
    EXPECT_EQ(name(2, 15, 1000), "x (berry)");
    EXPECT_EQ(name(2, 16, 1), "x (thing)");
    EXPECT_EQ(name(3, 15, 1000), "x");
    EXPECT_EQ(name(4, 1, 1), "x");
    EXPECT_EQ(name(5, -1, 3), "x (shadow)");
    EXPECT_EQ(FindClassifierTag("Agent Help", 2, 15, 1000), "Agent Help 2 15 0");
    theCatalogue.Clear();
}

}  // namespace
