/*
 * What lobes and tracts share: they are saved and read back with both rules, and get the chemicals
 * their rules look at. Read takes the values in the order in which Write gives them, so both must
 * change together.
 */
#include "creature/brain/BrainComponent.h"

#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<BrainComponent> registration("BrainComponent");

}  // namespace

GenomeInitFailedException::GenomeInitFailedException(int32_t reason, const std::string& component)
    : NumberedException(GenomeMessage(reason, component), reason) {}

bool BrainComponent::Write(QuillarksArchive& archive) const {
    archive.Write(id);
    archive.Write(updateTime);
    archive.Write(reinforcementEnabled);
    archive.Write(initRuleAlways);
    archive.Write(initialised);
    return initRule.Write(archive) && updateRule.Write(archive);
}

bool BrainComponent::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Read(id);
    archive.Read(updateTime);
    archive.Read(reinforcementEnabled);
    archive.Read(initRuleAlways);
    archive.Read(initialised);
    return initRule.Read(archive) && updateRule.Read(archive);
}

// Only the address is kept, here and for use by derived components, so the array must outlive the
// component. Both rules need it too, since either may have chemicals as operands.
void BrainComponent::SetChemicals(const float* concentrations) {
    chemicals = concentrations;
    initRule.SetChemicals(concentrations);
    updateRule.SetChemicals(concentrations);
}
