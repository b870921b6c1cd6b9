/*
 * Gives compound agents parts of several kinds through scripts and checks the printed answers and
 * errors. What scripts cannot print is checked in the `event` callback, which testevent runs while
 * the agent is still the target; there GetPart fetches the part itself. Each test sets its
 * callback before its scripts run.
 */
#include "agents/kinds/CompoundAgent.h"
#include "agents/parts/UIGraph.h"
#include "agents/parts/UIText.h"
#include "display/entity/EntityImage.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
#include "tests/script/TargetTest.h"

// The parts of compound agents, in scripts.
namespace {

class PartWords : public TargetTest {
  protected:
    // Paper of 60 x 40 pixels, and a font whose characters take 6 x 10.
    PartWords() {
        // Writes a sheet of `count` equal images, each filled with a single colour, so that only
        // sizes and numbers matter.
        const auto write = [this](const std::string& name, uint16_t width, uint16_t height, size_t count) {
            const SpriteImage image = MakePlainImage(width, std::vector<uint16_t>(size_t(width) * height, 1));
            game.Write("Images/" + name + ".s16", MakeSpriteFile(1, std::vector<SpriteImage>(count, image)));
        };
        write("paper", 60, 40, 1);
        write("letters", 6, 10, 96);
        write("cursor", 2, 10, 12);
        DirectoryManager::ReadFromConfigurationFiles();
    }

    // Makes part 3 at 5, 6. The space at the end lets other words follow directly.
    const std::string dull = "pat: dull 3 \"paper\" 0 5 6 10 ";
};

// The cast to a reference throws if the part is of another kind, so a test cannot go on with the
// wrong type.
template <typename Part>
Part& GetPart(const ZELKMachine& machine, int32_t number) {
    return dynamic_cast<Part&>(*machine.targ.AsCompoundAgent<CompoundAgent>().GetPart(number));
}

}  // namespace

TEST_F(PartWords, MakeAndEndParts) {
    const auto taken = [](int32_t part) { return Fail(RunError::CannotAddPart, part); };
    // Runs in the third case, where part 3 is killed after part 1 was added: the body, which is
    // part 0, and part 1 remain.
    event = [](ZELKMachine& machine) { EXPECT_EQ(machine.targ.AsCompoundAgent<CompoundAgent>().GetPartCount(), 2); };
    // Part numbers from 1 to 10000 can be added, each once. Killing the body, a negative number or
    // a missing part does nothing and gives no error. The chosen part stays 3 after it is gone, so
    // pose 0 then fails for part 3.
    CheckCompound({{"pat: dull 0 \"paper\" 0 0 0 1 pat: dull -1 \"paper\" 0 0 0 1 pat: dull 10001 \"paper\" 0 0 0 1",
                    taken(0) + taken(-1) + taken(10001)},
                   {dull + dull + "part 3 pose 0 pat: kill 0 pat: kill -1 pat: kill 3 pat: kill 3 pose 0",
                    taken(3) + Fail(RunError::NoPoseOfPart, 0, 3, -1)},
                   {dull + "pat: dull 1 \"paper\" 0 0 0 1 pat: kill 3 testevent 0", ""},
                   {"pat: butt 1 \"paper\" 0 1 0 0 1 [0 0] 1000 1 part 1 over pose 0", ""}});
    const std::string simple = Fail(RunError::NotCompound);
    CheckSimple({{dull + "pat: kill 0 pat: mira 0 1 ptxt \"a\" outv npgs fcus",
                  simple + simple + simple + simple + simple + simple}});
}

TEST_F(PartWords, ArrangeParts) {
    event = [](ZELKMachine& machine) {
        const EntityImage& image = *GetPart<CompoundPart>(machine, 3).image;
        EXPECT_EQ(image.position.x - machine.targ.AsAgent().position.x, 7);
        EXPECT_FALSE(image.sprite->look.mirror) << "mirrored twice";
    };
    // mira takes any number but 0 as yes, so 2 reads back as 1. Moving the missing part 4 is
    // ignored, whereas flip and mira report a missing part.
    CheckCompound(
        {{dull + "pat: mira 3 2 outv pat: mira 3 mira 1 outv pat: mira 3 pat: move 3 7 8 pat: move 4 1 1 testevent 0",
          "11"},
         {dull + "pat: flip 3 1 outv pat: flip 3 pat: flip 2 1 outv pat: mira 2",
          "1" + Fail(RunError::NoPart, 2) + Fail(RunError::NoPart, 2)}});
}

TEST_F(PartWords, ShowTexts) {
    const std::string text = "pat: fixd 1 \"paper\" 0 0 0 1 \"letters\" part 1 ";
    // The text fills two pages, 0 and 1. Pages 2 and -1 do not exist and leave page 1 in place,
    // hence 1 three times. Without margins the same kind of text fits on one page. Reading ptxt
    // from a part without text gives an empty string, while setting it or asking for npgs fails.
    CheckCompound(
        {{text + "ptxt \"one two six ten red sky\" outv npgs page 1 outv page page 2 outv page page -1 outv page",
          "2111"},
         {text + "frmt 0 0 0 0 0 0 0 ptxt \"one two six ten\" outv npgs outs ptxt outv page", "1one two six ten0"},
         {"pat: txtc 1 \"paper\" 0 0 0 1 0 \"letters\" 9 9 256 0 0 0 part 1 ptxt \"a\"",
          Fail(RunError::OutOfRange) + Fail(RunError::NoPart, 1)},
         {"outs ptxt ptxt \"a\" outv npgs", Fail(RunError::NotATextPart, 0) + Fail(RunError::NotATextPart, 0)}});
}

TEST_F(PartWords, TakeTheKeyboard) {
    event = [](ZELKMachine& machine) { EXPECT_EQ(TranslatedCharTarget::GetFocus(), &GetPart<UIText>(machine, 1)); };
    CheckCompound({{"pat: text 1 \"paper\" 0 0 0 1 0 \"letters\" part 1 fcus testevent 0 part 0 fcus",
                    Fail(RunError::NotAnEntryPart, 0)}});
    // Without a target, fcus takes the focus away instead of failing.
    RunThrough("fcus");
    EXPECT_EQ(TranslatedCharTarget::GetFocus(), nullptr);
}

TEST_F(PartWords, DrawGraphs) {
    event = [](ZELKMachine& machine) {
        const Bitmap& surface = *GetPart<UIGraph>(machine, 1).GetSurface();
        // 300 is cut to a byte, 300 - 256 = 44; its upper five bits, 5, go to the red bits of a
        // 16-bit pixel. The value 5 of 0 to 10 lies halfway up, which is row 20 of 40.
        EXPECT_EQ(surface.GetPixels()[20 * surface.GetWidth() + 40], 44 >> 3 << 11) << "300 is 44 of red";
    };
    CheckCompound(
        {{"pat: grph 1 \"paper\" 0 0 0 1 4 part 1 grpl 300 0 0 0 10 grpv 0 5 grpv 0 5 grpv 7 5 testevent 0 outs ptxt",
          ""},
         {"grpv 0 5", Fail(RunError::NotAGraphPart, 0)}});
}
