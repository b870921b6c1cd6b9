/*
 * Makes creatures from a genome that another agent holds in a slot, and picks drawing planes for
 * them. Both ways of creating go through MakeCreature, which does the common steps and gets the
 * constructor call as a function. TryToBuild sees to it that whatever a constructor throws arrives
 * there as a BasicException, the one type for which the genome is put back.
 */
#include <algorithm>
#include <limits>

#include "agents/manager/AgentManager.h"
#include "common/ErrorReport.h"
#include "common/Random.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/CreatureAgent.h"
#include "creature/genome/GenomeSlots.h"

namespace {

// Sex and variant of a new creature: 0 leaves them to chance. A creature has a small number for each.
struct Traits {
    // A given value draws no random number, so the numbers that follow depend on what was given.
    Traits(int32_t givenSex, int32_t givenVariant) : sex(givenSex), variant(givenVariant) {
        // The top bit of a 32 bit number gives sex 1 or 2; below, the top three bits give variant
        // 1 to 8.
        if (sex == 0) sex = int32_t(NextRandom() >> 31) + 1;
        if (variant == 0) variant = int32_t(NextRandom() >> 29) + 1;
    }
    int32_t sex;
    int32_t variant;
};

// The creature is there, though something about it is wrong: its author will want to know.
void ReportFailure(const Creature& creature, int32_t family, const std::string& moniker, const Traits& traits,
                   const char* source) {
    // An empty text means that all went well. Otherwise the message is only shown, and the
    // creature is kept.
    if (creature.constructionError.empty()) return;
    ShowErrorMessage(FormatText("Creature:\nFamily: %d Moniker: %s Gender: %d Variant: %d\n", family, moniker,
                                traits.sex, traits.variant) +
                         creature.constructionError,
                     source);
}

// An error says what was to be made.
template <typename Build>
Creature* TryToBuild(const char* name, const std::string& looks, Build build) {
    try {
        return build();
    } catch (const BasicException& exception) {
        throw BasicException(looks + exception.what());
    } catch (...) {
        throw BasicException(looks + "NLE0014: Unknown exception caught in " + name + " constructor");
    }
}

}  // namespace

template <typename Make>
AgentHandle AgentManager::MakeCreature(int32_t family, const AgentHandle& geneHolder, int32_t slot, int32_t sex,
                                       int32_t variant, const char* source, Make make) {
    // Copied before the build, as the catch block needs it to restore the slot.
    const std::string moniker = geneHolder.AsAgent().GetGenomeSlots().Get(slot);
    // Id and traits are taken before the build, so a failed attempt has used them up as well.
    const uint32_t id = TakeUniqueId();
    const Traits traits(sex, variant);
    try {
        Creature* const creature = make(traits);
        const AgentHandle handle(creature);
        // Set before construction is completed, so that the steps in there already find the id.
        creature->uniqueId = id;
        creature->CompleteConstruction();
        ReportFailure(*creature, family, moniker, traits, source);
        return handle;
    } catch (const BasicException& exception) {
        // Nobody was born: the genome is still that of its holder.
        geneHolder.AsAgent().GetGenomeSlots().Set(slot, moniker);
        // The error is both shown and passed on, so the caller gets no handle and must expect the
        // exception.
        ShowExceptionError(exception, source);
        throw;
    }
}

AgentHandle AgentManager::CreateCreature(int32_t family, const AgentHandle& geneHolder, int32_t slot, int32_t sex,
                                         int32_t variant) {
    return MakeCreature(family, geneHolder, slot, sex, variant, "AgentManager::CreateCreature",
                        [&](const auto& traits) {
                            return TryToBuild("SkeletalCreature", "", [&] {
                                return new SkeletalCreature(family, geneHolder, slot, traits.sex, traits.variant);
                            });
                        });
}

AgentHandle AgentManager::CreateCreatureAgent(int32_t family, const AgentHandle& geneHolder, int32_t slot, int32_t sex,
                                              int32_t variant, const AgentAppearance& appearance) {
    // Put together beforehand, but used only as the start of an error message.
    const std::string looks = FormatText("Creature:\nGallery: %s.s16 First Image: %d Image Count: %d\n",
                                         appearance.spriteFile, appearance.firstImage, appearance.imageCount);
    return MakeCreature(
        family, geneHolder, slot, sex, variant, "AgentManager::CreateCreatureAgent", [&](const auto& traits) {
            return TryToBuild("CreatureAgent", looks, [&] {
                return new CreatureAgent(family, geneHolder, slot, traits.sex, traits.variant, appearance);
            });
        });
}

// Tries up to 32 random planes from 1000 to 3000, then goes through the taken ones in order for
// the first gap.
int32_t AgentManager::ChooseCreaturePlane(const AgentHandle& creature) {
    constexpr int32_t lowest = 1000, count = 2001, planesOfBody = 9, mostTries = 32;
    std::vector<int32_t> planes;
    // The creature's own present plane must not stand in its way.
    for (const AgentHandle& other : creatures)
        if (other.IsCreature() && !(other == creature)) planes.push_back(other.AsAgent().GetPlane(0));
    const auto isFree = [&](int32_t plane) {
        // Only planes from this one to eight above count: another creature at 1008 blocks 1000,
        // one at 1009 does not.
        return std::ranges::none_of(planes,
                                    [&](int32_t other) { return other >= plane && other < plane + planesOfBody; });
    };
    for (int32_t i = 0; i < mostTries; ++i) {
        // The top 15 bits, at most 32767, are scaled to 0 to 2000.
        const auto plane = int32_t(lowest + (((NextRandom() >> 17) * count) >> 15));
        if (isFree(plane)) return plane;
    }
    // The walk below stops at the first gap, which is right only in ascending order.
    std::ranges::sort(planes);
    // Wide enough that one more than the largest 32 bit plane does not overflow; the result is
    // capped at the end.
    int64_t plane = lowest;
    for (const int32_t other : planes) {
        if (other < plane) continue;
        // With others at 1003, 1010 and 1025 the plane goes from 1000 to 1004 and 1011; 1025 is
        // beyond 1019, so 1011 is the answer.
        if (other >= plane + planesOfBody) break;
        plane = int64_t(other) + 1;
    }
    return int32_t(std::min<int64_t>(plane, std::numeric_limits<int32_t>::max()));
}
