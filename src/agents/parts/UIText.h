#pragma once

#include "agents/parts/KeyboardFocus.h"
#include "agents/parts/UITextPart.h"

// A text that the user types. It takes the keyboard when it is clicked.
class UIText : public UITextPart, public TranslatedCharTarget {
  public:
    // What Return does instead of sending a message of that number.
    enum ReturnKey : int32_t { BreakLine = -1, DoNothing = 0 };

    // For an archive to fill.
    UIText();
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

    bool OnTranslatedChar(int32_t code) override;
    bool OnKeyDown(int32_t key) override;
    // Only a text out of sight leaves them their work.
    bool LetterScrollKeysScroll() const override;

    int32_t GetCursorPosition() const { return cursorPosition; }
    // Null without the focus.
    const EntityImage* GetCursorImage() const { return cursorImage.get(); }

  protected:
    FrontImages GetFrontImages() const override;
    void OnLoseFocus() override;
    void OnGainFocus() override;

  private:
    bool InsertCharacter(char character);
    bool DeleteCharacter(int32_t position);
    bool MoveCursor(int32_t position);
    bool MoveCursorByLine(int32_t step);
    int32_t FindCursorLine() const;
    void CopyText() const;
    bool PasteText();
    // After each change of the text or the cursor.
    void ShowChange();
    void CopyLooksToCursor();
    void PlaceCursor();

    std::unique_ptr<EntityImage> cursorImage;
    int32_t cursorPosition = 0;  // before this character
    int32_t messageId = DoNothing;
};
