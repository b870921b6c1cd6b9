/*
 * Fills the tables of poses and gaits from the genome, and lets scripts choose an animation or a
 * single pose. Animations are kept as text, three digits for each pose and an R at the end to
 * repeat, which is how PlayAnimation reads them. A locked creature answers true to scripts and
 * keeps its pose.
 */
#include <cstring>

#include "common/Format.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/genome/Genome.h"

namespace {

constexpr int32_t longestGait = 8;
constexpr size_t mostPoses = 30;  // of an animation that a script asks for
constexpr uint8_t loopMarker = 255;

// "?" turns towards IT, "!" away from it, "X" leaves the part as it is.
const char* GetAllowedCharacters(size_t place) {
    return place == 0 ? "?!X0123" : place == 1 ? "?X012345" : "X0123";
}

}  // namespace

void SkeletalCreature::CleanPose(PoseString& pose) {
    // The zero needs its own test, because strchr finds the end of the string and would let it
    // pass.
    for (size_t place = 0; place < PoseLength; ++place)
        if (pose[place] == 0 || !std::strchr(GetAllowedCharacters(place), pose[place])) pose[place] = 'X';
    pose.back() = 0;
}

void SkeletalCreature::ReadPoseGenes(Genome& genome) {
    genome.Rewind();
    while (genome.FindGene(CreatureGene, PoseGene, CreatureGeneSubtypeCount)) {
        PoseString& pose = poseTable[genome.ReadByte()];
        for (size_t place = 0; place < PoseLength; ++place) {
            const auto character = char(genome.ReadByte());
            // Other bytes are folded into 32 to 90: 16 becomes 48, the digit 0, while 200 becomes
            // 55, a 7, which CleanPose turns into X.
            pose[place] = character < 32 || character > 90 ? char(uint8_t(character) % 59 + 32) : character;
        }
        CleanPose(pose);
    }
}

void SkeletalCreature::ReadGaitGenes(Genome& genome) {
    genome.Rewind();
    while (genome.FindGene(CreatureGene, GaitGene, CreatureGeneSubtypeCount)) {
        // The number wraps at 16, so gait 18 is stored as 2.
        AnimationString& gait = gaitTable[genome.ReadByte() & 15];
        std::string poses;
        for (int32_t i = 0; i < longestGait; ++i) {
            const uint8_t pose = genome.ReadByte();
            if (pose == 0) break;
            poses += FormatText("%03d", int32_t(pose));
        }
        // A gene without poses leaves the gait as it was.
        if (poses.empty()) continue;
        poses += 'R';
        // The copy below writes no end mark, so the rest must already be zero.
        gait.fill(0);
        poses.copy(gait.data(), LongestAnimation);
    }
}

bool SkeletalCreature::SetAnimation(std::span<const uint8_t> poses, int32_t) {
    if (animationLocked) return true;
    if (poses.empty()) {
        static constexpr uint8_t walk[] = {13, 14, 15, 16, loopMarker};
        return SetAnimation(walk, 0);
    }
    const bool isLoop = poses.back() == loopMarker;
    if (isLoop) poses = poses.first(poses.size() - 1);
    AnimationString animation{};
    std::string text;
    for (const uint8_t pose : poses) {
        // A loop marker before the end makes the whole list invalid.
        if (pose == loopMarker) return false;
        text += FormatText("%03d", int32_t(pose));
    }
    if (poses.size() > mostPoses) return false;
    if (isLoop) text += 'R';
    text.copy(animation.data(), LongestAnimation);
    PlayAnimation(animation);
    return true;
}

bool SkeletalCreature::ShowPose(int32_t pose, int32_t) {
    if (animationLocked) return true;
    // The cast also rejects negative numbers.
    if (uint32_t(pose) >= uint32_t(PoseCount)) return false;
    StopAnimation();
    targetPose = poseTable[size_t(pose)];
    return true;
}
