/*
 * Runs the chemistry of one creature, a set of levels between 0 and 1 that neurons and organs act
 * on and that decay. An update first brings the suppression of unfair chemistry in line with the
 * world, then runs the neuroemitters, then the organs, and last the decay, all on the same array.
 * SetConcentration keeps levels in range and tells the monitor; decay bypasses it when there is no
 * monitor. The saved form and the byte dump both need their reader and writer to keep the same
 * order.
 */
#include "creature/chemistry/Biochemistry.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "creature/chemistry/Loci.h"
#include "creature/chemistry/Organ.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/LifeFaculty.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "world/World.h"

namespace {

const RegisterPersistent<Biochemistry> registration("Biochemistry");

constexpr int32_t fairMode = 1;  // a bit of the world's setting
// The length is given because the text starts with a zero byte; measured as a C string it would be
// empty.
constexpr std::string_view dumpEnd("\0END DUMP", 9);

// A creature may come from anywhere, too.
float ReadShare(QuillarksArchive& archive) {
    const auto share = archive.Get<float>();
    return std::isfinite(share) ? std::clamp(share, 0.0f, 1.0f) : 0;
}

}  // namespace

Biochemistry::Biochemistry() = default;
Biochemistry::~Biochemistry() = default;

void Biochemistry::SetConcentration(int32_t chemical, float level) {
    // Once in the blood, what is no number would never leave it.
    if (uint32_t(chemical) >= uint32_t(ChemicalCount) || std::isnan(level)) return;
    float& concentration = concentrations[size_t(chemical)];
    // The monitor gets the change after clamping: 0.3 added to a level of 0.9 is told as 0.1.
    const float previous = std::exchange(concentration, std::clamp(level, 0.0f, 1.0f));
    if (monitor) [[unlikely]]
        monitor->AddChemicalChange(chemical, concentration - previous);
}

float* Biochemistry::FindLocus(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) const {
    return creature->GetLocusAddress(kind, organ, tissue, locus);
}

float* Biochemistry::GetInvalidLocus() const {
    return creature->GetInvalidLocusAddress();
}

// --- A fair metabolism ---

void Biochemistry::RefreshFairness() {
    if (isFair != bool(theWorld->GetMetabolicFairness() & fairMode)) AnalyseFairness();
}

void Biochemistry::AnalyseFairness() {
    isFair = theWorld->GetMetabolicFairness() & fairMode;
    // The analysis only sets flags, so the old ones go first; this is also what lifts them when
    // the world turns fairness off.
    ClearSuppressions(*this);
    suppressions = isFair ? SuppressUnfairChemistry(*this) : std::vector<SuppressionRecord>();
}

bool Biochemistry::IsBornAndFair() const {
    return isFair && creature && creature->GetLifeFaculty().born;
}

// --- Once in four ticks ---

void Biochemistry::Update() {
    RefreshFairness();
    RunNeuroemitters();
    for (const auto& organ : organs) organ->Update();
    if (!organs.empty() && !organs.front()->IsAlive() && IsBornAndFair())
        *FindLocus(ReceptorLocus, Locus::CreatureOrgan, Locus::Immune, 0) = 1;
    Decay();
}

void Biochemistry::RunNeuroemitters() {
    const float* const unused = neuroemitters.empty() ? nullptr : GetInvalidLocus();
    for (Neuroemitter& emitter : neuroemitters) {
        // What goes beyond 1 is carried over: a rate of 0.4 gives 0.4, 0.8, then 1.2, which
        // releases once and leaves 0.2.
        emitter.phase += emitter.rate;
        if (!(emitter.phase > 1)) continue;
        emitter.phase -= 1;
        // Inputs multiply: 0.5 and 0.8 with an unused third give 0.4, so an amount of 0.25 adds
        // 0.1. An unused input is known by the address of the invalid locus and is skipped; a null
        // one makes the activity 0.
        float activity = 1;
        for (const float* const input : emitter.inputs)
            if (input != unused) activity *= input ? *input : 0;
        const ChemicalSourceScope scope(monitor, ChemicalSource::FromNeuroemitter,
                                        int32_t(&emitter - neuroemitters.data()));
        for (const Neuroemitter::Output& output : emitter.outputs)
            if (output.chemical != 0 && !output.isSuppressed)
                AddConcentration(output.chemical, activity * output.amount);
    }
}

void Biochemistry::Decay() {
    // With no monitor the levels are scaled in place, as a factor between 0 and 1 cannot take them
    // out of range. With one, each goes through SetConcentration so that the change is told.
    if (!monitor) [[likely]] {
        for (size_t i = 0; i < concentrations.size(); ++i) concentrations[i] *= decayRates[i];
        return;
    }
    const ChemicalSourceScope scope(monitor, ChemicalSource::Decay);
    for (int32_t i = 0; i < ChemicalCount; ++i) SetConcentration(i, concentrations[size_t(i)] * decayRates[size_t(i)]);
}

// --- Saved form ---

bool Biochemistry::Write(QuillarksArchive& archive) const {
    Faculty::Write(archive);
    for (size_t i = 0; i < concentrations.size(); ++i) {
        archive.Write(decayRates[i]);
        archive.Write(concentrations[i]);
    }
    // Places that are not used are stored as well.
    for (size_t i = 0; i < size_t(MostNeuroemitters); ++i) {
        const Neuroemitter emitter = i < neuroemitters.size() ? neuroemitters[i] : Neuroemitter();
        archive.Write(emitter.rate);
        archive.Write(emitter.phase);
        for (const float* const input : emitter.inputs) archive.WriteFloatRef(input);
        for (const Neuroemitter::Output& output : emitter.outputs) {
            archive.Write(output.chemical);
            archive.Write(output.amount);
        }
    }
    archive.WriteCount(neuroemitters.size());
    archive.WriteCount(organs.size());
    for (const auto& organ : organs) archive.WriteObject(organ);
    return true;
}

// Whether a neuroemitter's output is suppressed is not stored. A new object starts with isFair
// false, so its first update analyses afresh if the world asks for fairness.
bool Biochemistry::Read(QuillarksArchive& archive) {
    if (!Faculty::Read(archive)) return false;
    for (size_t i = 0; i < concentrations.size(); ++i) {
        decayRates[i] = ReadShare(archive);
        concentrations[i] = ReadShare(archive);
    }
    // The table is stored at full size with its count behind it, so all 128 places are read first
    // and the surplus is cut below.
    neuroemitters.resize(size_t(MostNeuroemitters));
    for (Neuroemitter& emitter : neuroemitters) {
        archive.Read(emitter.rate);
        archive.Read(emitter.phase);
        for (float*& input : emitter.inputs) archive.ReadFloatRef(input);
        for (Neuroemitter::Output& output : emitter.outputs) {
            archive.Read(output.chemical);
            archive.Read(output.amount);
            // The analysis of fairness indexes its tables of 256 by this number with no check of
            // its own.
            archive.CheckRange(uint32_t(output.chemical) < uint32_t(ChemicalCount));
        }
    }
    neuroemitters.resize(size_t(std::clamp(archive.Get<int32_t>(), 0, MostNeuroemitters)));
    organs.resize(size_t(std::clamp(archive.Get<int32_t>(), 0, MostOrgans)));
    for (auto& organ : organs) {
        archive.ReadObject(organ);
        archive.CheckRange(organ && organ->owner == this);
        organ->index = int32_t(&organ - organs.data());
    }
    return true;
}

std::string Biochemistry::DumpChemicals() const {
    std::string dump;
    for (size_t i = 0; i < concentrations.size(); ++i) {
        // Decay rate first, then level, as raw floats: 256 pairs of 8 bytes and the 9 of the
        // ending make 2057 bytes.
        const float pair[] = {decayRates[i], concentrations[i]};
        dump.append(reinterpret_cast<const char*>(pair), sizeof pair);
    }
    return dump += dumpEnd;
}

// The file may come from anywhere: what is no number stays out of the blood.
bool Biochemistry::UndumpChemicals(std::string_view dump) {
    float pair[2];
    // The exact size is checked before anything changes, so the copies below stay within the dump
    // and a refusal leaves the blood as it was.
    if (dump.size() != concentrations.size() * sizeof pair + dumpEnd.size() || !dump.ends_with(dumpEnd)) return false;
    const ChemicalSourceScope scope(monitor, ChemicalSource::Undump);
    for (size_t i = 0; i < concentrations.size(); ++i) {
        std::memcpy(pair, dump.data() + i * sizeof pair, sizeof pair);
        if (std::isfinite(pair[0])) decayRates[i] = std::clamp(pair[0], 0.0f, 1.0f);
        if (std::isfinite(pair[1])) SetConcentration(int32_t(i), pair[1]);
    }
    return true;
}
