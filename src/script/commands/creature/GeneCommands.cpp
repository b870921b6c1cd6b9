/*
 * Gives scripts their commands on the genomes that agents hold in numbered slots: crossing,
 * moving, clearing, cloning and loading them, and finding a moniker by slot or an agent by
 * moniker. A command first reads its operands from the machine, in the order in which the script
 * gives them, then checks them and only then has GenomeSlots do the work. Where GenomeSlots
 * reports failure, the script gets a run error. Loading first gathers the genetics files that fit
 * a name and draws one of them.
 */
#include <strings.h>

#include <algorithm>
#include <string>
#include <vector>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/FileNames.h"
#include "common/Random.h"
#include "creature/genome/GenomeSlots.h"
#include "persistence/FilePath.h"
#include "script/commands/Handlers.h"

// Slots count from 1 here: the first one is a creature's own genome, which it never gives away.
namespace {

// An agent followed by a slot number, read in that order by the constructor, so the order in which
// a command declares its operands is the order in the script. Checking is a separate step, so that
// a command can read all its operands before one of them is refused.
struct SlotOperand {
    explicit SlotOperand(ZELKMachine& machine) : agent(machine.FetchAgent()) { slot = machine.FetchInteger(); }
    void Check(int32_t lowest = 1) const {
        if (slot < lowest) ThrowRunError(RunError::NoGenome);
    }
    GenomeSlots& GetSlots() const { return agent.AsAgent().GetGenomeSlots(); }

    AgentHandle agent;
    int32_t slot;
};

void CheckDone(bool isDone) {
    if (!isDone) ThrowRunError(RunError::NoGenome);
}

void Command_GENE_CROS(ZELKMachine& machine) {
    const SlotOperand child(machine);
    const SlotOperand mother(machine);
    const SlotOperand father(machine);
    // Chance and degree of the mother, then of the father.
    int32_t mutations[4];
    for (int32_t& mutation : mutations) mutation = machine.FetchInteger();
    // Only the child's slot has to be 1 or more. A parent's may be 0, since its own genome is read
    // here and stays where it is.
    child.Check();
    for (const int32_t mutation : mutations)
        if (mutation < 0 || mutation > 255) ThrowRunError(RunError::BadMutation);

    // Turns 0 to 255 into 0 to 1, so 51 becomes 0.2. The range was checked above.
    const auto getShare = [&](int32_t place) { return float(mutations[place]) / 255.0f; };
    GenomeSlots& slots = child.GetSlots();
    const GenomeSlots& motherSlots = mother.GetSlots();
    const GenomeSlots& fatherSlots = father.GetSlots();
    CheckDone(slots.Cross(child.slot, motherSlots, mother.slot, fatherSlots, father.slot, getShare(0), getShare(1),
                          getShare(2), getShare(3), false));
}

void Command_GENE_MOVE(ZELKMachine& machine) {
    const SlotOperand to(machine);
    const SlotOperand from(machine);
    // Slot 0 is refused on both sides, so a creature's own genome can neither be overwritten nor
    // moved out.
    to.Check();
    from.Check();
    GenomeSlots& source = from.GetSlots();
    CheckDone(to.GetSlots().Move(to.slot, source, from.slot));
}

void Command_GENE_KILL(ZELKMachine& machine) {
    const SlotOperand genome(machine);
    genome.Check();
    genome.GetSlots().Clear(genome.slot);
}

void Command_GENE_CLON(ZELKMachine& machine) {
    const SlotOperand to(machine);
    const SlotOperand from(machine);
    to.Check();
    // 0 is allowed here, unlike in GENE MOVE: a clone leaves its source in place, so it may be
    // made of a creature's own genome.
    from.Check(0);
    const std::string& moniker = from.GetSlots().Get(from.slot);
    CheckDone(to.GetSlots().Clone(to.slot, moniker));
}

// Those of the world count only when the game has none.
std::vector<std::string> FindGeneticsFiles(const std::string& name) {
    std::vector<std::string> files;
    // Any other name finds nothing, and GENE LOAD then reports it like a missing file.
    if (!IsPlainName(name)) return files;
    const std::string pattern = name + ".gen";
    for (int32_t entry = 0; entry < DirectoryManager::GetDirectoryCount(GeneticsDirectory); ++entry)
        ListFilesInDirectory(DirectoryManager::GetDirectory(GeneticsDirectory, entry, false), files, pattern);
    // A file of the user hides the installed one: together they are one choice.
    std::vector<std::string> ofUser;
    if (const std::string directory = DirectoryManager::GetUserDirectory(GeneticsDirectory); !directory.empty())
        ListFilesInDirectory(directory, ofUser, pattern);
    // Names are compared without regard to case. With a.gen and b.gen installed and A.GEN of the
    // user, b.gen and A.GEN remain, and each has the same chance in the draw.
    std::erase_if(files, [&](const std::string& file) {
        return std::ranges::any_of(ofUser,
                                   [&](const std::string& own) { return strcasecmp(own.c_str(), file.c_str()) == 0; });
    });
    files.insert(files.end(), ofUser.begin(), ofUser.end());
    std::string ofWorld;
    if (files.empty() && DirectoryManager::GetWorldDirectoryVersion(GeneticsDirectory, ofWorld, false))
        ListFilesInDirectory(ofWorld, files, pattern);
    return files;
}

void Command_GENE_LOAD(ZELKMachine& machine) {
    const SlotOperand genome(machine);
    const std::string name = machine.FetchString();
    genome.Check();
    GenomeSlots& slots = genome.GetSlots();
    const std::vector<std::string> files = FindGeneticsFiles(name);
    if (files.empty()) ThrowRunError(RunError::NoGeneticsFile, name);
    // The list must not be empty, which was checked above. Of a 32-bit draw the first shift leaves
    // 15 bits, so the index stays below the size: with 3 files the highest draw gives 32767 * 3 >>
    // 15, which is 2.
    const std::string& file = files[((NextRandom() >> 17) * files.size()) >> 15];
    const FilePath path(file, GeneticsDirectory);
    // From here on the error names the file that was drawn, not the name that the script asked
    // for.
    if (!path.Exists() || !slots.Load(genome.slot, path.GetFullPath(), file))
        ThrowRunError(RunError::NoGeneticsFile, file);
}

void StringRV_GTOS(ZELKMachine& machine, std::string& moniker) {
    const auto target = GetTarget(machine);
    moniker = target->GetGenomeSlots().Get(machine.FetchInteger());
}

AgentHandle AgentRV_MTOC(ZELKMachine& machine) {
    return GetAgentManager().FindCreatureByMoniker(machine.FetchString());
}

AgentHandle AgentRV_MTOA(ZELKMachine& machine) {
    return GetAgentManager().FindAgentByMoniker(machine.FetchString());
}

// Constructing this object hands the table over. The functions above are local to this file, so
// one without an entry here is out of reach for scripts.
const RegisterHandlers registration = {
    {"GENE CROS", Command_GENE_CROS}, {"GENE MOVE", Command_GENE_MOVE}, {"GENE KILL", Command_GENE_KILL},
    {"GENE LOAD", Command_GENE_LOAD}, {"GENE CLON", Command_GENE_CLON}, {"GTOS", StringRV_GTOS},
    {"MTOC", AgentRV_MTOC},           {"MTOA", AgentRV_MTOA},
};

}  // namespace
