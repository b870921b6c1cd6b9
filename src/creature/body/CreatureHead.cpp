/*
 * Chooses the head's picture from direction, expression and eyes, and takes ears, hair and clothes
 * along. SetHeadImage leads: it turns the parts, lets ShowAnimatedExpression try a moving face,
 * falls back on the plain one and then refreshes what hangs on the head. A moving face started by
 * SetAnimatedExpression advances with these calls, not with a clock. Hiding, showing and storing
 * include ears and hair, whereas Reexpress renews the head alone.
 */
#include "creature/body/CreatureHead.h"

#include <algorithm>

#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<CreatureHead> registration("CreatureHead");

// A head has 32 pictures for each face: sixteen with open eyes, sixteen with closed ones. Faces that move have twice as
// many, behind all others.
constexpr int32_t poseCount = 16;
constexpr int32_t imagesPerFace = 2 * poseCount;
// Twelve plain faces of 32 pictures come before it.
constexpr int32_t firstAnimatedImage = 384;
constexpr int32_t imagesPerAnimation = 2 * imagesPerFace;
constexpr int32_t imagesWithAnimations = firstAnimatedImage + CreatureHead::AnimatedCount * imagesPerAnimation;
// 384 + 3 * 64 = 576. This layout and the number in the header can only change together.
static_assert(imagesWithAnimations == CreatureHead::MostImages);

// The place is a row of sixteen ear pictures: place 3 in pose 5 is image 53. Any expression
// without a case of its own gets row 2.
uint8_t GetEarPlace(int32_t expression) {
    switch (expression) {
        case 2:
        case 5:
            return 1;
        case 4:
            return 3;
        default:
            return 2;
    }
}

}  // namespace

CreatureHead::CreatureHead(const FilePath& gallery, int32_t plane, uint32_t baseImage, const BodyPartKind& kind,
                           bool isMirroring, int32_t headImageCount)
    : Limb(gallery, plane, baseImage, kind, isMirroring), headImageCount(headImageCount) {
    // The constructor of Limb has read the joints as for an ordinary limb; a head has its own kind
    // of attachments, so this must come after it.
    ReadHeadAttachments(kind, joints, points);
}

void CreatureHead::SetAnimatedExpression(int32_t expression, int32_t duration) {
    // An unknown expression stops the moving face instead of failing, so callers and archives may
    // pass any number.
    const bool isKnown = expression >= 0 && expression < AnimatedCount;
    animatedExpression = isKnown ? expression : int32_t(NoAnimation);
    animatedDuration = isKnown ? duration : 0;
    animatedCounter = 0;
}

// In one dialect, clothes of the head are whole faces.
bool CreatureHead::TakesPlainImage(const BodyPart& part, bool isHead) {
    // Elsewhere clothes lie over the plain picture, which is therefore needed. In this dialect it
    // would take the place of the clothes: for the head the lowest layer decides, for ears and
    // hair any layer.
    if (theDialect != Dialect::Mossbrook || !part.overlay) return true;
    return isHead ? part.overlay->layers[0].set == BodyPartOverlay::Nothing : !part.overlay->IsAnythingWorn();
}

uint8_t CreatureHead::SetHeadImage(Facing direction, int32_t expression, int32_t eyesOpen) {
    SetDirection(direction);
    ForEachHanging([&](Limb& limb) {
        limb.angle = angle;
        limb.SetDirection(direction);
    });
    if (!ShowAnimatedExpression(eyesOpen)) {
        // Expression 2 in pose 5 is image 5 + 64 + 16 - 16 = 69 with open eyes and 85 with closed
        // ones.
        const int32_t image = GetShownPose() + expression * imagesPerFace + poseCount - poseCount * eyesOpen;
        if (image < 0 || image >= headImageCount) {
            constexpr char source[] = "CreatureHead::SetHeadImage";
            constexpr char tag[] = "creature_head_sprite_out_of_range";
            // Here the image is just the pose, so the head lacks even its first sixteen pictures.
            // That gets a message of its own.
            if (eyesOpen == 1 && expression == 0) ThrowErrorMessage(tag, 0, source, pose, headImageCount);
            ThrowErrorMessage(tag, 1, source, image, headImageCount, expression * imagesPerFace, expression,
                              imagesPerFace, eyesOpen, poseCount - poseCount * eyesOpen, pose);
        }
        if (TakesPlainImage(*this, true)) ShowImage(image);
    }

    const uint8_t earPlace = GetEarPlace(expression);
    const auto show = [](Limb& limb, int32_t image) {
        if (TakesPlainImage(limb, false)) limb.ShowImage(image);
    };
    for (Limb* const ear : {leftEar.get(), rightEar.get()})
        if (ear) show(*ear, earPlace * poseCount + pose);
    // Hair has sixteen pictures for each state: state 2 in pose 5 is image 37.
    if (hair) show(*hair, hairState * poseCount + hair->GetShownPose());
    if (overlay) overlay->ApplyLayers(pose);
    return earPlace;
}

// False when the plain face is due.
bool CreatureHead::ShowAnimatedExpression(int32_t eyesOpen) {
    // A head with fewer than 576 images has no moving faces. The expression then stays set and its
    // counter stands still.
    if (animatedExpression == NoAnimation || headImageCount < imagesWithAnimations) return false;
    // Two updates make a pair: with duration 2 the counter values 0 to 3 are shown, and the fifth
    // call ends the expression.
    if (animatedCounter / 2 >= animatedDuration) {
        SetAnimatedExpression(NoAnimation, 0);
        return false;
    }
    // The two halves of an animation take turns. Animation 1 in pose 5 with open eyes gives 485 at
    // even counts and 453 at odd ones; closed eyes add 16.
    const int32_t image = GetShownPose() + firstAnimatedImage + poseCount + imagesPerAnimation * animatedExpression +
                          (animatedCounter % 2 == 0 ? imagesPerFace : 0) - poseCount * eyesOpen;
    // Counted before the check below, so that an expression runs out even if its picture lies past
    // the end.
    ++animatedCounter;
    if (image >= headImageCount) return false;
    if (TakesPlainImage(*this, true)) ShowImage(image);
    return true;
}

bool CreatureHead::NeedsExtendedFormat() const {
    bool isAny = Limb::NeedsExtendedFormat();
    ForEachHanging([&](const Limb& limb) { isAny |= limb.NeedsExtendedFormat(); });
    return isAny;
}

void CreatureHead::HideChain() {
    Unlink();
    ForEachHanging([](Limb& limb) { limb.HideChain(); });
}

void CreatureHead::ShowChain() {
    if (wasLinked) LinkToCamera(true);
    ForEachHanging([](Limb& limb) { limb.ShowChain(); });
}

void CreatureHead::Reexpress(const FilePath& gallery, uint32_t newBaseImage, int32_t age) {
    Limb::Reexpress(gallery, newBaseImage, age);
    // Has to follow Limb::Reexpress, which sets the new age in kind and fills joints as for an
    // ordinary limb. The number of images is not renewed here; SetImageCount does that.
    ReadHeadAttachments(kind, joints, points);
}

bool CreatureHead::Write(QuillarksArchive& archive) const {
    if (!Limb::Write(archive)) return false;
    archive.WriteObject(leftEar);
    archive.WriteObject(rightEar);
    archive.WriteObject(hair);
    archive.Write(flag);
    archive.Write(hairState);
    archive.Write(headImageCount);
    return true;
}

bool CreatureHead::Read(QuillarksArchive& archive) {
    if (!Limb::Read(archive)) return false;
    archive.ReadObject(leftEar);
    archive.ReadObject(rightEar);
    archive.ReadObject(hair);
    archive.Read(flag);
    archive.Read(hairState);
    // It selects a row of hair pictures, so a number from the archive must stay within 0 to 2.
    hairState = std::clamp(hairState, 0, WildestHair);
    archive.Read(headImageCount);
    if (archive.GetVersion() < Since::NoMossbrookForm && theDialect == Dialect::Mossbrook) {
        // Read in a statement of its own, because C++ does not fix the order in which arguments
        // are evaluated.
        const auto expression = archive.Get<int32_t>();
        SetAnimatedExpression(expression, archive.Get<int32_t>());
    }
    return true;
}
