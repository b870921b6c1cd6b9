#pragma once

#include <string>
#include <vector>

#include "agents/parts/TextLayout.h"
#include "agents/parts/UIPart.h"
#include "display/images/TintManager.h"

class Gallery;

// The colour of a text as amounts of a tint: 128 leaves the font's own.
struct TextColour {
    uint8_t red = 128;
    uint8_t green = 128;
    uint8_t blue = 128;
    bool bold = false;
};

// Shows a text in a font of images. Scripts may colour parts of it: "<tint 255 255 0>" up to the next "<tint>".
class UITextPart : public UIPart {
  public:
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // Shows its first page.
    virtual void SetText(std::string text) = 0;
    // As it is shown, without tint tags.
    const std::string& GetText() const { return displayText; }

    // In the text as it is now.
    int32_t CountPages();
    int32_t GetPage() const { return currentPage; }
    // Does nothing when there is no such page.
    void ShowPage(int32_t page);

    // Shows the text anew: whoever changes the format below need not do so at once.
    void Redraw();

    TextFormat format;

  protected:
    // For an archive to fill.
    explicit UITextPart(int32_t flags) : UIPart(flags) {}
    // Throws when there is no such gallery or font.
    UITextPart(int32_t flags, const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane,
               const std::string& fontName, const TextColour& colour);

    // Takes the tint tags out of the text.
    void ParseMarkup(std::string text);
    void LayOut();
    // In the font without a tint.
    GlyphSizes MeasureGlyphs();
    // Of the line's first character on the surface.
    int32_t GetLineLeft(int32_t width) const;
    std::string_view GetLineText(const TextLine& line) const;

    std::string displayText;
    TextLayout layout;
    int32_t currentPage = 0;

  private:
    // From a character on.
    struct TintRun {
        int32_t position;
        TintAmounts tint;
    };

    const std::string& GetFontPath();
    Gallery* FindFont(const TintAmounts& tint);
    void AddTintRun(const std::string& arguments, size_t position);
    void ReadColour(QuillarksArchive& archive);
    void DrawPage(Bitmap& surface);
    void DrawTextLine(Bitmap& surface, const TextLine& line, Point place, const Gallery& baseFont);

    std::string fontName;
    std::string fontPath;  // empty until first asked for
    std::string rawText;   // with its tags
    std::vector<TintRun> tintRuns;
    TextColour colour;
    bool tinted = false;  // is there any colour?
};
