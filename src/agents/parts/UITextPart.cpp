/*
 * Keeps a text as it was set, as it is shown, and as lines and pages. ParseMarkup splits the raw
 * text into displayText and the tint runs, whose positions count characters of displayText. LayOut
 * then measures the plain font and breaks displayText into lines and pages for the surface of the
 * part. The font is known by name, its path is looked up on demand, and a tinted copy is asked for
 * by its amounts. Read restores what Write stored, but lays the text out afresh.
 */
#include "agents/parts/UITextPart.h"

#include <algorithm>
#include <sstream>
#include <utility>

#include "common/Dialect.h"
#include "common/Exceptions.h"
#include "display/galleries/TintedGalleryCache.h"
#include "display/images/Bitmap.h"
#include "persistence/FilePath.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

constexpr int16_t neutral = 128;
constexpr TintAmounts noTint = {neutral, neutral, neutral, neutral, neutral};

// Bold does not count: it changes the widths that LayOut measures, not the tint.
bool IsTinted(const TextColour& colour) {
    return colour.red != neutral || colour.green != neutral || colour.blue != neutral;
}

// In Brinelings, texts had the colours and weights of the system's fonts before.
constexpr int32_t normalWeight = 400;
constexpr int32_t boldWeight = 700;

// Write and Read must both ask this, because the old block carries no mark of its own: if only one
// of them did, all that follows would be read from the wrong place.
bool HasOldColour(const QuillarksArchive& archive) {
    return archive.GetVersion() < Since::TextColours && theDialect == Dialect::Brinelings;
}

}  // namespace

UITextPart::UITextPart(int32_t flags, const FilePath& gallery, int32_t firstImage, Vector2 offset,
                       int32_t relativePlane, const std::string& fontName, const TextColour& colour)
    : UIPart(flags, gallery, firstImage, offset, relativePlane),
      fontName(fontName),
      colour(colour),
      tinted(IsTinted(colour)) {
    // Later on a missing font only leaves the text undrawn.
    FindOrAddTintedGallery(GetFontPath(), noTint);
    // While the base is being constructed this is the Redraw of this class, not the one that a
    // derived class puts in its place.
    Redraw();
}

// --- Archives ---

bool UITextPart::Write(QuillarksArchive& archive) const {
    // The order of these writes is the format: Read takes the fields in the same order.
    UIPart::Write(archive);
    archive.Write(format);
    archive.Write(displayText);
    archive.Write(fontName);
    archive.Write(layout.lines);
    archive.Write(layout.pages);
    archive.Write(currentPage);
    if (archive.GetVersion() >= Since::TextColours) {
        archive.Write(colour.red);
        archive.Write(colour.green);
        archive.Write(colour.blue);
        archive.Write(tinted);
        archive.Write(colour.bold);
    } else if (HasOldColour(archive)) {
        archive.Write(Point());
        archive.Write(int32_t(colour.red | colour.green << 8 | colour.blue << 16));
        archive.Write(colour.bold ? boldWeight : normalWeight);
    }
    archive.Write(rawText);
    return true;
}

bool UITextPart::Read(QuillarksArchive& archive) {
    if (!UIPart::Read(archive)) return false;
    archive.Read(format);
    archive.Read(displayText);
    archive.Read(fontName);
    // The path belongs to the font name before; left standing, it would keep GetFontPath from
    // looking up the new one.
    fontPath.clear();
    // Lines and pages are read only to get past them, since LayOut makes both anew.
    archive.Get<std::vector<TextLine>>();
    archive.Get<std::vector<TextPage>>();
    currentPage = std::max(archive.Get<int32_t>(), 0);
    ReadColour(archive);
    if (archive.GetVersion() >= Since::Markup) {
        // The user may have changed the text since it was set: only its tints are taken from there.
        std::string shown = std::move(displayText);
        // This overwrites displayText, so the text just read is moved aside before and put back
        // after.
        ParseMarkup(archive.Get<std::string>());
        displayText = std::move(shown);
    }
    // What stands in the archive may not fit the text.
    LayOut();
    if (IsSurfaceNew(archive)) Redraw();
    return true;
}

bool UITextPart::NeedsExtendedFormat() const {
    return UIPart::NeedsExtendedFormat() || tinted || colour.bold;
}

// An archive with neither form of colour leaves colour and tinted as they were.
void UITextPart::ReadColour(QuillarksArchive& archive) {
    if (archive.GetVersion() >= Since::TextColours) {
        archive.Read(colour.red);
        archive.Read(colour.green);
        archive.Read(colour.blue);
        archive.Read(tinted);
        archive.Read(colour.bold);
    } else if (HasOldColour(archive)) {
        archive.Get<Point>();  // unused
        // Red is the lowest byte, then green, then blue: 33023 is 0x80FF, so red is 255, green 128
        // and blue 0.
        const auto mixed = archive.Get<uint32_t>();
        colour = {uint8_t(mixed), uint8_t(mixed >> 8), uint8_t(mixed >> 16), archive.Get<int32_t>() == boldWeight};
        // The old form stores no such flag, so it follows from the colours.
        tinted = IsTinted(colour);
    }
}

// --- Markup ---

void UITextPart::ParseMarkup(const std::string& text) {
    // The text given must not be displayText itself, which is emptied before the loop reads it.
    rawText = text;
    tintRuns.clear();
    displayText.clear();
    constexpr size_t outside = std::string::npos;
    // Where the bracket of the tag being read stands, or npos between tags. While it is set,
    // characters are held back until it is clear whether they are a tag or text.
    size_t tagStart = outside;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '<') {
            // What looked like a tag was text.
            if (tagStart != outside) displayText.append(text, tagStart, i - tagStart);
            tagStart = i;
        } else if (text[i] == '>' && tagStart != outside) {
            // The size of displayText is the index of the next character shown, which is where the
            // tint begins. A tag that is refused goes into the text with both its brackets.
            if (!AddTintRun(text.substr(tagStart + 1, i - tagStart - 1), displayText.size()))
                displayText.append(text, tagStart, i + 1 - tagStart);
            tagStart = outside;
        } else if (tagStart == outside) {
            displayText += text[i];
        }
    }
    // A bracket that is never closed was text as well: for a<b the loop leaves only the a, and the
    // rest is added here.
    if (tagStart != outside) displayText.append(text, tagStart);
}

bool UITextPart::AddTintRun(const std::string& tag, size_t position) {
    std::istringstream words(tag);
    std::string name;
    words >> name;
    if (name != "tint") return false;
    // Amounts that are not given stay at 128, so a tint tag without numbers goes back to the plain
    // font. With 255 255 0 the rotation and the swap stay neutral. Once a word is no number the
    // stream has failed, and the amounts after it keep 128 too.
    TintAmounts tint = noTint;
    for (int16_t* const amount : {&tint.red, &tint.green, &tint.blue, &tint.rotation, &tint.swap})
        if (int16_t given; words >> given) *amount = given;
    // The text is read from front to back, so the runs lie in order of position. Two tags with
    // nothing between them share one position.
    tintRuns.push_back({position, tint});
    return true;
}

// --- Font ---

const std::string& UITextPart::GetFontPath() {
    if (fontPath.empty() && !fontName.empty()) FilePath(fontName + ".s16", ImagesDirectory).GetFullPath(fontPath);
    return fontPath;
}

// Turns a font that cannot be loaded into -1, so that layout goes on without it. The constructor
// asks for the gallery directly instead, to let the exception out.
int32_t UITextPart::FindFont(const TintAmounts& tint) {
    try {
        return FindOrAddTintedGallery(GetFontPath(), tint);
    } catch (const BasicException&) {
        return -1;
    }
}

bool UITextPart::IsDrawable(char character) {
    constexpr int32_t lowest = 5;
    // An image lower than 5 counts as none; a height of 5 is enough.
    return MeasureText({&character, 1}, FindFont(noTint), 0).height >= lowest;
}

// --- Lines and pages ---

// Tints do not change the sizes of characters.
void UITextPart::LayOut() {
    // Without a surface the layout still runs, with font -1 and an empty size. The widths and the
    // line height must be filled in before layout.LayOut, which works from them. Widths are
    // measured with the weight of the text, as bold may change them.
    const Bitmap* const surface = GetSurface();
    const int32_t font = surface ? FindFont(noTint) : -1;
    for (int32_t code = ' '; code < int32_t(glyphs.widths.size()); ++code) {
        const auto character = char(code);
        glyphs.widths[size_t(code)] = MeasureText({&character, 1}, font, colour.bold).width;
    }
    glyphs.lineHeight = MeasureText(" ", font, 0).height;
    layout.LayOut(displayText, glyphs, format, surface ? Size{surface->GetWidth(), surface->GetHeight()} : Size());
}

// Lays out first, because the format is public and may have changed since the last layout.
int32_t UITextPart::CountPages() {
    LayOut();
    return int32_t(layout.pages.size());
}

void UITextPart::ShowPage(int32_t page) {
    // A negative page is refused before anything is laid out; the upper bound is checked against
    // the fresh layout.
    if (page < 0 || page >= CountPages()) return;
    currentPage = page;
    Redraw();
}

// The view points into displayText and is void once that changes. The end is exclusive: a line
// from 5 to 9 gives the characters 5 to 8. The line must come from the present layout, as a start
// beyond the text throws.
std::string_view UITextPart::GetLineText(const TextLine& line) const {
    return std::string_view(displayText).substr(size_t(line.start), size_t(line.end - line.start));
}
