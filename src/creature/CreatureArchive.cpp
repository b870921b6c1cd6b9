/*
 * Saves and loads a creature as its agent part, its identity and its faculties, in an order that
 * both directions must share, as the calls carry no names. Loading then attaches the faculties
 * again, renews the ties between this creature and those it remembers, and connects the brain with
 * the chemistry. Those ties are repaired on both sides: in its own memory, and in that of
 * creatures who know it by moniker.
 */
#include <algorithm>

#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "creature/brain/Brain.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/Creature.h"
#include "creature/faculties/ExpressiveFaculty.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/MusicFaculty.h"
#include "creature/faculties/ReproductiveFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/language/LinguisticFaculty.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "world/World.h"

namespace {

template <typename T>
void ReadFaculty(QuillarksArchive& archive, std::unique_ptr<Faculty>& faculty) {
    // Read into a pointer of the expected type first, so the slot is untouched if reading throws.
    // A null object must not pass, because the getters use the slots without a test.
    std::unique_ptr<T> read;
    archive.ReadObject(read);
    archive.CheckRange(read != nullptr);
    faculty = std::move(read);
}

// What a creature knows is stored without the number of categories: with another one, all that follows is read askew.
[[noreturn]] void ThrowWithLikelyCause(const BasicException& error) {
    constexpr std::string_view cause =
        "\n\nThe number of \"Agent Categories\" in the catalogue may have changed since this creature was saved.";
    std::string text = error.what();
    // The creature may have been read in the middle of another.
    if (text.find(cause) == std::string::npos) text += cause;
    throw QuillarksArchive::Exception(text);
}

}  // namespace

bool Creature::Write(QuillarksArchive& archive) const {
    if (!CompoundAgent::Write(archive)) return false;
    WriteIdentity(archive);
    WriteFaculties(archive);
    return true;
}

bool Creature::Read(QuillarksArchive& archive) {
    // Stays alive until Read returns, so it covers the base class, the identity and the faculties
    // together.
    const QuillarksArchive::FloatGroup ownLoci(archive);
    // The version is tested before anything is read. On false, none of the creature's own fields
    // have been touched.
    if (archive.GetVersion() < Since::Oldest || !CompoundAgent::Read(archive)) return false;
    ReadIdentity(archive);
    ReadFaculties(archive);
    return true;
}

// A field added here needs its counterpart at the same place in ReadIdentity, or all that follows
// is shifted.
void Creature::WriteIdentity(QuillarksArchive& archive) const {
    archive.Write(motherMoniker);
    archive.Write(fatherMoniker);
    archive.Write(tracked);
    archive.Write(itAgent);
    archive.Write(itIgnored);
    archive.Write(itFootPoint);
}

void Creature::ReadIdentity(QuillarksArchive& archive) {
    archive.Read(motherMoniker);
    archive.Read(fatherMoniker);
    archive.Read(tracked);
    archive.Read(itAgent);
    archive.Read(itIgnored);
    archive.Read(itFootPoint);
}

// The loci come first: the chemistry, which is the last, refers to them and to those of the other faculties.
void Creature::WriteFaculties(QuillarksArchive& archive) const {
    // The invalid locus belongs to the targets as well, since GetLocusAddress hands it out for
    // loci that do not exist and a reference may point to it.
    archive.WriteFloatRefTarget(invalidLocus);
    for (const float& drive : drives) archive.WriteFloatRefTarget(drive);
    archive.WriteFloatRefTarget(constantLocus);
    archive.WriteFloatRefTarget(bodyLocus);
    archive.WriteFloatRefTarget(roomLocus);
    for (const float& locus : floatingLoci) archive.WriteFloatRefTarget(locus);
    // The order of the file, not that of the ids. ReadFaculties has to repeat it exactly.
    for (const int32_t id :
         {Faculty::SensoryId, Faculty::BrainId, Faculty::MotorId, Faculty::LinguisticId, Faculty::ReproductiveId,
          Faculty::ExpressiveId, Faculty::MusicId, Faculty::LifeId, Faculty::BiochemistryId})
        archive.WriteObject(faculties[size_t(id)]);
}

void Creature::ReadFaculties(QuillarksArchive& archive) {
    archive.ReadFloatRefTarget(invalidLocus);
    for (float& drive : drives) archive.ReadFloatRefTarget(drive);
    archive.ReadFloatRefTarget(constantLocus);
    archive.ReadFloatRefTarget(bodyLocus);
    archive.ReadFloatRefTarget(roomLocus);
    for (float& locus : floatingLoci) archive.ReadFloatRefTarget(locus);
    try {
        ReadFaculty<SensoryFaculty>(archive, faculties[Faculty::SensoryId]);
        ReadFaculty<Brain>(archive, faculties[Faculty::BrainId]);
        ReadFaculty<MotorFaculty>(archive, faculties[Faculty::MotorId]);
        ReadFaculty<LinguisticFaculty>(archive, faculties[Faculty::LinguisticId]);
        ReadFaculty<ReproductiveFaculty>(archive, faculties[Faculty::ReproductiveId]);
        ReadFaculty<ExpressiveFaculty>(archive, faculties[Faculty::ExpressiveId]);
        ReadFaculty<MusicFaculty>(archive, faculties[Faculty::MusicId]);
        ReadFaculty<LifeFaculty>(archive, faculties[Faculty::LifeId]);
        ReadFaculty<Biochemistry>(archive, faculties[Faculty::BiochemistryId]);
    } catch (const Catalogue::Err&) {
        // What is missing there is another matter.
        throw;
    } catch (const BasicException& error) {
        ThrowWithLikelyCause(error);
    }

    // Only now are all slots filled. The loop tests none of them, and relinking below already
    // needs the senses, the life and the language.
    for (const auto& faculty : faculties) faculty->AttachToCreature(*this, *this);
    RelinkRememberedAgents();
    // The loaded brain and chemistry are new objects, so they are connected again as in the
    // constructor.
    GetBrain().SetChemicals(GetBiochemistry().GetConcentrations());
}

// A creature that comes from another world knows the others only by name, and they know it so.
void Creature::RelinkRememberedAgents() {
    std::vector<SensoryFaculty::Acquaintance>& acquaintances = GetSensoryFaculty().acquaintances;
    const int32_t age = GetLifeFaculty().GetAgeInTicks();
    const std::vector<AgentHandle>& creatures = GetAgentManager().GetCreatures();
    // The chemistry is the last faculty to be read. A creature that has it has all the others too,
    // while one without it is still being loaded and must not be asked for its senses.
    const auto isOther = [&](const AgentHandle& handle) {
        return handle.IsCreature() && !(handle == selfHandle) &&
               handle.AsCreature().faculties[Faculty::BiochemistryId] != nullptr;
    };

    // Stays true until a handle is found valid in its own right. Those set by name below do not
    // change it, so after a list of names only, the second half still runs.
    bool knowsNobody = true;
    for (SensoryFaculty::Acquaintance& acquaintance : acquaintances) {
        if (acquaintance.agent.IsValid()) {
            // Counted in this creature's own age, from which the acquaintance starts anew.
            acquaintance.since = age;
            knowsNobody = false;
        } else if (knowsNobody && !acquaintance.moniker.empty()) {
            // The pointer has no moniker, so the unique id of the world is the name under which it
            // is remembered. It matches only in a creature that has known the pointer of this very
            // world.
            if (acquaintance.moniker == theWorld->uniqueId) {
                acquaintance.agent = GetAgentManager().GetPointer();
                acquaintance.since = age;
                LearnPointerName();
                continue;
            }
            for (const AgentHandle& creature : creatures) {
                if (!isOther(creature) || creature.AsCreature().GetMoniker() != acquaintance.moniker) continue;
                acquaintance.agent = creature;
                acquaintance.since = age;
            }
        }
    }
    // With a valid handle in the list, the creature was loaded along with its acquaintances, and
    // there is nothing to repair in the memories of others.
    if (!knowsNobody) return;

    const std::string moniker = GetMoniker();
    for (const AgentHandle& creature : creatures) {
        if (!isOther(creature)) continue;
        Creature& other = creature.AsCreature();
        std::vector<SensoryFaculty::Acquaintance>& others = other.GetSensoryFaculty().acquaintances;
        // The other direction: creatures here that remember this moniker without a living agent
        // get the newcomer. If this one is "m1" and another still lists "m1" with a dead handle,
        // that handle now leads here.
        const auto known = std::ranges::find(others, moniker, &SensoryFaculty::Acquaintance::moniker);
        // They keep a friend who lives here: this one is going to be a copy of it.
        if (known == others.end() || known->agent.IsValid()) continue;
        known->agent = selfHandle;
        // The age of the other one, since each memory is counted in the ticks of the creature that
        // holds it.
        known->since = other.GetLifeFaculty().GetAgeInTicks();
    }
}

void Creature::LearnPointerName() {
    const AgentHandle pointer = GetAgentManager().GetPointer();
    // There may be no pointer agent at the time, and then the noun stays as it is.
    if (!pointer.IsPointerAgent()) return;
    LinguisticFaculty& language = GetLinguisticFaculty();
    const int32_t category = SensoryFaculty::GetCategoryOfAgent(pointer);
    if (category < 0 || category >= language.GetWordCount(LinguisticFaculty::Noun)) return;
    // The noun may still be the name from another world, so its strength is taken away before the
    // present name is taught.
    language.GetWord(LinguisticFaculty::Noun, category).strength = 0;
    language.LearnWord(LinguisticFaculty::Noun, category, pointer.AsPointerAgent().name, true);
}
