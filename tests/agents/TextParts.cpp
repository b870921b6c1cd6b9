/*
 * Checks the text part that only shows text: layout on its surface, pages, tints, bold letters,
 * archives and the replies to quoted texts. Each letter of the usual test font has its own
 * character code as its first pixel, so Read and GetPixel can turn the surface back into text.
 * SetText takes out the tints, looks for a reply and draws; a change of the format shows only
 * after Redraw. Fonts, tinted copies, the random numbers and the dialect are global, so some tests
 * reset them on the way.
 */
#include <gmock/gmock.h>

#include <set>

#include "agents/parts/PhraseList.h"
#include "agents/parts/UIFixedText.h"
#include "common/Dialect.h"
#include "common/Random.h"
#include "display/engine/DisplayEngine.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/TintedGalleryCache.h"
#include "tests/agents/PartTest.h"
#include "tests/common/RandomDraws.h"

namespace {

using testing::ElementsAre;

class TextParts : public PartTest {
  protected:
    // No margins, so that the first letter begins at pixel (0, 0).
    TextParts() { text.format = {0, 0, 0, 0, 0, 0, 0}; }
    std::unique_ptr<UIFixedText> Make(const TextColour& colour = {}) const {
        return std::make_unique<UIFixedText>(paper, 0, Vector2(), 1, "letters", colour);
    }
    // The first pixels of the characters on a line, as characters.
    std::string Read(int32_t x = 0, int32_t y = 0, int32_t step = 6) const {
        std::string read;
        // Letters are 6 wide, so a row of 60 gives ten of them; places without a letter give '\0'.
        for (; x < 60; x += step) read += char(GetPixel(text, x, y));
        return read;
    }

    UIFixedText& text = Add(1, Make());
};

}  // namespace

TEST_F(TextParts, DrawThePageInItsPlace) {
    const std::string none(10, '\0');
    // Eleven letters need 66 pixels, so the line breaks at the last space that fits.
    text.SetText("Hay & straw");
    EXPECT_EQ(Read(), std::string("Hay &") + std::string(5, '\0'));
    EXPECT_EQ(Read(0, 10), std::string("straw") + std::string(5, '\0'));
    text.format.justification = TextFormat::Right | TextFormat::Bottom;
    text.Redraw();
    EXPECT_EQ(Read(), none);
    // Five letters take 30 pixels and start at 29, not 30: a line set to the right leaves the last
    // column empty.
    EXPECT_EQ(Read(29, 30), std::string("straw\0", 6));
    text.format.justification = TextFormat::Centre | TextFormat::Middle;
    text.Redraw();
    // (60 - 30) / 2 = 15 across, and (40 - 20) / 2 = 10 down for two lines.
    EXPECT_EQ(Read(15, 10), std::string("Hay &") + std::string(3, '\0'));

    text.format.justification = 0;
    text.SetText("1\n2\n3\n4\n5");
    // Three lines fill a page, so the five make pages 0 and 1. A page beyond the last is ignored,
    // and a new text starts at page 0 again.
    EXPECT_EQ(text.CountPages(), 2);
    text.ShowPage(2);
    EXPECT_EQ(text.GetPage(), 0);
    text.ShowPage(1);
    EXPECT_EQ(Read()[0], '4');
    text.SetText("6");
    EXPECT_EQ(text.GetPage(), 0);
}

// A package has brought it, or the game was changed before the world was loaded again.
TEST_F(TextParts, FillALargerPicture) {
    text.SetText("Hay & straw");
    const std::unique_ptr<UIFixedText> before = Store(text, QuillarksArchive::CurrentVersion);
    game.Write("Images/paper.s16", MakeSpriteFile(1, {MakePlainImage(90, std::vector<uint16_t>(90 * 40, 1))}));
    Gallery& gallery = *text.image->sprite->gallery;
    // The agents must let go of the gallery before it is reloaded, and take it up again
    // afterwards.
    GetAgentManager().GalleryReleasing(gallery);
    ASSERT_TRUE(gallery.Reload());
    GetAgentManager().RefreshAgentGalleries(gallery);
    EXPECT_EQ(text.GetSurface()->GetWidth(), 90);
    // All 66 pixels now fit on one line of 90; Read stops at 60, before the "w".
    EXPECT_EQ(Read(), "Hay & stra");

    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    before->agent = nullptr;
    writer.WriteObject(before.get());
    writer.Close();
    QuillarksArchive reader(stream);
    std::unique_ptr<UIFixedText> after;
    reader.ReadObject(after);
    EXPECT_EQ(after->GetSurface()->GetWidth(), 90);
    // The "s" is the seventh letter, at 6 * 6 = 36, so the text was laid out anew for the wider
    // surface.
    EXPECT_EQ(GetPixel(*after, 36, 0), 's');
}

TEST_F(TextParts, TakeTintsOutOfTheText) {
    // Only a closed tag that begins with a lower-case "<tint" is taken out, even if its values are
    // no numbers. Everything else in angle brackets stays as text.
    const std::pair<std::string, std::string> cases[] = {
        {"<tint 255 0 0>red<tint>plain", "redplain"},
        {"<b>a</b>", "<b>a</b>"},
        {"1 < 2 > 1", "1 < 2 > 1"},
        {"a<tint 1", "a<tint 1"},
        {"<<tint>a", "<a"},
        {"a>b", "a>b"},
        {"<>", "<>"},
        {"<Tint>", "<Tint>"},
        {"<tint x>a", "a"},
    };
    for (const auto& [given, shown] : cases) {
        text.SetText(given);
        EXPECT_EQ(text.GetText(), shown);
    }
    // A tint lasts across the line break until the empty tag ends it. The top five bits of a pixel
    // are its red.
    text.SetText("a<tint 255>a\na<tint>a");
    const uint16_t plain = GetPixel(text, 0, 0);
    const uint16_t red = GetPixel(text, 6, 0);
    EXPECT_EQ(plain, 'a');
    EXPECT_GT(red >> 11, plain >> 11);
    EXPECT_EQ(GetPixel(text, 0, 10), red);
    EXPECT_EQ(GetPixel(text, 6, 10), plain);
}

// A bold letter is 7 wide, as it is drawn again one pixel to the right. Nine would need 63 pixels,
// so the "i" goes to the next line.
TEST_F(TextParts, WidenBoldTexts) {
    UIFixedText& bold = Add(2, Make({128, 128, 128, true}));
    bold.format = text.format;
    bold.SetText("abcdefghi");
    EXPECT_EQ(GetPixel(bold, 0, 0), 'a');
    EXPECT_EQ(GetPixel(bold, 6, 0), 'a');
    EXPECT_EQ(GetPixel(bold, 7, 0), 'b');
    EXPECT_EQ(GetPixel(bold, 56, 0), 0) << "eight letters take 56 pixels";
    EXPECT_EQ(GetPixel(bold, 0, 10), 'i');
}

// The second copy of a letter leaves what is to be seen of the first.
TEST_F(TextParts, ThickenTheLettersOfBoldTexts) {
    game.Write("Images/strokes.s16", MakeSpriteFile(1, {MakePlainImage(6, {0, 7, 0, 0, 8, 0})}));
    UIFixedText& bold =
        Add(2, std::make_unique<UIFixedText>(paper, 0, Vector2(), 1, "strokes", TextColour{128, 128, 128, true}));
    bold.format = text.format;
    bold.SetText("  ");
    const uint16_t* const surface = bold.GetSurface()->GetPixels();
    // Zero pixels are transparent: the second copy puts 7 and 8 one place further and erases
    // nothing of the first.
    EXPECT_THAT(std::vector(surface, surface + 14), ElementsAre(0, 7, 7, 0, 8, 8, 0, 0, 7, 7, 0, 8, 8, 0));
}

TEST_F(TextParts, MayHaveMoreTintsThanThereAreTintedFonts) {
    game.Write("Images/dots.s16", MakeSpriteFile(1, {MakePlainImage(1, {0x8410})}));
    UIFixedText& dots = Add(2, std::make_unique<UIFixedText>(paper, 0, Vector2(), 1, "dots"));
    dots.format = text.format;
    dots.SetText("<tint 255 0 0> ");
    const uint16_t red = GetPixel(dots, 0, 0);
    std::string many = "<tint 255 0 0> ";
    // No two of the 300 tints are equal: the green starts again at 256, but the blue is 128 by
    // then.
    for (int32_t i = 0; i < 300; ++i) many += "<tint 0 " + std::to_string(i % 256) + " " + std::to_string(i / 2) + ">.";
    dots.SetText(many + "<tint 255 0 0> ");
    EXPECT_EQ(GetPixel(dots, 0, 0), red);
    EXPECT_NE(GetPixel(dots, 1, 0), red);
    // One pixel per letter and 60 to a row: 5 * 60 + 1 is index 301.
    EXPECT_EQ(GetPixel(dots, 1, 5), red) << "the last of 302";
}

TEST_F(TextParts, ShowTheFirstImageForCharactersThatTheFontLacks) {
    text.SetText("a\xE9z");
    EXPECT_EQ(Read().substr(0, 3), "a z");
}

TEST_F(TextParts, KeepTheirColoursInArchives) {
    const std::unique_ptr<UIFixedText> red = Make({255, 0, 0, true});
    red->format = {1, 2, 3, 4, 5, 6, 7};
    red->SetText("a<tint 1>b");
    // Changes the format of the part it is given, so it may run only after the part has been
    // stored and its format checked.
    const auto getPixel = [](UIFixedText& part) {
        part.format = {};
        part.Redraw();
        return GetPixel(part, 8, 8);
    };
    const std::unique_ptr<UIFixedText> copy = Store(*red, QuillarksArchive::CurrentVersion);
    EXPECT_EQ(copy->flags, 7);
    EXPECT_EQ(copy->GetText(), "ab");
    EXPECT_EQ(copy->format.justification, 7);
    const std::unique_ptr<UIFixedText> old = Store(*red, QuillarksArchive::CompatibleVersion);
    // The compatible version keeps the colour only in this dialect. The dialect is global and is
    // put back at once.
    theDialect = Dialect::Brinelings;
    const std::unique_ptr<UIFixedText> oldColour = Store(*red, QuillarksArchive::CompatibleVersion);
    theDialect = Dialect::Standard;
    EXPECT_TRUE(red->NeedsExtendedFormat());
    EXPECT_FALSE(text.NeedsExtendedFormat());
    const uint16_t colour = getPixel(*red);
    EXPECT_NE(colour, 'a');
    EXPECT_EQ(getPixel(*copy), colour);
    EXPECT_EQ(getPixel(*old), 'a');
    // Such archives have no pixels: the surface comes from the gallery again.
    EXPECT_EQ(getPixel(*oldColour), colour);
}

TEST_F(TextParts, GoOnWithoutTheirFont) {
    std::filesystem::remove("Images/letters.s16");
    // Without this, the cached font would still be used although its file is gone.
    ClearTintedGalleries();
    text.SetText("a");
    EXPECT_EQ(GetPixel(text, 0, 0), 0);
    EXPECT_EQ(text.CountPages(), 1);
    EXPECT_THROW(Make(), BasicException);
    EXPECT_EQ(Store(text, QuillarksArchive::CurrentVersion)->GetText(), "a");
}

// --- Replies ---

TEST_F(TextParts, AnswerTextsInQuotes) {
    // A text is left as it is, and no random number is drawn, unless it stands between two quotes
    // and has a known reply.
    for (const std::string given : {"hello", "\"hello", "\"", "\"\"", "\"no such question\""}) {
        SeedRandom(1);
        text.SetText(given);
        EXPECT_EQ(text.GetText(), given);
        EXPECT_EQ(CountDrawsSince(1), 0);
    }
    SeedRandom(1);
    std::set<std::string> replies;
    for (int32_t i = 0; i < 50; ++i) {
        text.SetText(i % 2 == 0 ? "\"Hello\"" : "\"hello\"");
        replies.insert(text.GetText());
    }
    // Fifty tries are enough to meet each of the four replies with this seed.
    EXPECT_EQ(replies.size(), 4u);
    EXPECT_NE(CountDrawsSince(1), 0);

    text.SetText("\"\"\"");
    EXPECT_TRUE(FindReply(text.GetText())) << text.GetText();
    text.SetText("\"it is too bright\"");
    EXPECT_EQ(text.GetText(), "It isn't!");
    EXPECT_TRUE(GetDisplayEngine().IsScreenEffectActive());
    text.SetText("\"it is dark\"");
    EXPECT_EQ(text.GetText(), "It isn't!");
}

TEST_F(TextParts, ScrambleTheirReplies) {
    std::string all;
    for (char character = ' '; character <= '~'; ++character) all += character;
    EXPECT_NE(ScramblePhrase(all), all);
    EXPECT_EQ(UnscramblePhrase(ScramblePhrase(all)), all);
    // The length is given because the expected text starts with a zero character, which would end
    // it otherwise.
    EXPECT_EQ(ScramblePhrase("\n\xE9"), std::string("\0\xE9", 2));
}
