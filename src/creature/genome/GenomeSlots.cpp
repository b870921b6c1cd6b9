/*
 * Keeps an agent's list of monikers in step with the genetics files and the creature histories.
 * Load, Clone, Cross and AddTwin share one path: test the index, build a Genome, give it a new
 * moniker, save it, put the moniker in the slot and record the origin. The moniker must come
 * before the saving, because it names the file, and before the record, because it finds the
 * history. New genomes need a world; Clear also works without one.
 */
#include "creature/genome/GenomeSlots.h"

#include <utility>

#include "creature/genome/Genome.h"
#include "creature/genome/Moniker.h"
#include "creature/histories/CreatureHistories.h"
#include "persistence/FilePath.h"
#include "platform/Files.h"
#include "world/World.h"

// In a file of its own, which the world knows from then on.
static void SaveNewGenome(const Genome& genome) {
    // Writing comes first: when it throws, the world has not been told of the file.
    genome.Write(GenomeFilePath(genome.GetMoniker()));
    theWorld->RecordCreatedFile(GetGenomeFile(genome.GetMoniker()));
}

const std::string& GenomeSlots::Get(int32_t index) const {
    static const std::string none;
    // A negative index turns into a huge unsigned one, so one comparison covers both ends.
    return uint32_t(index) < monikers.size() ? monikers[uint32_t(index)] : none;
}

void GenomeSlots::Clear(int32_t index) {
    if (Get(index).empty()) return;
    const std::string moniker = std::exchange(monikers[uint32_t(index)], {});
    if (theWorld) theWorld->MarkFileForAttic(GetGenomeFile(moniker));
}

bool GenomeSlots::Set(int32_t index, const std::string& moniker) {
    if (!IsPossible(index)) return false;
    // Clearing first would mark the file for the attic although the slot goes on using it.
    if (moniker == Get(index)) return true;
    // The caller's text may be one of these very slots, as in Move, and the resize below can move
    // them all.
    const std::string next = moniker;
    Clear(index);
    // Index 5 with two slots makes six; 2 to 4 stay empty.
    if (size_t(index) >= monikers.size()) monikers.resize(size_t(index) + 1);
    monikers[size_t(index)] = next;
    return true;
}

bool GenomeSlots::Move(int32_t index, GenomeSlots& source, int32_t sourceIndex) {
    // Set would find nothing to do here, and the clearing at the end would then lose the genome.
    if (&source == this && index == sourceIndex) return true;
    if (source.Get(sourceIndex).empty()) {
        Clear(index);
        return true;
    }
    if (!Set(index, source.Get(sourceIndex))) return false;
    // Its file goes along: it is still in use.
    source.monikers[size_t(sourceIndex)].clear();
    return true;
}

bool GenomeSlots::Load(int32_t index, const std::string& path, const std::string& fileName) {
    if (!IsPossible(index)) return false;
    // The genes are read under no moniker, since the new one is made with their genus. When the
    // file cannot be read, this throws and the slot keeps what it had.
    Genome genome(path, Genome::NoSex, 0, 0, {});
    genome.SetMoniker(GenerateMoniker({}, {}, genome.GetGenus()));
    SaveNewGenome(genome);
    Set(index, genome.GetMoniker());
    RecordGenomeOrigin(genome, {}, fileName, LifeEvent::Engineered);
    return true;
}

bool GenomeSlots::Clone(int32_t index, const std::string& moniker) {
    const std::string path = GenomeFilePath(moniker);
    // The constructor would throw for a file that is not there; this makes it a plain false.
    if (!IsPossible(index) || !platform::GetFileInfo(path)) return false;
    AddClone(index, Genome(path, Genome::NoSex, 0, 0, moniker));
    return true;
}

void GenomeSlots::AddClone(int32_t index, Genome genome) {
    // Kept for the history, as the next line replaces it. The parents must be forgotten before the
    // saving, or the file would still name them.
    const std::string original = genome.GetMoniker();
    genome.SetMoniker(GenerateMoniker(original, {}, genome.GetGenus()));
    genome.ForgetParents();
    SaveNewGenome(genome);
    Set(index, genome.GetMoniker());
    RecordGenomeOrigin(genome, original, {}, LifeEvent::Cloned);
}

void GenomeSlots::CloneAll() {
    for (int32_t index = 0; index < GetCount(); ++index) {
        // A copy, not a reference: Clone replaces the slot's text, and the old moniker is needed
        // after that.
        const std::string source = Get(index);
        // The last one that had the genome may have left the world long ago, and was copied before.
        World::BringBackFile(GetGenomeFile(source));
        if (!Clone(index, source)) continue;
        // The clone has taken its slot, but the genome is still somebody's.
        theWorld->RecordCreatedFile(GetGenomeFile(source));
        CreatureHistories& histories = theWorld->GetHistories();
        const CreatureHistory& old = histories.GetHistory(source);
        CreatureHistory& history = histories.GetHistory(Get(index));
        // RecordGenomeOrigin fills in neither sex nor variant, so they come from the original's
        // history.
        history.sex = old.sex;
        history.variant = old.variant;
    }
}

bool GenomeSlots::Cross(int32_t index, const GenomeSlots& mother, int32_t motherIndex, const GenomeSlots& father,
                        int32_t fatherIndex, float motherChance, float motherDegree, float fatherChance,
                        float fatherDegree, bool isNatural) {
    if (!IsPossible(index) || mother.Get(motherIndex).empty() || father.Get(fatherIndex).empty()) return false;
    // Sex, age and variant do not matter here, because crossing copies genes without asking
    // whether they are expressed. Both parents are read anew from their files, so the generations
    // that crossing raises vanish with these objects.
    Genome motherGenome(mother, motherIndex, Genome::NoSex, 0, 0);
    Genome fatherGenome(father, fatherIndex, Genome::NoSex, 0, 0);
    Genome child;
    child.Cross(motherGenome, fatherGenome, motherChance, motherDegree, fatherChance, fatherDegree);
    const std::string& motherName = motherGenome.GetMoniker();
    const std::string& fatherName = fatherGenome.GetMoniker();
    child.SetMoniker(GenerateMoniker(motherName, fatherName, child.GetGenus()));
    SaveNewGenome(child);
    Set(index, child.GetMoniker());
    RecordGenomeOrigin(child, motherName, fatherName, isNatural ? LifeEvent::Conceived : LifeEvent::Spliced);
    return true;
}

bool GenomeSlots::AddTwin(int32_t index, int32_t firstIndex, const GenomeSlots& father) {
    const std::string& motherName = Get(0);
    const std::string& fatherName = father.Get(0);
    const std::string path = GenomeFilePath(Get(firstIndex));
    if (!IsPossible(index) || motherName.empty() || fatherName.empty() || !platform::GetFileInfo(path)) return false;
    Genome twin(path, Genome::NoSex, 0, 0, {});
    twin.SetMoniker(GenerateMoniker(motherName, fatherName, twin.GetGenus()));
    SaveNewGenome(twin);
    Set(index, twin.GetMoniker());
    // The mother's moniker is fetched again: Set may have enlarged the list, and the reference
    // taken above would then point to freed memory.
    RecordGenomeOrigin(twin, Get(0), fatherName, LifeEvent::Conceived);
    return true;
}

void RecordGenomeOrigin(const Genome& genome, const std::string& first, const std::string& second, int32_t eventType) {
    CreatureHistories& histories = theWorld->GetHistories();
    const std::string& moniker = genome.GetMoniker();
    CreatureHistory& history = histories.GetHistory(moniker);
    history.genus = genome.GetGenus();
    history.pointMutations = genome.GetPointMutations();
    history.crossoverPoints = genome.GetCrossoverPoints();
    history.AddEvent(eventType, first, second);
    if (eventType == LifeEvent::Cloned) histories.GetHistory(first).AddEvent(LifeEvent::CloneSource, moniker);
    // For a conception the first text is the mother and the second the father; each one's history
    // names the child and the other parent. A spliced child leaves no event with its parents.
    if (eventType == LifeEvent::Conceived) {
        histories.GetHistory(first).AddEvent(LifeEvent::BecamePregnant, moniker, second);
        histories.GetHistory(second).AddEvent(LifeEvent::Impregnated, moniker, first);
    }
}
