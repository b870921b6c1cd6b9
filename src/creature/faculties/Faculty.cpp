/*
 * Saves and loads the active switch that faculties have in common, and lets archives of several
 * ages be read.
 */
#include "creature/faculties/Faculty.h"

#include "agents/AgentHandle.h"
#include "creature/Creature.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<Faculty> registration("Faculty");

}  // namespace

bool Faculty::Write(QuillarksArchive& archive) const {
    archive.Write(active);
    return true;
}

bool Faculty::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    if (version < Since::Oldest) return false;
    // Archives this old hold the owner's handle here and no active flag, so the handle must be
    // read to keep later fields in step.
    if (version < Since::OwnerlessFaculties) {
        AgentHandle owner;
        archive.Read(owner);
        creature = &owner.AsCreature();
    } else if (version >= Since::FacultyActivity) {
        archive.Read(active);
    }
    return true;
}
