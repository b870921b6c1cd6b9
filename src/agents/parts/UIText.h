#pragma once

#include <optional>

#include "agents/parts/KeyboardFocus.h"
#include "agents/parts/UITextPart.h"

// A text that the user types. It takes the keyboard when it is clicked, and shows a cursor for as long as it has it.
class UIText : public UITextPart, public TranslatedCharTarget {
  public:
    // What Return does when it does not send a message of that number.
    enum ReturnKey : int32_t { BreakLine = -1, DoNothing = 0 };

    // For an archive to fill.
    UIText();
    // Throws when there is no such gallery or font.
    UIText(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane, int32_t messageId,
           const std::string& fontName, const TextColour& colour = {});
    ~UIText() override;

    const char* GetClassName() const override { return "UIText"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    void SetText(std::string text) override;

    void FollowAgent(Vector2 agentPosition) override;
    void FollowPlane(int32_t mainPlane) override;
    void Animate() override;
    void HandleMessage(const Message& message) override;
    void OnImageChanged() override;
    void Redraw() override;

    bool OnTranslatedChar(int32_t code) override;
    bool OnKeyDown(int32_t key) override;
    // Only an empty text that was put out of the way leaves them their work.
    bool LetterScrollKeysScroll() const override;

    // Null without the focus.
    const EntityImage* GetCursorImage() const { return cursorImage.get(); }

  protected:
    FrontImages GetFrontImages() const override;
    void OnLoseFocus() override;
    void OnGainFocus() override;

  private:
    // These are false when nothing has changed.
    bool Insert(char character);
    bool DeleteAt(int32_t position);
    bool MoveCursor(int32_t position);
    void MoveCursorDown();
    void MoveCursorUp();
    bool PressReturn();

    // Of the first page: nobody types more.
    int32_t FindCursorLine() const;
    bool ShowChange(bool hasChanged);
    void GiveCursorItsLook();
    void PlaceCursor();

    std::unique_ptr<EntityImage> cursorImage;
    int32_t cursorPosition = 0;  // the cursor stands before this character
    // In which a letter has found no room on the page. That is over when the text is drawn anew.
    std::optional<TextFormat> fullFormat;
    int32_t messageId = DoNothing;
};
