#pragma once

#include "creature/body/SkeletalCreature.h"
#include "script/commands/Handlers.h"

// The target's body, if it has one with limbs, a head and clothes; null for a creature whose body is that of any
// compound agent. Throws without a creature in TARG, which keeps the body alive.
inline SkeletalCreature* GetTargetSkeleton(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    return creature.GetHandle().IsSkeletalCreature() ? creature.GetHandle().Get<SkeletalCreature>() : nullptr;
}
