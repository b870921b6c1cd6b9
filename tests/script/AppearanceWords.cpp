/*
 * Checks the script words that change or report the looks of a creature: clothes, breeds of parts,
 * expressions, tints, hair and the places of parts. Scripts go through CheckFor and Ask, and what
 * they print is compared as one text without separators. Changes stay on the creature from one
 * script to the next within a test, so the order of the scripts matters. A creature without a
 * skeleton must take the same words and give plain answers.
 */
#include <filesystem>
#include <utility>

#include "common/Catalogue.h"
#include "common/Dialect.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
#include "tests/creature/SkeletonTest.h"

namespace {

class AppearanceWords : public SkeletonTest {
  protected:
    // The dialect is global, so a test that changes it must not leave it to the next one, even
    // when it ends early.
    ~AppearanceWords() override { theDialect = Dialect::Standard; }

    SkeletalCreature& creature = MakeSkeleton();
};

}  // namespace

TEST_F(AppearanceWords, DressParts) {
    // Each pair holds a script and its output. The second output reads 1, 1 and four times -1:
    // part 1 wears outfit 1 in layer 2 and nothing in layer 3. In the fourth, the 1 behind the
    // error is still there from the second.
    CheckFor(creature, {{"outv body 1 outv wear 1 0 outv body 17", "-1-1-1"},
                        {"wear 1 1 2 outv body 1 outv wear 1 2 outv wear 1 3 outv wear 1 4 outv wear 1 -1 outv body 0",
                         "11-1-1-1-1"},
                        // There is no such layer, part or outfit.
                        {"wear 1 1 4 wear 17 1 1 outv wear 1 3", "-1"},
                        {"wear 1 2 2 outv wear 1 2", "[" + theCatalogue.GetText("gallery_error", 0) + "]1"},
                        {"wear 1 0 -1 outv wear 1 0 outv wear 1 1 outv wear 1 2 outv wear 1 3", "0000"},
                        {"wear 1 -1 3 outv wear 1 3 outv body 1", "-10"},
                        {"nude body -2147483648 1 outv body 0", "[" + theCatalogue.GetText("gallery_error", 0) + "]-1"},
                        {"nude body 1 1 outv body 0 outv body 13 outv body 16", "111"},
                        {"stre nude outv body 0 outv body 13 rset outv body 0 outv wear 13 1", "-1-111"},
                        {"dyed 2 1 0 3 outv body 2", "0"},
                        {"dyed 2 -1 0 3 outv body 2", Fail(RunError::OutOfRange) + "0"},
                        {"targ null outv wear 1 1", Fail(RunError::NoTarget)}});
    // The standard dialect passes over layer 4 in silence above; this one reports it.
    theDialect = Dialect::Mossbrook;
    EXPECT_EQ(Ask(creature, "wear 1 1 4"), "[WEAR: costume layer 4 out of range (-1 for all layers, or 0..3)]");
    EXPECT_EQ(Ask(creature, "body 1 -2"), "[BODY: costume layer -2 out of range (-1 for all layers, or 0..3)]");
    EXPECT_EQ(Ask(creature, "dyed 1 1 1 -1"), "");
}

TEST_F(AppearanceWords, ChangeLooks) {
    const std::string outOfRange = Fail(RunError::OutOfRange);
    // An error does not end these scripts. The output 03-10 reads 0, 3, -1, 0: breed 3 is set,
    // part 17 does not exist, and swap -1 brings back the first breed.
    CheckFor(creature, {{"tnto 256 1 0 1 tnto 5 1 0 0 tnto 5 1 0 1", outOfRange + outOfRange},
                        {"outv bred 1 swap 3 1 0 outv bred 1 outv bred 17 swap -1 1 1 outv bred 1", "03-10"},
                        {"face 2 outv expr face 258 outv expr", "22"},
                        {"expr 0 -1 expr 5 3 expr 1 3", outOfRange},
                        {"outs face", "a00a"}});
    // Another head counts as soon as it is there.
    std::filesystem::copy("Images/a00a.c16", "Images/a00d.c16");
    // Breed 3 goes with the letter d. With 0 as its last number swap leaves the face as it is,
    // with 1 it changes it, and the twin has the changed face too.
    CheckFor(creature,
             {{"swap 3 0 0 outs face swap 3 0 1 outs face seta va00 twin targ 0 targ va00 outs face", "a00aa00da00d"},
              {"swap -1 0 1 outs face", "a00a"}});
    // The body is made anew in the new colours.
    const auto getColour = [&] {
        std::vector<uint32_t> pixels(100);
        const auto& torso = *creature.GetBodyPart(BodyPart::TorsoPart);
        EXPECT_TRUE(torso.sprite->GetCurrentBitmap()->ExportRgba(pixels.data(), {}));
        return pixels[50];
    };
    const uint32_t colour = getColour();
    // Two errors for three tntc words: 256 and -2 are out of range, while 7 is accepted but, with
    // 0 at the end, leaves the body's pixel as it was.
    EXPECT_EQ(Ask(creature, "tntc 256 1 1 tntc -2 1 1 wtnt 7 255 255 255 128 128 tntc 7 1 0"), outOfRange + outOfRange);
    EXPECT_EQ(getColour(), colour);
    EXPECT_EQ(Ask(creature, "tntc -1 99 1"), "");
    EXPECT_NE(getColour(), colour);
    // The old number gives the very same pixel again, so a new tint does not build on the one
    // before.
    EXPECT_EQ(Ask(creature, "tntc -1 1 1"), "");
    EXPECT_EQ(getColour(), colour);
    auto& head = static_cast<CreatureHead&>(*creature.GetBodyPart(BodyPart::HeadPart));
    // The steps build on each other: negative numbers raise the state to 1 and 2, 0 keeps it, and
    // positive ones bring it back to 1 and 0.
    const std::pair<const char*, int> steps[] = {
        {"hair -1", 1}, {"hair -7", 2}, {"hair 0", 2}, {"hair 1", 1}, {"hair 5", 0}};
    for (const auto& [source, state] : steps) {
        EXPECT_EQ(Ask(creature, source), "");
        EXPECT_EQ(head.hairState, state) << source;
    }
    head.currentImage = 37;
    EXPECT_EQ(Ask(creature, "outv face"), "41");
}

TEST_F(AppearanceWords, TellWherePartsAre) {
    const auto ask = [&](const std::string& word) { return Ask(creature, "outv " + word); };
    const BodyPart& thigh = *creature.GetBodyPart(BodyPart::LeftThigh);
    const BodyPart& head = *creature.GetBodyPart(BodyPart::HeadPart);
    // std::to_string writes six decimals, as the scripts do.
    const auto write = [](int number) { return std::to_string(float(number)); };
    EXPECT_EQ(ask("prtl 4"), write(thigh.position.x));
    EXPECT_EQ(ask("prtr 7"), write(thigh.position.x + 6));
    EXPECT_EQ(ask("prtt 4"), write(thigh.position.y));
    EXPECT_EQ(ask("prtb 4"), write(thigh.position.y + 9 + 9 + 10));
    EXPECT_EQ(ask("prtx 1"), write(head.position.x + 5));
    EXPECT_EQ(ask("prty 1"), write(head.position.y + 5));
    // Numbers out of range fall back on the centre of the creature instead of failing.
    for (const char* const none : {"-1", "19"}) {
        EXPECT_EQ(ask(std::string("prtl ") + none), std::to_string(creature.GetCentre().x));
        EXPECT_EQ(ask(std::string("prtb ") + none), std::to_string(creature.GetCentre().y));
    }
    EXPECT_EQ(ask("mthx") + ask("mthy"), write(head.position.x + 9) + write(head.position.y + 7));
    EXPECT_EQ(ask("hedx 1") + ask("hedy 1"), write(head.position.x + 8) + write(head.position.y + 2));
    // Number 4 still gives a place on the head, while 5 and -1 give 0.
    EXPECT_EQ(ask("hedy 4") + ask("hedx 5") + ask("hedy -1"), write(head.position.y) + "0.0000000.000000");
    // The right foot has landed.
    EXPECT_EQ(ask("dftx") + ask("uftx"), "504.000000500.000000");
    EXPECT_EQ(ask("dfty") + ask("ufty"), "399.899994399.899994");
    // On a skeleton even a number far too high gives 1; a plain agent gets an error.
    EXPECT_EQ(ask("part 99"), "1");
    EXPECT_EQ(Ask(agent, "outv part 0"), Fail(RunError::NotCompound));
}

TEST_F(AppearanceWords, TakeCreaturesWithoutASkeleton) {
    Creature& plain = MakeCreature();
    plain.MoveTo({100, 100});
    // The first script prints nothing, so each of its words is accepted without an error. The
    // second output reads 0, 0, 0, -1, 9 and door. With no parts to measure, the left and right
    // edges are one point, 105.5.
    CheckFor(plain, {{"wear 1 1 1 body 1 1 nude stre rset swap 1 1 1 hair 1 face 2 expr 1 1 tnto 1 1 1 1", ""},
                     {"outv body 1 outv wear 1 1 outv expr outv bred 1 outv face outs face", "000-19door"},
                     {"outv part 0 outv part 1", "10"},
                     {"outv mthx outv hedy 7 outv prtl 3 outv prtr 3", "105.500000102.000000105.500000105.500000"},
                     {"outv dftx outv dfty outv uftx outv ufty", "105.500000104.000000105.500000102.000000"}});
}
