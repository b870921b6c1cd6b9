#include <algorithm>
#include <cmath>

#include "common/Characters.h"
#include "common/Numbers.h"
#include "creature/body/SkeletalCreature.h"
#include "display/entity/EntityImage.h"

// A pose is reached a notch at a time: no limb jumps.

namespace {

constexpr float effortOfNotch = 1.0f / 256;

// How the creature turns. By the direction that it has now and whether the head looks at or away from the viewer, and
// by the wanted direction: the next direction, and the head's.
constexpr char turns[] = "252421240514211435343431051414310514213105142131";

// How high the head is held when IT is near: ten rows from above to below, by distance.
constexpr char headAngles[] = "3333333233223222222212220122011200110011";

char StepTowards(char from, char to) {
    return char(from + (to > from) - (to < from));
}

}  // namespace

// --- Animations: pose numbers of three digits, and an R to start again ---

bool SkeletalCreature::IsAnimation(const AnimationString& animation) {
    for (size_t place = 0; animation[place] != 0; place += 3) {
        if (animation[place] == 'R') return animation[place + 1] == 0;
        if (!IsDigit(animation[place]) || !IsDigit(animation[place + 1]) || !IsDigit(animation[place + 2]) ||
            ReadInteger({animation.data() + place, 3}) >= PoseCount)
            return false;
    }
    return true;
}

const SkeletalCreature::PoseString& SkeletalCreature::GetPoseAtCursor() const {
    return poseTable[size_t(ReadInteger({animationString.data() + animationCursor, 3}))];
}

void SkeletalCreature::PlayAnimation(const AnimationString& animation) {
    if (!IsDigit(animation[0])) return StopAnimation();
    if (animationString == animation) return;
    animationString = animation;
    animationCursor = 0;
    targetPose = GetPoseAtCursor();
}

void SkeletalCreature::StopAnimation() {
    animationString.fill(0);
    animationCursor = 0;
}

void SkeletalCreature::PlayGait(int32_t gait) {
    PlayAnimation(gaitTable[size_t(gait)]);
}

void SkeletalCreature::ChooseGait() {
    size_t chosen = 0;
    float strongest = gaitTable[0][0] ? std::max(gaitLoci[0], 0.0f) : 0;
    for (size_t gait = 1; gait < gaitTable.size(); ++gait)
        if (gaitTable[gait][0] && gaitLoci[gait] > strongest) {
            chosen = gait;
            strongest = gaitLoci[gait];
        }
    PlayGait(int32_t(chosen));
}

void SkeletalCreature::HoldPose(bool isHeld) {
    animationHeld = isHeld;
    resting = isHeld;
}

// --- Towards the target ---

bool SkeletalCreature::IsPoseReached() const {
    for (size_t place = 0; place < PoseLength; ++place)
        if (IsDigit(targetPose[place]) && targetPose[place] != currentPose[place]) return false;
    return true;
}

Vector2 SkeletalCreature::GetWayToIt(OwnPoint from) const {
    const Agent* const it = GetItAgent().Get();
    return GetWayTo(it ? *it : *this, from, itFootPoint);
}

// Farther from the viewer than the creature.
bool SkeletalCreature::IsItBehind() const {
    const Agent* const it = GetItAgent().Get();
    const EntityImage* const image = it ? it->GetMainImage() : nullptr;
    return image && image->GetPlane() < body->GetPlane();
}

void SkeletalCreature::ResolvePose() {
    // While the user leads it by the hand, that arm is stretched out.
    if (animationLocked && (facing == Facing::East || facing == Facing::West)) {
        const size_t arm = facing == Facing::East ? 11 : 9;
        targetPose[arm] = '1';
        targetPose[arm + 1] = '2';
    }
    PoseString wanted = targetPose;
    ResolveDirection(wanted);
    if (wanted[1] == '?') wanted[1] = ResolveHead();

    PoseString next;
    next.fill('X');
    next.back() = 0;
    next[0] = wanted[0];
    const char head = currentPose[1];
    if (wanted[1] != 'X' && wanted[1] != head) {
        next[1] = StepTowards(head, wanted[1]);
        musclesLocus += effortOfNotch;
    }
    // The head turns to the viewer and back at once.
    if (wanted[1] > '3')
        next[1] = wanted[1];
    else if (head > '3')
        next[1] = '1';
    for (size_t place = 2; place < PoseLength; ++place) {
        if (wanted[place] == 'X' || wanted[place] == currentPose[place]) continue;
        next[place] = StepTowards(currentPose[place], wanted[place]);
        musclesLocus += effortOfNotch;
    }
    ApplyPose(next);
}

void SkeletalCreature::ResolveDirection(PoseString& wanted) const {
    bool turnsToIt = false;
    if (wanted[0] == '?' || wanted[0] == '!') {
        if (itIgnored) {
            wanted[0] = 'X';
            return;
        }
        turnsToIt = wanted[0] == '?';
        const bool isWest = GetWayToIt(downFootPoint).x < 0;
        wanted[0] = isWest == turnsToIt ? '3' : '2';
    }
    if (wanted[0] == 'X' || wanted[0] == currentPose[0]) return;

    const bool isHeadTurned = currentPose[1] > '3';
    const size_t row = (facing == Facing::East ? 0 : facing == Facing::West ? 2 : 4) + size_t(isHeadTurned);
    // From behind it comes round by the east.
    const char direction = isHeadTurned && currentPose[1] == '4' && facing == Facing::North ? '2' : wanted[0];
    const char* const turn = turns + 8 * row + 2 * size_t(direction - '0');
    wanted[0] = turn[0];
    wanted[1] = turn[1];
    if (!turnsToIt || !GetItAgent().IsValid() || !IsItBehind()) return;
    if (wanted[0] == '1') wanted[0] = '0';
    if (wanted[1] == '4') wanted[1] = '5';
}

char SkeletalCreature::ResolveHead() const {
    if (!GetItAgent().IsValid()) return '1';
    const int32_t distance = RoundToInteger(std::fabs(GetWayToIt(downFootPoint).x));
    if (distance >= 128) return '1';
    if (distance < 16) return IsItBehind() ? '5' : '4';
    const int32_t band = RoundToInteger(GetWayToIt(Vector2{downFootPoint.x, float(body->position.y)}).y * 0.125f + 5);
    return headAngles[4 * std::clamp(band, 0, 9) + distance / 32];
}

int32_t SkeletalCreature::ReachForIt(bool facesViewer) {
    if (!IsWithinReachOfIt()) return -1;
    const AgentHandle it = GetItAgent();
    if (it.IsValid() && it.AsAgent().GetCarrier() == selfHandle) return 1;
    const Vector2 way = GetWayToIt(downFootPoint);
    const int32_t up = std::clamp(RoundToInteger(-way.y / (height * 1.25f * 0.25f)), 0, 3);
    const int32_t away = std::min(std::abs(RoundToInteger(way.x / (width * 0.8f / 3))), 2);
    StopAnimation();
    PoseString pose = poseTable[size_t(up + 4 * away)];
    if (facesViewer) pose[1] = '4';
    if (targetPose == pose) return IsPoseReached();
    targetPose = pose;
    return 0;
}
