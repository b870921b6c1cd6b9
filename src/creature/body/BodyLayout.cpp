#include <algorithm>

#include "agents/manager/AgentManager.h"
#include "common/Numbers.h"
#include "creature/body/SkeletalCreature.h"

// --- What is drawn before what ---

namespace {

// Lower ones first. By the facing, and by part; ears and hair go by the facing of the head.
constexpr int8_t plotKeys[4][BodyPart::PartCount] = {
    {1, 0, -1, -2, -3, -1, -2, -3, -1, -2, -1, -2, 1, 2, 1, 1, 2},  // north
    {3, 0, -1, 0, 1, -1, 0, 1, -1, 1, -1, 1, -1, -2, -5, -5, -4},   // south
    {2, 0, -1, -2, -1, 1, 2, 3, -1, -2, 2, 3, -1, 0, -3, 3, 2},     // east
    {2, 0, 1, 2, 3, -1, -2, -1, 2, 3, -1, -2, -1, 0, 3, -3, 2},     // west
};

}  // namespace

void SkeletalCreature::BuildPlotOrders() {
    for (size_t bodyFacing = 0; bodyFacing < 4; ++bodyFacing)
        for (size_t headsFacing = 0; headsFacing < 4; ++headsFacing) {
            PlotOrder& order = plotOrders[bodyFacing][headsFacing];
            for (int32_t part = 0; part < PartCount; ++part) order[size_t(part)] = GetBodyPart(part);
            std::stable_sort(order.begin(), order.end(), [&](const BodyPart* a, const BodyPart* b) {
                const auto getKey = [&](const BodyPart* part) {
                    const bool isOfHead = part->kind.part >= BodyPart::LeftEar;
                    return plotKeys[isOfHead ? headsFacing : bodyFacing][part->kind.part];
                };
                return getKey(a) < getKey(b);
            });
        }
    plotted.reset();
}

// All parts have the plane of the body: the main camera draws those of one plane in the order in which they came. What
// the creature carries is between its arm and the body when it faces east, else before both.
void SkeletalCreature::ApplyPlotOrder() {
    if (!body) return;
    const int32_t bodyPlane = body->GetPlane();
    const auto plotCarried = [&] { ApplyPlaneTo(carried, bodyPlane); };
    for (BodyPart* const part : plotOrders[size_t(facing)][size_t(headFacing)]) {
        if (facing == Facing::East && part->kind.part == BodyPart::RightHumerus) plotCarried();
        part->SetPlane(bodyPlane);
        if (facing != Facing::East && part->kind.part == BodyPart::RightRadius) plotCarried();
    }
    plotted = {facing, headFacing, bodyPlane, isCameraShy};
}

void SkeletalCreature::ApplyPlotOrderIfChanged() {
    if (!plotted || carried.IsValid() || !(*plotted == Plotted{facing, headFacing, body->GetPlane(), isCameraShy}))
        ApplyPlotOrder();
}

// --- Where each part lies ---

namespace {

// Scripts may put a creature anywhere. There must be numbers left for the parts beside the body.
int32_t RoundToPixel(float place) {
    constexpr int32_t farthest = 1 << 30;
    return std::clamp(RoundToInteger(place), -farthest, farthest);
}

}  // namespace

// In the world, when the hip is there.
Vector2 SkeletalCreature::GetTorsoPlace(Vector2 hip, TorsoPoint hipPoint, TorsoPoint point) const {
    const Point way = body->joints.Get(point, body->pose) - body->joints.Get(hipPoint, body->pose);
    return hip + Vector2{float(way.x), float(way.y)};
}

// From the foot that stands up to the body, and from there to all others.
void SkeletalCreature::PositionBodyParts() {
    if (!body) return;
    const bool isLeftDown = downFoot == LeftFootDown;
    const Limb& standingLeg = isLeftDown ? *leftLeg : *rightLeg;
    const Limb& otherLeg = isLeftDown ? *rightLeg : *leftLeg;
    const TorsoPoint hipPoint = isLeftDown ? LeftHip : RightHip;
    const Vector2 hip = downFootPoint - standingLeg.GetReach();
    const Point hipInImage = body->joints.Get(hipPoint, body->pose);
    body->SetPosition({RoundToPixel(hip.x - float(hipInImage.x)), RoundToPixel(hip.y - float(hipInImage.y))});
    const auto getPlace = [&](TorsoPoint point) { return GetTorsoPlace(hip, hipPoint, point); };

    upFootPoint = getPlace(isLeftDown ? RightHip : LeftHip) + otherLeg.GetReach();
    extremities[LeftFootPoint] = isLeftDown ? downFootPoint : upFootPoint;
    extremities[RightFootPoint] = isLeftDown ? upFootPoint : downFootPoint;
    extremities[LeftHand] = getPlace(LeftShoulder) + leftArm->GetReach();
    extremities[RightHand] = getPlace(RightShoulder) + rightArm->GetReach();
    extremities[TailTipPoint] = getPlace(TailJoint) + tail->GetReach();

    const auto hang = [&](Limb& chain, TorsoPoint point) {
        chain.HangFrom(body->position + body->joints.Get(point, body->pose));
    };
    hang(*head, Neck);
    hang(*leftLeg, LeftHip);
    hang(*rightLeg, RightHip);
    hang(*leftArm, LeftShoulder);
    hang(*rightArm, RightShoulder);
    hang(*tail, TailJoint);
    const auto hangOnHead = [&](Limb& limb, HeadPoint point) {
        limb.HangFrom(head->position + head->points.Get(point, head->pose));
    };
    hangOnHead(*head->leftEar, LeftEarPoint);
    hangOnHead(*head->rightEar, RightEarPoint);
    hangOnHead(*head->hair, TopPoint);

    headFacing = head->pose >= 12 ? Facing::North : head->pose >= 8 ? Facing::South : facing;
    UpdateBounds(getPlace(Neck));
}

void SkeletalCreature::UpdateBounds(Vector2 neck) {
    const Point joint = head->joints.Get(UpperJoint, head->pose);
    const Vector2 corner = neck - Vector2{float(joint.x), float(joint.y)};
    const float headWidth = float(head->imageSize.width);
    extremities[HeadExtremity] = corner + Vector2{headWidth / 2, float(head->imageSize.height) / 6};

    box = {corner.x + headWidth / 6, extremities[HeadExtremity].y, corner.x + headWidth - headWidth / 6,
           extremities[HeadExtremity].y};
    for (const Vector2 point : extremities) {
        box.left = std::min(box.left, point.x);
        box.right = std::max(box.right, point.x);
        box.top = std::min(box.top, point.y);
        box.bottom = std::max(box.bottom, point.y);
    }
    Agent::MoveTo({box.left, box.top});
    SetWidth(box.right - box.left);
    SetHeight(box.bottom - box.top);
}
