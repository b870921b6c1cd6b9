/*
 * Script words that set and report the base, pose and animation of an agent or its chosen part.
 * The three ways to give an animation, as bytes, as text or as a range, all end in a list of byte
 * poses for the agent's SetAnimation, which may refuse it; a refusal becomes a run error. Every
 * word takes the part from the machine's partNumber, so PART has to come before it.
 */
#include <cstdlib>

#include "agents/Agent.h"
#include "display/entity/EntityImage.h"
#include "script/commands/Handlers.h"
#include "script/compiler/TokenReader.h"

// Which image an agent shows, or the part of it that PART has chosen.
namespace {

// Put at the end of a list of poses to make it repeat, so ANMR can't use it as a pose.
constexpr uint8_t again = 255;

void Command_BASE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t base = machine.FetchInteger();
    if (!target->SetBase(base, machine.partNumber)) ThrowRunError(RunError::NoBase, base, machine.partNumber);
}
int32_t IntegerRV_BASE(ZELKMachine& machine) {
    return GetTarget(machine)->GetBase(machine.partNumber);
}
int32_t IntegerRV_ABBA(ZELKMachine& machine) {
    return GetTarget(machine)->GetAbsoluteBase(machine.partNumber);
}

void Command_POSE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t pose = machine.FetchInteger();
    const int32_t part = machine.partNumber;
    // The error also names the current base, as a pose that fails with one base may exist with
    // another.
    if (!target->ShowPose(pose, part)) ThrowRunError(RunError::NoPoseOfPart, pose, part, target->GetBase(part));
}
int32_t IntegerRV_POSE(ZELKMachine& machine) {
    return GetTarget(machine)->GetPose(machine.partNumber);
}

// --- Animations ---

void SetAnimation(Agent& agent, std::span<const uint8_t> poses, int32_t part) {
    // Shared by ANIM and ANMR; ANMS has its own error, which shows the text.
    if (!agent.SetAnimation(poses, part)) ThrowRunError(RunError::BadAnimation, part, agent.GetBase(part));
}

void Command_ANIM(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    int32_t count = 0;
    const uint8_t* const poses = machine.FetchBytes(count);
    SetAnimation(*target, {poses, size_t(count)}, machine.partNumber);
}

// The poses stand in a text, as they would between brackets.
void Command_ANMS(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const std::string text = machine.FetchString();
    std::vector<uint8_t> poses;
    TokenReader reader(text);
    // Read before the loop, so that a text without any token fails the first check instead of
    // giving an empty animation.
    TokenReader::Token token = reader.Next();
    do {
        if (token != TokenReader::Token::Integer) ThrowRunError(RunError::NotAnAnimation, text);
        // Must come before the cast to a byte, which would turn 256 into 0. 255 is let through, so
        // a text can ask for repeating.
        if (reader.GetInteger() < 0 || reader.GetInteger() > 255) ThrowRunError(RunError::PoseOutOfRange);
        poses.push_back(uint8_t(reader.GetInteger()));
        token = reader.Next();
    } while (token != TokenReader::Token::End);
    const int32_t part = machine.partNumber;
    if (!target->SetAnimation(poses, part))
        ThrowRunError(RunError::BadAnimationText, text, part, target->GetBase(part));
}

// All poses from one to another, up or down.
void Command_ANMR(ZELKMachine& machine) {
    constexpr int32_t mostFrames = 100;
    const auto target = GetTarget(machine);
    const int32_t first = machine.FetchInteger();
    const int32_t last = machine.FetchInteger();
    const bool repeats = machine.FetchInteger() != 0;
    for (const int32_t pose : {first, last})
        if (pose < 0 || pose >= again) ThrowRunError(RunError::AnimationPoseOutOfRange, pose);
    // The repeat mark counts as a frame: 0 to 99 makes 100 and just fits, but with repeating it
    // makes 101 and fails.
    if (std::abs(last - first) + 1 + repeats > mostFrames) ThrowRunError(RunError::AnimationTooLong, mostFrames);
    std::vector<uint8_t> poses;
    const int32_t step = first <= last ? 1 : -1;
    // Stops one step past the last pose, so that the last is included: 5 to 3 gives 5, 4, 3. The
    // counter is wider than a byte because going down to 0 ends at -1.
    for (int32_t pose = first; pose != last + step; pose += step) poses.push_back(uint8_t(pose));
    if (repeats) poses.push_back(again);
    SetAnimation(*target, poses, machine.partNumber);
}

void Command_FRAT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t rate = machine.FetchInteger();
    if (rate < 1 || rate > 255) ThrowRunError(RunError::BadFrameRate, rate);
    CheckPart(*target, machine.partNumber);
    // A part that passes the check may still have no image; then the rate is dropped without an
    // error.
    if (EntityImage* const image = target->FindImage(machine.partNumber)) image->SetAnimationRate(uint8_t(rate));
}

// Waits for the end of the animation.
void Command_OVER(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    CheckPart(*target, machine.partNumber);
    if (target->IsAnimationOver(machine.partNumber))
        machine.Unblock();
    else
        machine.Block();
}

const RegisterHandlers registration = {
    {"BASE", Command_BASE}, {"BASE", IntegerRV_BASE}, {"ABBA", IntegerRV_ABBA}, {"POSE", Command_POSE},
    {"ANIM", Command_ANIM}, {"ANMS", Command_ANMS},   {"ANMR", Command_ANMR},   {"FRAT", Command_FRAT},
    {"OVER", Command_OVER}, {"POSE", IntegerRV_POSE},
};

}  // namespace
