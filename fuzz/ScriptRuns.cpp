/*
 * Runs scripts in a real world, and machines that are restored from bytes. PrepareWorld fills the
 * language tables and makes the global world once; the words for generated scripts are picked from
 * those tables, so it has to come first. RunScript compiles its input and runs it for an agent,
 * while RunMachine fills a machine from the payload of an archive. Both end in RunOn, which limits
 * updates and errors. The current directory belongs to the whole process, so nothing else may
 * change it while a Playground lives.
 */
#include <filesystem>
#include <functional>
#include <sstream>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "fuzz/Fuzzer.h"
#include "persistence/DirectoryManager.h"
#include "persistence/QuillarksArchive.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/DispatchTables.h"
#include "script/language/HandlerRegistry.h"
#include "script/language/LanguageAssembly.h"
#include "script/machine/ResponseStream.h"
#include "script/machine/ZELKMachine.h"
#include "tests/script/SourceWriter.h"
#include "world/World.h"

// Scripts that run, whatever they say, and machines that are read back in the middle of one.

namespace {

// Scripts may write and delete files: they get a folder for it.
class Playground {
  public:
    // Both paths are relative, and the destructor gets back by one step up. A second Playground
    // inside a living one would make a folder within the folder.
    Playground() {
        std::filesystem::create_directories("fuzz-playground");
        std::filesystem::current_path("fuzz-playground");
    }
    ~Playground() { std::filesystem::current_path(".."); }
};

void PrepareWorld() {
    if (theWorld) return;
    Catalogue messages;
    messages.AddDir("games/meadow/catalogue", "en");
    theCatalogue.Swap(messages);
    RegisterLanguageTables(theZELKDescription, {});
    FillDispatchTables(theZELKDescription);

    // Lasts to the end of the function, so the configuration and the world are set up inside the
    // playground. The catalogue above has to be read before this, because its path starts from the
    // original folder.
    const Playground playground;
    MachineConfig().Load(std::filesystem::current_path() / "machine.cfg");
    UserConfig().Load(std::filesystem::current_path() / "user.cfg");
    // Set before DirectoryManager reads the configuration, or it would work without these two
    // values.
    MachineConfig().Set("Main Directory", ".");
    UserConfig().Set("SplitDirectory", "0");
    DirectoryManager::ReadFromConfigurationFiles();
    theWorld = std::make_unique<World>();
}

// The words that have a function: others end in the same error, whatever stands behind them. Without INST, which lets
// an endless loop take a million steps.
const ZELKDescription& GetCarriedOutWords() {
    static const ZELKDescription words = [] {
        ZELKDescription language;
        const auto select = [](const ZELKDescription::Table& table) {
            std::vector<CommandDescription> selected;
            for (const CommandDescription& word : table) {
                const CommandHandlers handlers = HandlerRegistry::Find(TableKind(word.GetKind()), word.GetFullName());
                // Equal to an empty CommandHandlers means that nothing is registered under the
                // full name of the word.
                if (handlers == CommandHandlers() || word.name == "INST") continue;
                selected.push_back(word);
                // Ids are given anew, so that each one is the index of its word in the shortened
                // table: if the words 0, 2 and 5 are kept, they get 0, 1 and 2.
                selected.back().id = int32_t(selected.size()) - 1;
            }
            return selected;
        };
        for (int32_t kind = 0; kind < TableKindCount; ++kind)
            language.AddTable(kind, select(theZELKDescription.GetTable(kind)));
        for (int32_t kind = 0; kind < TableKindCount; ++kind)
            for (const CommandDescription& word : theZELKDescription.GetTable(kind)) {
                // An index of 0 marks a word without subcommands. For the others the same
                // selection applies, and a table that ends up empty is not added.
                if (word.subTableIndex == 0) continue;
                const auto subcommands = select(theZELKDescription.GetTable(word.subTableIndex));
                if (!subcommands.empty()) language.AddSubcommandTable(TableKind(kind), word.name, subcommands);
            }
        return language;
    }();
    return words;
}

// Goes on behind errors, as the scripts of agents do when the user ignores them.
void RunOn(ZELKMachine& machine) {
    const Playground playground;
    constexpr int32_t mostErrors = 30;
    constexpr int32_t steps = 100;
    std::string memory(1 << 16, '\0');
    ResponseStream output(memory);
    machine.SetOutputStream(&output);
    // An error does not count as an update, so each has its own limit. UpdateVM is called at most
    // 34 times: after 4 updates the 30th error ends the loop, and after 29 errors the 5th update
    // does.
    for (int32_t updates = 0, errors = 0; updates < 5 && errors < mostErrors && !machine.IsStopped();) try {
            machine.UpdateVM(steps);
            ++updates;
        } catch (const ZELKMachineRunError&) {
            ++errors;
        }
    // The stream and its memory end with this function, so the machine must not keep the pointer.
    machine.SetOutputStream(nullptr);
}

std::vector<std::string> MakeScripts() {
    PrepareWorld();
    SourceWriter writer(GetCarriedOutWords(), 7);
    // These three are written by hand. The loop below fills the list up to 2000 and calls
    // WriteScript with 4 for the first one, then with numbers that go round from 1 to 20.
    std::vector<std::string> scripts = {
        "reps 3 addv va00 1 repe outv va00",
        "setm va00 {1 \"b\" {2.5 null}} setv elem va00 0 7 elst va01 va02 va00 outm va01 next",
        "sets game \"x\" \"outv 7\" outs zelk 1 1 va00 va01 game \"x\" 0 1 va02",
    };
    while (scripts.size() < 2000) scripts.push_back(writer.WriteScript(1 + scripts.size() % 20));
    return scripts;
}

// Of an agent, which the script may end.
void RunSource(const std::string& source) {
    const auto script = ZELKCompiler().Compile(source);
    if (!script) return;
    AgentManager& agents = GetAgentManager();
    // An agent holds a handle to itself from its constructor on, so nobody deletes it directly.
    // This second handle keeps it valid even when the script ends it.
    const AgentHandle owner = (new Agent)->GetSelfHandle();
    agents.RegisterAgent(owner);
    ZELKMachine machine;
    machine.StartScript(*script, owner, ZELKVar(owner), ZELKVar(3), ZELKVar("p2"));
    RunOn(machine);
    // The script stops while its owner is still there. Only then do the agents go, so that the
    // next input does not meet them.
    machine.StopScript();
    agents.KillAllAgents();
    agents.FlushRemovals();
}

void RunScript(const std::string& input) {
    PrepareWorld();
    RunSource(input);
    // Damaged text seldom compiles: it is also the seed of one that does.
    RunSource(SourceWriter(GetCarriedOutWords(), unsigned(std::hash<std::string>()(input))).WriteScript(20));
}

// Writes the machine into an archive and reads that back byte by byte; the exception at the end of
// the data is the way out of the endless loop. RunMachine goes the opposite way and wraps such
// bytes in an archive again.
std::string Write(const ZELKMachine& machine) {
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    machine.Write(writer);
    writer.Close();
    // Without its compression, so that damage reaches the machine.
    QuillarksArchive reader(stream);
    std::string payload;
    try {
        for (;;) payload.push_back(reader.Get<char>());
    } catch (const QuillarksArchive::Exception&) {
    }
    return payload;
}

std::vector<std::string> MakeMachines() {
    std::vector<std::string> saved;
    for (const std::string& source : MakeScripts()) {
        // Without all words, the writer cannot tell each time how a word is understood.
        const auto script = ZELKCompiler().Compile(source);
        if (!script) continue;
        ZELKMachine machine;
        machine.StartScript(*script, AgentHandle(), ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
        // At most five single steps. Unlike in RunOn, a step that fails counts as well, because
        // the increment also follows the catch. Machines that have stopped are left out, so each
        // saved one still has something to run.
        for (int32_t i = 0; i < 5 && !machine.IsStopped(); ++i) try {
                machine.UpdateVM(1);
            } catch (const ZELKMachineRunError&) {
            }
        if (!machine.IsStopped()) saved.push_back(Write(machine));
        if (saved.size() == 200) break;
    }
    return saved;
}

void RunMachine(const std::string& payload) {
    PrepareWorld();
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    writer.WriteBytes(payload.data(), payload.size());
    writer.Close();
    ZELKMachine machine;
    try {
        QuillarksArchive reader(stream);
        machine.Read(reader);
    } catch (const BasicException&) {
    }
    // Also reached when reading has failed: the machine then runs with whatever it had taken in
    // before the exception.
    RunOn(machine);
}

const FuzzTarget scriptTarget("scripts", MakeScripts, RunScript);
const FuzzTarget machineTarget("machines", MakeMachines, RunMachine);

}  // namespace
