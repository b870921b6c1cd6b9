#pragma once

#include "creature/Creature.h"

struct AgentAppearance;

// A creature without a skeleton: its body is that of any compound agent, and its scripts make it walk.
class CreatureAgent : public Creature {
  public:
    CreatureAgent() = default;
    // Throws when the genome or the sprite file cannot be read. CompleteConstruction follows.
    CreatureAgent(int32_t family, const AgentHandle& geneAgent, int32_t geneSlot, int32_t sex, int32_t variant,
                  const AgentAppearance& appearance);

    const char* GetClassName() const override { return "CreatureAgent"; }

    // Poses and animations that the part does not have change nothing, and count as shown.
    bool ShowPose(int32_t pose, int32_t part) override;
    bool SetAnimation(std::span<const uint8_t> poses, int32_t part) override;
    std::string GetFaceSpriteName() const override;

    bool CanSee(const AgentHandle& other) const override;
    float GetDistanceTo(const AgentHandle& other) const override;
    // Tells the creature's scripts where to go.
    bool Approach(bool up) override;

  private:
    // To the next room that smells more, or less, of what the creature looks for. Gives the event that tells how it is
    // reached.
    int32_t FollowSmell(bool up);
};
