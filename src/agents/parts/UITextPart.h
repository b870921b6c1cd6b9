#pragma once

#include <string>
#include <vector>

#include "agents/parts/TextLayout.h"
#include "agents/parts/UIPart.h"
#include "display/images/TintManager.h"

// The colour of a text as amounts of a tint: 128 leaves the font's own.
struct TextColour {
    uint8_t red = 128;
    uint8_t green = 128;
    uint8_t blue = 128;
    bool bold = false;
};

// Shows a text in a font of images: the image of a character is the one at its code less 32. Scripts may colour parts
// of the text: "<tint 255 255 0>" holds up to the next "<tint>".
class UITextPart : public UIPart {
  public:
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    bool NeedsExtendedFormat() const override;

    // Shows its first page.
    virtual void SetText(std::string text) = 0;
    // As it is shown, without tint tags.
    const std::string& GetText() const { return displayText; }

    // In the format as it is now.
    int32_t CountPages();
    int32_t GetPage() const { return currentPage; }
    // Does nothing when there is no such page.
    void ShowPage(int32_t page);

    // Whoever changes the format may leave it to the next change of the text.
    void Redraw() override;

    TextFormat format;

  protected:
    // For an archive to fill.
    explicit UITextPart(int32_t flags) : UIPart(flags) {}
    // Throws when there is no such gallery or font.
    UITextPart(int32_t flags, const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane,
               const std::string& fontName, const TextColour& colour);

    // Takes the tint tags out of the text.
    void ParseMarkup(const std::string& text);
    void LayOut();
    std::string_view GetLineText(const TextLine& line) const;
    // On the surface, of a line of the page that is shown.
    Point GetLinePlace(const TextLine& line) const;
    // Has the font an image for it?
    bool IsDrawable(char character);

    std::string displayText;
    TextLayout layout;
    GlyphSizes glyphs;  // at the last layout
    int32_t currentPage = 0;

  private:
    // From a character on.
    struct TintRun {
        size_t position;
        TintAmounts tint;
    };

    const std::string& GetFontPath();
    // Its number; -1 when the font is gone.
    int32_t FindFont(const TintAmounts& tint);
    // False when the tag is another one, and thus text.
    bool AddTintRun(const std::string& tag, size_t position);
    void ReadColour(QuillarksArchive& archive);
    int32_t GetPageTop() const;
    void DrawPage(Bitmap& surface);
    void DrawTextLine(Bitmap& surface, const TextLine& line, const TintAmounts& baseTint);

    std::string fontName;
    std::string fontPath;  // empty until first asked for
    std::string rawText;   // with its tags
    std::vector<TintRun> tintRuns;
    TextColour colour;
    bool tinted = false;  // has it a colour of its own?
};
