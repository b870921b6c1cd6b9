/*
 * Finds body parts by number to examine, dress, tint or measure them. GetBodyPart does the
 * finding, and gives null for a part that the creature lacks, which its callers turn into -1,
 * false or no effect. Clothes go straight onto the parts, whereas variants and tints are noted as
 * overrides and show once the images are loaded anew. GetPartBounds counts in boxes, which it
 * translates into part numbers itself.
 */
#include <algorithm>

#include "creature/body/SkeletalCreature.h"

// Parts are dressed by their numbers; their boxes have other ones.

BodyPart* SkeletalCreature::GetBodyPart(int32_t part) const {
    // Counts from the root of the limb: the shin is one step from the thigh, the foot two. The
    // numbers within a limb must therefore follow each other without gaps. A chain that ends too
    // soon gives null.
    const auto findLimb = [](Limb* limb, int32_t steps) -> BodyPart* {
        for (; limb && steps > 0; --steps) limb = limb->next.get();
        return limb;
    };
    switch (part) {
        case BodyPart::HeadPart:
            return head.get();
        case BodyPart::TorsoPart:
            return body.get();
        case BodyPart::LeftThigh:
        case BodyPart::LeftShin:
        case BodyPart::LeftFoot:
            return findLimb(leftLeg.get(), part - BodyPart::LeftThigh);
        case BodyPart::RightThigh:
        case BodyPart::RightShin:
        case BodyPart::RightFoot:
            return findLimb(rightLeg.get(), part - BodyPart::RightThigh);
        case BodyPart::LeftHumerus:
        case BodyPart::LeftRadius:
            return findLimb(leftArm.get(), part - BodyPart::LeftHumerus);
        case BodyPart::RightHumerus:
        case BodyPart::RightRadius:
            return findLimb(rightArm.get(), part - BodyPart::RightHumerus);
        case BodyPart::TailRoot:
        case BodyPart::TailTip:
            return findLimb(tail.get(), part - BodyPart::TailRoot);
        case BodyPart::LeftEar:
            return head ? head->leftEar.get() : nullptr;
        case BodyPart::RightEar:
            return head ? head->rightEar.get() : nullptr;
        case BodyPart::Hair:
            return head ? head->hair.get() : nullptr;
        default:
            return nullptr;
    }
}

int32_t SkeletalCreature::GetPartImage(int32_t part) const {
    const BodyPart* const found = GetBodyPart(part);
    return found ? int32_t(found->currentImage) : -1;
}

// The result -1 may mean a missing part, a part without an overlay, a wrong layer or simply
// nothing worn.
int32_t SkeletalCreature::GetPartClothing(int32_t part, int32_t layer) const {
    const BodyPart* const found = GetBodyPart(part);
    if (!found || !found->overlay) return -1;
    const auto& layers = found->overlay->layers;
    // As an unsigned number a negative layer becomes huge, so one comparison refuses both ends of
    // the range.
    if (layer != BodyPartOverlay::EveryLayer) return uint32_t(layer) < layers.size() ? layers[size_t(layer)].set : -1;
    // Searched from the last layer down: with sets 5, -1, 7, -1 the answer is 7.
    const auto outermost = std::find_if(layers.rbegin(), layers.rend(), [](const BodyPartOverlay::Layer& worn) {
        return worn.set != BodyPartOverlay::Nothing;
    });
    return outermost == layers.rend() ? int32_t(BodyPartOverlay::Nothing) : outermost->set;
}

void SkeletalCreature::DressAllParts(int32_t set, int32_t layer) {
    RefreshBodyPartFileCaches();
    // Each part takes the same set, from its first file of clothes.
    ForEachPart([&](BodyPart& part) { part.Wear(set, layer, 0); });
}

bool SkeletalCreature::DressPart(int32_t part, int32_t set, int32_t layer, int32_t overlayFile) {
    RefreshBodyPartFileCaches();
    BodyPart* const found = GetBodyPart(part);
    if (found) found->Wear(set, layer, overlayFile);
    // Tells that the part exists, not that the outfit could be shown.
    return found != nullptr;
}

void SkeletalCreature::StoreClothing() {
    // A layer has room for one stored outfit, so storing again replaces the earlier one.
    ForEachPart([](BodyPart& part) { part.StoreClothing(); });
}

void SkeletalCreature::RestoreClothing() {
    ForEachPart([](BodyPart& part) { part.RestoreStoredClothing(); });
}

void SkeletalCreature::TintPartOverlay(int32_t worldTint, int32_t part, int32_t set, int32_t overlayFile) {
    if (BodyPart* const found = GetBodyPart(part)) found->TintClothing(worldTint, set, overlayFile);
}

void SkeletalCreature::SetPartVariant(int32_t variant, int32_t part, bool commit) {
    // A variant of -1 takes the override away, and the genes count again.
    if (part >= 0 && part < PartCount) variantOverrides[size_t(part)] = variant;
    // To change several parts, commit only with the last one, so that the body is rebuilt once.
    // This happens even if the part's number was out of range.
    if (commit) RebuildBody();
}

void SkeletalCreature::SetPartTint(int32_t worldTint, int32_t part, bool commit) {
    // With -1 the part goes back to the creature's own tint when its images are loaded.
    if (part >= 0 && part < PartCount) tintOverrides[size_t(part)] = worldTint;
    if (commit) RebuildBody();
}

int32_t SkeletalCreature::GetPartVariant(int32_t part) const {
    if (part < 0 || part >= PartCount) return -1;
    // Override 3 over gene 1 gives 3; override -1 gives 1.
    return variantOverrides[size_t(part)] != -1 ? variantOverrides[size_t(part)] : genes.variants[size_t(part)];
}

// Box 0 is the body, 1 the head, 2 to 6 are whole limbs and the tail, and from 7 on come single
// parts, beginning with the left thigh.
FloatRect SkeletalCreature::GetPartBounds(int32_t box) const {
    constexpr int32_t firstLimbBox = 7;
    const auto getArea = [](const BodyPart& part) {
        return FloatRect{float(part.position.x), float(part.position.y), float(part.position.x + part.imageSize.width),
                         float(part.position.y + part.imageSize.height)};
    };
    // The smallest rectangle around the whole chain: parts from 10 to 30 and from 25 to 50 across
    // give 10 to 50. The limb must not be null, which the caller checks.
    const auto getChainArea = [&](const Limb* limb) {
        FloatRect area = getArea(*limb);
        for (limb = limb->next.get(); limb; limb = limb->next.get()) {
            const FloatRect next = getArea(*limb);
            area = {std::min(area.left, next.left), std::min(area.top, next.top), std::max(area.right, next.right),
                    std::max(area.bottom, next.bottom)};
        }
        return area;
    };
    const BodyPart* const single = box >= firstLimbBox && box <= firstLimbBox + BodyPart::TailTip - BodyPart::LeftThigh
                                       ? GetBodyPart(box - firstLimbBox + BodyPart::LeftThigh)
                                       : nullptr;
    if (single) return getArea(*single);
    // Box 2 is the left arm, at index 1. The head stands at index 0 only to keep the count, as box
    // 1 is answered before the chains.
    const Limb* const chains[] = {head.get(), leftArm.get(), rightArm.get(), leftLeg.get(), rightLeg.get(), tail.get()};
    if (box == 0 && body) return getArea(*body);
    if (box == 1 && head) return getArea(*head);
    if (box > 1 && box < firstLimbBox && chains[box - 1]) return getChainArea(chains[box - 1]);
    // For an unknown box or a missing part: an empty rectangle in the middle of the creature, so
    // that callers still get a place.
    const OwnPoint centre = GetCentre();
    return {centre.x, centre.y, centre.x, centre.y};
}

std::string SkeletalCreature::GetFaceSpriteName() const {
    return head ? head->GetBaseFileName() : std::string();
}

void SkeletalCreature::AdjustHair(int32_t steps) {
    // Positive steps tidy the hair: state 2 less 1 step is 1, and further steps stop at 0.
    // Negative ones make it wilder, up to 2. The wide type keeps extreme steps from overflowing.
    // The new picture appears with the next SetHeadImage.
    if (head)
        head->hairState = int32_t(std::clamp<int64_t>(int64_t(head->hairState) - steps, 0, CreatureHead::WildestHair));
}
