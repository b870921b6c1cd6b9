#pragma once

#include <vector>

#include "agents/parts/CompoundPart.h"

// Sends its agent a message when it is clicked, and has an animation for as long as the pointer is over it.
class UIButton : public CompoundPart {
  public:
    // For an archive to fill.
    UIButton();
    // The first parameter of the message is the number of the part. Throws when there is no such gallery.
    UIButton(const FilePath& gallery, int32_t firstImage, int32_t imageCount, Vector2 offset, int32_t relativePlane,
             std::span<const uint8_t> hoverAnimation, int32_t messageId, bool pixelHitOnly);

    const char* GetClassName() const override { return "UIButton"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    void Animate() override;
    void HandleMessage(const Message& message) override;
    // Comes back whenever the pointer leaves.
    bool SetAnimation(std::span<const uint8_t> poses) override;

    bool HitTest(OwnPoint point) const;

  private:
    bool IsUnderPointer() const;
    // Gives the image back the animation from before, or the picture when there was none. Without one, an animation for
    // the pointer that ends by itself may do so.
    void TakeHoverOff(EntityImage& shown) const;

    int32_t messageId = 0;
    bool pixelHitOnly = false;  // else all of its rectangle counts
    std::vector<uint8_t> savedAnimation;
    std::vector<uint8_t> hoverAnimation;
    bool hovering = false;
    int32_t poseBefore = 0;  // while the pointer is over it
};
