#pragma once

#include "agents/parts/UITextPart.h"

// A text that only scripts change. One in double quotes may be answered.
class UIFixedText : public UITextPart {
  public:
    // For an archive to fill.
    UIFixedText();
    UIFixedText(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane,
                const std::string& fontName, const TextColour& colour = {});

    const char* GetClassName() const override { return "UIFixedText"; }
    void SetText(std::string text) override;
};
