/*
 * Keeps the loci through which a creature's chemistry governs its fertility and learns of a
 * pregnancy. Update turns the ovulate level into a steady yes or no, and sees a pregnancy by the
 * genome in slot 1.
 */
#include "creature/faculties/ReproductiveFaculty.h"

#include "agents/AgentFacultyInterface.h"
#include "creature/chemistry/Loci.h"
#include "creature/genome/GenomeSlots.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

namespace {

const RegisterPersistent<ReproductiveFaculty> registration("ReproductiveFaculty");

}  // namespace

bool ReproductiveFaculty::Write(QuillarksArchive& archive) const {
    Faculty::Write(archive);
    archive.Write(isFertile);
    for (const float* const locus : {&fertile, &pregnant, &ovulate, &receptive, &chanceOfMutation, &degreeOfMutation})
        archive.WriteFloatRefTarget(*locus);
    return true;
}

bool ReproductiveFaculty::Read(QuillarksArchive& archive) {
    if (!Faculty::Read(archive)) return false;
    archive.Read(isFertile);
    for (float* const locus : {&fertile, &pregnant, &ovulate, &receptive, &chanceOfMutation, &degreeOfMutation})
        archive.ReadFloatRefTarget(*locus);
    return true;
}

void ReproductiveFaculty::Update() {
    // Two limits keep it from flickering: it becomes fertile above 0.627 and stops only below
    // 0.314, so a level of 0.5 changes nothing.
    if (isFertile ? ovulate < 0.314f : ovulate > 0.627f) isFertile = !isFertile;
    fertile = isFertile ? 1.0f : 0.0f;
    pregnant = agent->GetGenomeSlots().Get(1).empty() ? 0.0f : 1.0f;
}

float* ReproductiveFaculty::GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) {
    if (organ != Locus::CreatureOrgan || tissue != Locus::Reproductive || locus < 0) return nullptr;
    float* const loci[] = {&fertile, &pregnant, &ovulate, &receptive, &chanceOfMutation, &degreeOfMutation};
    // What the chemistry cannot change has no receptor.
    constexpr int32_t count = 6, emittersOnly = 2;
    // Receptors count from the third locus on: receptor locus 0 is ovulate, which emitters know as
    // 2. The order of loci is therefore part of the numbering that genes use.
    if (kind == ReceptorLocus && locus < count - emittersOnly) return loci[locus + emittersOnly];
    return kind != ReceptorLocus && locus < count ? loci[locus] : nullptr;
}
