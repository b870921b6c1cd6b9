/*
 * Runs one organ of a creature tick by tick: a clock decides when it works, and work costs energy,
 * releases and converts chemicals, heals or hurts the organ and writes loci from chemical levels.
 * Genes fill the lists of receptors, reactions and emitters, and ResolveLoci must follow before
 * they are used, because it turns locus numbers into the addresses that the tick reads and writes.
 * Everything meets in the owner's concentrations and in these float loci, so the order of steps
 * within a tick matters. The saved form keeps the state between ticks, and Read must mirror Write
 * field by field.
 */
#include "creature/chemistry/Organ.h"

#include <algorithm>
#include <cmath>

#include "creature/chemistry/Biochemistry.h"
#include "creature/chemistry/Loci.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/CreatureMonitor.h"
#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<Organ> registration("Organ");

// Bounds the group count taken from an archive. Genes stay below it by themselves, since each
// group they make holds at least one of at most 128 receptors.
constexpr int32_t mostGroups = 254;

// The amount always ends up from 1 to 16, so RunReactions can divide by it. Values outside that
// range wrap by their low four bits: 0 becomes 1, 17 becomes 2 and 255 becomes 16.
Reaction::Part ReadPart(Genome& genome) {
    const uint8_t amount = genome.ReadByte();
    const float units = float(amount >= 1 && amount <= 16 ? amount : (amount & 15) + 1);
    return {units, genome.ReadByte()};
}

// From the complement of the curve of half-lives.
float GetReactingShare(float rate) {
    // The power of 2.2 is the half-life in ticks. Rate 1 gives a half-life of 1 and a share of
    // 0.5; rate 0.96875 gives 2.2 ticks and a share of about 0.27. At rate 0 the half-life is so
    // long that the share rounds to 0 in a float.
    return 1 - std::exp2(-1 / std::pow(2.2f, 32 * (1 - rate)));
}

// The locus that always reads 1, for regular emitters.
bool IsConstant(const Emitter& emitter) {
    return emitter.organ == Locus::CreatureOrgan && emitter.tissue == Locus::Sensorimotor && emitter.locus == 0;
}

void WritePart(QuillarksArchive& archive, const Reaction::Part& part) {
    archive.Write(part.amount);
    archive.Write(part.chemical);
}

void ReadPart(QuillarksArchive& archive, Reaction::Part& part) {
    archive.Read(part.amount);
    archive.Read(part.chemical);
    archive.CheckRange(uint32_t(part.chemical) < uint32_t(Biochemistry::ChemicalCount));
}

}  // namespace

// --- Genes ---

void Organ::ReadOrganGene(Genome& genome) {
    // The genome is read in sequence, so the order of these reads is the layout of the gene and
    // must not change.
    clockRate = genome.ReadFloat();
    longTermRateDamage = genome.ReadFloat();
    // The lower bound keeps initialLifeForce above 0, as Injure, Repair and Age divide by it. The
    // smallest organ starts with about 3922 units.
    lifeForceProportion = std::max(genome.ReadFloat(), 1.0f / 255);
    initialLifeForce = shortTermLifeForce = longTermLifeForce = 1000000 * lifeForceProportion;
    clockPhase = genome.ReadFloat();
    damageWithoutEnergy = initialLifeForce * genome.ReadFloat() / 255;
}

void Organ::ReadGenes(Genome& genome) {
    const size_t start = genome.GetCursor();
    // Receptors that stand before the first reaction gene of this reading get -1 and so belong to
    // no reaction, even if an earlier reading left reactions here.
    newReaction = -1;
    bool isReaction = false;
    do {
        // The receptors behind a reaction may belong to it.
        const size_t section = genome.GetCursor();
        // This search ends at the next reaction or organ gene, so newReaction is still the
        // reaction that these receptors stand behind. The cursor then goes back, and the search
        // for the next reaction starts from the same place.
        while (receptorCount < MostReceptors && genome.FindGene(ChemistryGene, ReceptorGene, ChemistryGeneSubtypeCount,
                                                                false, ChemistryGene, ReactionGene, OrganGene))
            ReadReceptor(genome);
        genome.SetCursor(section);
        isReaction = int32_t(reactions.size()) < MostReactions &&
                     genome.FindGene(ChemistryGene, ReactionGene, ChemistryGeneSubtypeCount, false, -1, -1, OrganGene);
        if (isReaction) ReadReaction(genome);
    } while (isReaction);

    // Emitters do not depend on their place among the reactions, so they get a pass of their own
    // from the start.
    genome.SetCursor(start);
    while (int32_t(emitters.size()) < MostEmitters &&
           genome.FindGene(ChemistryGene, EmitterGene, ChemistryGeneSubtypeCount, false, -1, -1, OrganGene))
        ReadEmitter(genome);
    genome.SetCursor(start);
    ComputeEnergyCost();
}

void Organ::ReadReceptor(Genome& genome) {
    auto receptor = std::make_unique<Receptor>(genome, newReaction);
    // Receptors are grouped by locus because their signals are averaged into one value; writing
    // one by one, the last would win. A group is created together with its first receptor, so
    // front() always has something to return.
    const auto group = std::ranges::find_if(
        receptorGroups, [&](const ReceptorGroup& other) { return other.front()->HasLocusOf(*receptor); });
    (group == receptorGroups.end() ? receptorGroups.emplace_back() : *group).push_back(std::move(receptor));
    ++receptorCount;
}

void Organ::ReadReaction(Genome& genome) {
    // Taken before the reaction is added, so it is the index of the new one. Reactions from
    // earlier readings stay, and numbering goes on behind them.
    newReaction = int32_t(reactions.size());
    Reaction& reaction = reactions.emplace_back();
    for (Reaction::Part& reactant : reaction.reactants) reactant = ReadPart(genome);
    for (Reaction::Part& product : reaction.products) product = ReadPart(genome);
    // Turned around: a gene value of 0 gives rate 1, the fastest.
    reaction.rate = 1 - genome.ReadFloat();
}

void Organ::ReadEmitter(Genome& genome) {
    Emitter emitter;
    emitter.organ = genome.ReadCodon(3);
    emitter.tissue = genome.ReadByte();
    emitter.locus = genome.ReadByte();
    emitter.chemical = genome.ReadByte();
    emitter.threshold = genome.ReadFloat();
    // The byte is the number of working ticks between two looks at the locus: 4 gives a rate of
    // 0.25. The lower bound of 1 avoids a division by zero.
    emitter.rate = 1 / float(std::max<int32_t>(genome.ReadByte(), 1));
    emitter.gain = genome.ReadFloat();
    emitter.flags = genome.ReadByte();
    // A gene with the same locus and chemical replaces the emitter already there instead of
    // doubling its output. The phase is carried over so that its rhythm goes on. The replacement
    // has no source until ResolveLoci runs.
    const auto known = std::ranges::find_if(emitters, [&](const Emitter& other) {
        return other.organ == emitter.organ && other.tissue == emitter.tissue && other.locus == emitter.locus &&
               other.chemical == emitter.chemical;
    });
    if (known == emitters.end()) {
        emitters.push_back(emitter);
    } else {
        emitter.phase = known->phase;
        *known = emitter;
    }
}

void Organ::ComputeEnergyCost() {
    // Each receptor, reaction and emitter adds 1/2550 to a fixed base. An organ with 51 of them
    // pays 0.0078 + 0.02 = 0.0278 each time it works.
    energyCost = float(0.0078 + double(int32_t(emitters.size()) + receptorCount + int32_t(reactions.size())) / 2550);
}

// --- Loci ---

void Organ::ResolveLoci() {
    for (const ReceptorGroup& group : receptorGroups)
        for (const auto& receptor : group) {
            // The address may point into this organ, into one of its reactions or elsewhere in the
            // creature. Rates keep their addresses when reactions are added at the end, since a
            // deque does not move its elements then.
            receptor->target = GetLocusAddress(ReceptorLocus, receptor->organ, receptor->tissue, receptor->locus);
            // The tissue is left out here, just as FindOwnLocus ignores it. A group shares its
            // organ and locus, so either all of its receptors are clock receptors or none is.
            receptor->isClockReceptor = receptor->organ == Locus::OwnOrgan && receptor->locus == 0;
        }
    for (Emitter& emitter : emitters)
        emitter.source = GetLocusAddress(EmitterLocus, emitter.organ, emitter.tissue, emitter.locus);
}

float* Organ::GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) {
    if (organ == Locus::OwnOrgan) return FindOwnLocus(kind, locus);
    if (organ != Locus::ReactionOrgan) return owner->FindLocus(kind, organ, tissue, locus);
    // For the reactions of this organ the tissue is the index of the reaction. The -1 of a
    // receptor without a reaction fails the check and gets the invalid locus.
    return tissue >= 0 && size_t(tissue) < reactions.size() ? &reactions[size_t(tissue)].rate
                                                            : owner->GetInvalidLocus();
}

float* Organ::FindOwnLocus(int32_t kind, int32_t locus) {
    switch (locus) {
        case 0:
            return &clockRate;
        case 1:
            return &repairRate;
        case 2:
            // The same number means two things: a receptor writes an injury to be applied later,
            // while an emitter reads the life force. Receptors therefore cannot set the life force
            // directly.
            return kind == ReceptorLocus ? &injuryToApply : &lifeForceProportion;
        default:
            return owner->GetInvalidLocus();
    }
}

float Organ::GetData(int32_t number) const {
    // Scripts rely on these positions. The clock phase is not among them, so number 4 is the
    // initial life force; a number out of range gives 0.
    const float data[DataCount] = {clockRate,        lifeForceProportion, repairRate,        injuryToApply,
                                   initialLifeForce, shortTermLifeForce,  longTermLifeForce, longTermRateDamage,
                                   energyCost,       damageWithoutEnergy};
    return number >= 0 && number < DataCount ? data[number] : 0;
}

// --- At work ---

bool Organ::Update() {
    if (!IsAlive()) return false;
    constexpr float slowestHeartbeat = 0.5f;
    // In a born creature with a fair metabolism the first organ advances by at least 0.5, so it
    // works at least every second tick even if its clock rate falls to 0.
    clockPhase += index == 0 && owner->IsBornAndFair() ? std::max(slowestHeartbeat, clockRate) : clockRate;
    if (clockPhase >= 1) {
        // The remainder is kept so that the average pace matches the rate: at 0.3 the phase runs
        // 0.3, 0.6, 0.9, 1.2 and goes on from 0.2.
        clockPhase -= 1;
        // On the other ticks the clock receptors still run. Without them an organ whose clock rate
        // has reached 0 could not be started again by a chemical.
        Work();
    } else if (UpdateReceptors(true)) {
        Age();
    }
    return true;
}

void Organ::Work() {
    // Energy is paid first because it decides whether emitters and reactions run and whether
    // Repair heals. Emitters come before reactions, so what they release can react in the same
    // tick.
    hasEnergy = ConsumeEnergy();
    if (hasEnergy) {
        RunEmitters();
        RunReactions();
    } else {
        Injure(damageWithoutEnergy);
    }
    const bool isRepaired = Repair();
    // Receptors write this locus at the end of Work, so an injury takes effect the next time the
    // organ works, after that round's repair. A value of 0.5 costs 5% of the initial life force.
    if (injuryToApply != 0) {
        Injure(injuryToApply * initialLifeForce / 10);
        injuryToApply = 0;
    }
    const bool isEvaluated = UpdateReceptors(false);
    if (hasEnergy || isRepaired || isEvaluated) Age();
}

// Both life forces shrink by the same proportion, so ageing widens no gap for Repair to close. It
// takes about 69,300 calls to halve them, and the organ dies once the long-term one is down to
// 0.5.
void Organ::Age() {
    constexpr float change = -1e-5f;
    shortTermLifeForce += shortTermLifeForce * change;
    longTermLifeForce += longTermLifeForce * change;
    lifeForceProportion = shortTermLifeForce / initialLifeForce;
}

bool Organ::ConsumeEnergy() {
    // All or nothing: with too little energy none is taken, and the caller injures the organ
    // instead. What is taken comes back as the same amount of spent energy.
    if (!(owner->GetConcentration(Biochemistry::Energy) >= energyCost)) return false;
    const ChemicalSourceScope scope(owner->monitor, ChemicalSource::EnergyUse, index);
    owner->AddConcentration(Biochemistry::Energy, -energyCost);
    owner->AddConcentration(Biochemistry::SpentEnergy, energyCost);
    return true;
}

void Organ::Injure(float amount) {
    // Only the short-term force falls at once; the long-term one, which decides about death,
    // follows through Repair. The chemical below rises by the full amount, even where the force
    // stops at 0.
    shortTermLifeForce = std::max(0.0f, shortTermLifeForce - amount);
    lifeForceProportion = shortTermLifeForce / initialLifeForce;
    const ChemicalSourceScope scope(owner->monitor, ChemicalSource::FromInjury, index);
    owner->AddConcentration(Biochemistry::InjuryChemical, amount / initialLifeForce);
}

// What is not repaired in time stays damaged.
bool Organ::Repair() {
    // Both changes use the gap as it was at the start. With 500000 long-term and 400000
    // short-term, a damage rate of 10/255 takes about 3922 off the long-term force for good, and a
    // repair rate of 0.1 gives 10000 back to the short-term one. Without energy only the loss
    // happens.
    const float gap = longTermLifeForce - shortTermLifeForce;
    longTermLifeForce -= gap * longTermRateDamage;
    if (hasEnergy) {
        const float repaired = gap * repairRate;
        shortTermLifeForce += repaired;
        const ChemicalSourceScope scope(owner->monitor, ChemicalSource::FromRepair, index);
        owner->AddConcentration(Biochemistry::InjuryChemical, -repaired / initialLifeForce);
    }
    lifeForceProportion = shortTermLifeForce / initialLifeForce;
    return hasEnergy && gap > 0.5f;
}

void Organ::RunReactions() {
    // Counts how many portions of a reactant are there. An absent reactant counts as 1, so it does
    // not block the reaction, but it limits the other one to a single portion.
    const auto getAvailable = [&](const Reaction::Part& part) {
        return part.chemical == 0 ? 1 : owner->GetConcentration(part.chemical) / part.amount;
    };
    // Reactions run in order on the live concentrations, so each sees what the ones before it used
    // up and produced.
    for (size_t number = 0; number < reactions.size(); ++number) {
        Reaction& reaction = reactions[number];
        if (reaction.isSuppressed) continue;
        const float available = std::min(getAvailable(reaction.reactants[0]), getAvailable(reaction.reactants[1]));
        if (available == 0) continue;
        // The exponentials are computed again only after a receptor has moved the rate. The
        // initial rateOfShare of -1 makes the first use compute them.
        if (!(reaction.rate == reaction.rateOfShare)) {
            reaction.share = GetReactingShare(reaction.rate);
            reaction.rateOfShare = reaction.rate;
        }
        // The scarcer reactant sets the pace. With 0.6 of one at amount 1 and 0.8 of the other at
        // amount 2, 0.4 portions are available; a share of 0.5 takes 0.2 of the first and 0.4 of
        // the second. As the share is at most half for rates up to 1, naming one chemical twice
        // cannot use more than there is.
        const float reacting = available * reaction.share;
        const ChemicalSourceScope scope(owner->monitor, ChemicalSource::FromReaction, index, int32_t(number));
        for (const Reaction::Part& part : reaction.reactants)
            if (part.chemical != 0) owner->AddConcentration(part.chemical, -reacting * part.amount);
        for (const Reaction::Part& part : reaction.products)
            if (part.chemical != 0) owner->AddConcentration(part.chemical, reacting * part.amount);
    }
}

void Organ::RunEmitters() {
    for (Emitter& emitter : emitters) {
        if (emitter.isSuppressed || !emitter.source) continue;
        const float level = emitter.flags & Emitter::Inverted ? 1 - *emitter.source : *emitter.source;
        emitter.phase += emitter.rate;
        // The phase has to exceed 1, not just reach it. At a rate of 0.25 the first look comes at
        // the fifth update and then at every fourth; at a rate of 1 just the first update is
        // skipped.
        if (emitter.phase <= 1) continue;
        emitter.phase -= 1;
        const float excess = level - emitter.threshold;
        // A level of 0 releases nothing, whatever the threshold.
        if (level == 0 || !(excess > 0)) continue;
        if (emitter.chemical != 0) {
            const ChemicalSourceScope scope(owner->monitor, ChemicalSource::FromEmitter, index,
                                            int32_t(&emitter - emitters.data()));
            // A level of 0.7 over a threshold of 0.2 with gain 0.5 releases 0.25; a digital
            // emitter would release the whole 0.5.
            owner->AddConcentration(emitter.chemical,
                                    emitter.flags & Emitter::Digital ? emitter.gain : excess * emitter.gain);
        }
        // Clearing hides the signal from later emitters of the same locus in this loop. The
        // constant locus is spared because regular emitters depend on its staying 1.
        if (emitter.flags & Emitter::ClearsLocus && !IsConstant(emitter)) *emitter.source = 0;
    }
}

bool Organ::UpdateReceptors(bool clockOnly) {
    bool isEvaluated = false;
    for (const ReceptorGroup& group : receptorGroups) {
        // Kept as sums because the death locus at the end compares them undivided, while other
        // loci use averages. With nothing counted, 0 < 0 is false and that locus gets 0.
        float nominal = 0, plain = 0, inverted = 0;
        int32_t count = 0, invertedCount = 0;
        for (const auto& receptor : group) {
            // One look is enough, since the whole group shares the answer. The count stays 0 and
            // the target is left as it is.
            if (clockOnly && !receptor->isClockReceptor) break;
            if (receptor->chemical == 0) continue;
            float signal = std::max(0.0f, owner->GetConcentration(receptor->chemical) - receptor->threshold);
            if (signal != 0) signal = receptor->flags & Receptor::Digital ? receptor->gain : signal * receptor->gain;
            ++count;
            nominal += receptor->nominal;
            if (receptor->flags & Receptor::Inverted) {
                inverted += signal;
                ++invertedCount;
            } else {
                plain += signal;
            }
        }
        if (count > 0) isEvaluated = true;
        const Receptor& first = *group.front();
        // In a full update a group whose receptors all lack a chemical still writes 0; in a clock
        // update it leaves the clock rate alone.
        if ((clockOnly && count == 0) || !first.target) continue;

        const int32_t plainCount = count - invertedCount;
        // Nominal values of 0.2 and 0.4 average to 0.3; a plain signal of 0.5 lifts that to 0.8
        // and an inverted one of 0.1 lowers it to 0.7. The cap at 1 comes before the subtraction,
        // so a surplus of plain signal cannot offset an inverted one.
        float output = count > 0 ? nominal / float(count) : 0;
        if (plainCount > 0) output = std::min(1.0f, output + plain / float(plainCount));
        if (invertedCount > 0) output = std::max(0.0f, output - inverted / float(invertedCount));
        // There is no half death.
        if (first.organ == Locus::CreatureOrgan && first.tissue == Locus::Immune && first.locus == 0)
            output = inverted < nominal + plain ? 1.0f : 0.0f;
        *first.target = output;
    }
    return isEvaluated;
}

// --- Saved form ---

bool Organ::Write(QuillarksArchive& archive) const {
    // Loci are written as targets because receptors and emitters, here and in other organs, save
    // their pointers as references to such floats. Reaction rates below are treated alike.
    for (const float* const locus : {&clockRate, &lifeForceProportion, &repairRate, &injuryToApply})
        archive.WriteFloatRefTarget(*locus);
    for (const float value : {clockPhase, initialLifeForce, shortTermLifeForce, longTermLifeForce, longTermRateDamage,
                              energyCost, damageWithoutEnergy})
        archive.Write(value);
    archive.Write(hasEnergy);
    archive.Write(receptorCount);
    archive.WriteCount(receptorGroups.size());
    archive.WriteCount(reactions.size());
    for (const Reaction& reaction : reactions) {
        for (const Reaction::Part& part : reaction.reactants) WritePart(archive, part);
        archive.WriteFloatRefTarget(reaction.rate);
        for (const Reaction::Part& part : reaction.products) WritePart(archive, part);
    }
    for (const ReceptorGroup& group : receptorGroups) archive.Write(group);
    archive.WriteCount(emitters.size());
    // The phase and the suppression mark are not saved, so in a newly read organ emitters start at
    // phase 0 and unsuppressed.
    for (const Emitter& emitter : emitters) {
        for (const int32_t value : {emitter.organ, emitter.tissue, emitter.locus, emitter.chemical})
            archive.Write(value);
        for (const float value : {emitter.threshold, emitter.rate, emitter.gain}) archive.Write(value);
        archive.Write(emitter.flags);
        archive.WriteFloatRef(emitter.source);
    }
    archive.WriteObject(owner);
    return true;
}

bool Organ::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    for (float* const locus : {&clockRate, &lifeForceProportion, &repairRate, &injuryToApply})
        archive.ReadFloatRefTarget(*locus);
    for (float* const value : {&clockPhase, &initialLifeForce, &shortTermLifeForce, &longTermLifeForce,
                               &longTermRateDamage, &energyCost, &damageWithoutEnergy})
        archive.Read(*value);
    archive.Read(hasEnergy);
    archive.Read(receptorCount);
    // Clamped before resizing, so a damaged count can ask neither for a negative size nor for a
    // huge one.
    const int32_t groupCount = std::clamp(archive.Get<int32_t>(), 0, mostGroups);
    const int32_t reactionCount = std::clamp(archive.Get<int32_t>(), 0, MostReactions);
    reactions.resize(size_t(reactionCount));
    for (Reaction& reaction : reactions) {
        for (Reaction::Part& part : reaction.reactants) ReadPart(archive, part);
        archive.ReadFloatRefTarget(reaction.rate);
        for (Reaction::Part& part : reaction.products) ReadPart(archive, part);
    }
    // The saved count is read to keep the place in the archive, then replaced by what the groups
    // really hold.
    receptorCount = 0;
    receptorGroups.resize(size_t(groupCount));
    for (ReceptorGroup& group : receptorGroups) {
        archive.Read(group);
        // UpdateReceptors and ReadReceptor take the front of a group and follow its pointers
        // without checking, so no group may be empty or hold a null.
        archive.CheckRange(!group.empty() &&
                           std::ranges::all_of(group, [](const auto& receptor) { return bool(receptor); }));
        receptorCount += int32_t(group.size());
    }
    const int32_t emitterCount = std::clamp(archive.Get<int32_t>(), 0, MostEmitters);
    emitters.resize(size_t(emitterCount));
    for (Emitter& emitter : emitters) {
        for (int32_t* const value : {&emitter.organ, &emitter.tissue, &emitter.locus, &emitter.chemical})
            archive.Read(*value);
        // The cast to unsigned makes a negative number fail the check as well.
        archive.CheckRange(uint32_t(emitter.chemical) < uint32_t(Biochemistry::ChemicalCount));
        for (float* const value : {&emitter.threshold, &emitter.rate, &emitter.gain}) archive.Read(*value);
        archive.Read(emitter.flags);
        archive.ReadFloatRef(emitter.source);
    }
    archive.ReadObject(owner);
    return true;
}
