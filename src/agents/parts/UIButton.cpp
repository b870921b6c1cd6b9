/*
 * Draws a button that plays an animation while the pointer is on it and sends a message when it is
 * clicked. Animate compares at every tick whether the pointer is over the button with the answer
 * of the tick before, and acts only when that changes. HandleMessage and the hover check share
 * HitTest, so both go by the same area. The hover state is not archived: Write puts the image back
 * for the time of saving, and after reading the next tick finds out anew.
 */
#include "agents/parts/UIButton.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "agents/kinds/CompoundAgent.h"
#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/Numbers.h"
#include "display/entity/EntityImage.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "world/World.h"

namespace {

const RegisterPersistent<UIButton> registration("UIButton");

constexpr int32_t kind = CompoundPart::AnyPart | CompoundPart::TakesMessages | CompoundPart::Button;

}  // namespace

UIButton::UIButton() {
    flags = kind;
}

UIButton::UIButton(const FilePath& gallery, int32_t firstImage, int32_t imageCount, Vector2 offset,
                   int32_t relativePlane, std::span<const uint8_t> hoverAnimation, int32_t messageId, bool pixelHitOnly)
    : CompoundPart(gallery, firstImage, offset, relativePlane, imageCount),
      messageId(messageId),
      pixelHitOnly(pixelHitOnly),
      hoverAnimation(hoverAnimation.begin(), hoverAnimation.end()) {
    flags = kind;
    pixelHitTest = pixelHitOnly;
}

bool UIButton::Write(QuillarksArchive& archive) const {
    if (hovering && image) {
        // Whoever saves by a button has the pointer on it, and comes back with the pointer elsewhere.
        EntityImage& look = *image;
        // TakeHoverOff works on the live image, so these four fields are kept and put back behind
        // the writing. UpdateImage is then needed to show the restored picture again.
        const std::tuple shown(look.currentImage, look.animation, look.animationLength, look.animationPosition);
        TakeHoverOff(look);
        CompoundPart::Write(archive);
        std::tie(look.currentImage, look.animation, look.animationLength, look.animationPosition) = shown;
        look.UpdateImage();
    } else {
        CompoundPart::Write(archive);
    }
    // Read takes these four in the same order.
    archive.Write(messageId);
    archive.Write(pixelHitOnly);
    archive.Write(savedAnimation);
    archive.Write(hoverAnimation);
    return true;
}

bool UIButton::Read(QuillarksArchive& archive) {
    if (!CompoundPart::Read(archive)) return false;
    archive.Read(messageId);
    archive.Read(pixelHitOnly);
    archive.Read(savedAnimation);
    archive.Read(hoverAnimation);
    return true;
}

bool UIButton::HitTest(OwnPoint point) const {
    if (!image) return false;
    const Point pixel = {RoundToInteger(point.x), RoundToInteger(point.y)};
    if (pixelHitOnly) return !image->IsPixelTransparent(pixel);
    // The edges belong to the button.
    const Rect area = GetImageArea();
    // With left at 0 and right at 40, a pixel at 40 still hits.
    return pixel.x >= area.left && pixel.x <= area.right && pixel.y >= area.top && pixel.y <= area.bottom;
}

// --- Hovering ---

// Every button asks at every tick: what costs most comes last.
bool UIButton::IsUnderPointer() const {
    // Without an animation for it, a button never counts as hovered, and the search below is
    // spared.
    if (hoverAnimation.empty()) return false;
    const PointerAgent* const pointer = GetAgentManager().GetPointer().Get<PointerAgent>();
    return pointer && agent && HitTest(pointer->GetHotspotFor(*agent)) &&
           pointer->FindAgentUnderHotspot().Get() == agent;
}

void UIButton::Animate() {
    CompoundPart::Animate();
    if (!image) return;
    // The answer is stored and the old one handed back in one step. So the animation starts once
    // on entering and does not begin afresh at every tick.
    const bool wasHovering = std::exchange(hovering, IsUnderPointer());
    if (hovering && !wasHovering) {
        // Kept relative to the pose image, as ShowPose takes it: picture 6 with the pose image at
        // 4 gives 2.
        poseBefore = int32_t(image->currentImage - image->poseImage);
        image->SetAnimation(hoverAnimation.data(), hoverAnimation.size());
    }
    if (!hovering && wasHovering) TakeHoverOff(*image);
}

void UIButton::TakeHoverOff(EntityImage& shown) const {
    // Only an animation with a loop marker that still runs has to be stopped; one without may play
    // to its end.
    const bool isEndless = std::ranges::count(hoverAnimation, EntityImage::LoopMarker) > 0 && !shown.IsAnimationOver();
    if (!savedAnimation.empty() && savedAnimation[0] != EntityImage::LoopMarker) {
        shown.ShowPose(savedAnimation[0]);
        shown.SetAnimation(savedAnimation.data(), savedAnimation.size());
    } else if (isEndless) {
        shown.ShowPose(poseBefore);
    }
}

bool UIButton::SetAnimation(std::span<const uint8_t> poses) {
    if (!CompoundPart::SetAnimation(poses)) return false;
    // Kept only when the base has accepted it. Animate sets the hover animation on the image
    // directly, so that one never lands here.
    savedAnimation.assign(poses.begin(), poses.end());
    return true;
}

// --- Clicks ---

void UIButton::HandleMessage(const Message& message) {
    if (message.messageNumber != ScriptEvent::UIMouseDown || !agent) return;
    // The first parameter has to be a number and 0; anything else is ignored.
    if (!message.param1.IsNumber() || message.param1.GetInteger() != 0) return;
    const AgentHandle sender = message.from.GetAgent();
    const std::optional<OwnPoint> place = FindPointer(sender);
    if (!place || !HitTest(*place)) return;
    // The part does not know its own number, so it is searched from the last part down. It would
    // be -1 if the agent did not hold this part.
    int32_t number = agent->GetPartCount() - 1;
    while (number >= 0 && agent->GetPart(number) != this) --number;
    theWorld->WriteMessage(sender, message.to, messageId, ZELKVar(number), ZELKVar(0));
}
