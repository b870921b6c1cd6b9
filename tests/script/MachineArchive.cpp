/*
 * Writes machines into an archive in memory, reads them back and lets them run on. Real machines
 * show that place, variables, lock and waiting command survive. StoredMachine writes the same
 * layout with freely chosen content, and so provides old versions and damaged data. Reload is the
 * way for both, and the notes of the test scripts tell what a loaded machine has done.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "tests/agents/Pebble.h"
#include "tests/script/ScriptTest.h"

using testing::ElementsAre;

namespace {

// A machine as an archive holds it, with whatever content.
class StoredMachine : public PersistentObject {
  public:
    explicit StoredMachine(const MacroScript* script) : script(script) {}

    // The archive creates objects by this name, so the reader makes a real ZELKMachine of what is
    // written here.
    const char* GetClassName() const override { return "ZELKMachine"; }
    // The order and the types must be those in which ZELKMachine reads its fields. If the two
    // differ, everything behind the difference is read wrongly.
    bool Write(QuillarksArchive& archive) const override {
        archive.Write(place);
        archive.Write(lastPlace);
        archive.Write(state);
        archive.Write(false);
        for (int i = 0; i < 2; ++i) archive.WriteObject(nullptr);
        // Until AnySender the sender was stored as an agent object, from then on as a variable
        // with any value.
        if (archive.GetVersion() < Since::AnySender)
            archive.WriteObject(&sender);
        else
            archive.Write(ZELKVar(7));
        for (int i = 0; i < 2; ++i) archive.WriteObject(nullptr);
        archive.Write(int32_t(2));
        for (int i = 0; i < 2; ++i) archive.Write(ZELKVar(i));
        archive.WriteObject(script);
        archive.Write(stack);
        archive.WriteCount(0);
        if (archive.GetVersion() >= Since::StringStacks) archive.Write(std::vector<std::string>{"text"});
        // The count stands before the variables, so a test can store fewer or more than the 100 of
        // a machine.
        archive.WriteCount(variableCount);
        for (size_t i = 0; i < variableCount; ++i) archive.Write(ZELKVar(int32_t(i)));
        archive.WriteString(command);
        return true;
    }

    int32_t place = 0;
    int32_t lastPlace = 0;
    // 0 is a stopped machine, 1 a running one and 2 one that waits in a command. The name of that
    // command follows at the end and matters for state 2.
    int32_t state = 1;
    std::vector<int32_t> stack;
    size_t variableCount = 100;
    std::string_view command = "DOIF";

  private:
    const MacroScript* script;
    Pebble sender;
};

// The version is given to the writer alone; the reader has to learn it from the stream. Closing
// the writer completes the data before the reader starts on the same stream. The caller owns the
// loaded machine.
std::unique_ptr<ZELKMachine> Reload(const PersistentObject& machine,
                                    int32_t version = QuillarksArchive::CurrentVersion) {
    std::stringstream file;
    QuillarksArchive writer(file, version);
    writer.WriteObject(&machine);
    writer.Close();
    QuillarksArchive reader(file);
    std::unique_ptr<ZELKMachine> loaded;
    reader.ReadObject(loaded);
    return loaded;
}

class MachineArchive : public ScriptTest {};

}  // namespace

TEST_F(MachineArchive, GoesOnWhereTheScriptWas) {
    const auto script = Compile("reps 3 testnote va00 addv va00 1 repe testnote _p1_ lock testnote 9");
    ZELKMachine machine;
    machine.StartScript(*script, AgentHandle(), ZELKVar("sender"), ZELKVar(77), ZELKVar());
    // Six steps end within the second round, after its ADDV: REPS, testnote, ADDV, REPE, testnote,
    // ADDV. Place, loop count and va00 must all be restored for the third round to note 2.
    machine.UpdateVM(6);
    const auto loaded = Reload(machine);
    // Saving does not stop the original, which still holds the script.
    EXPECT_TRUE(script->IsInUse());
    notes.clear();
    loaded->UpdateVM(5);
    // FROM is checked before the script ends, because stopping clears it.
    EXPECT_EQ(loaded->from.GetString(), "sender");
    loaded->UpdateVM(2);
    EXPECT_TRUE(loaded->locked);
    // A loaded machine can be saved again with its lock, and further below also as a stopped one.
    EXPECT_TRUE(Reload(*loaded)->locked);
    loaded->UpdateVM(5);
    EXPECT_THAT(notes, ElementsAre(2, 77, 9));
    EXPECT_TRUE(loaded->IsStopped());
    EXPECT_TRUE(Reload(*loaded)->IsStopped());
}

TEST_F(MachineArchive, FindsAWaitingCommandByItsName) {
    const auto script = Compile("wait 3 testnote 1");
    ZELKMachine machine;
    Start(machine, *script);
    machine.UpdateVM(5);

    // In another edition the command has another number.
    ZELKMachine::DispatchTables& tables = ZELKMachine::dispatch;
    // The tables are static and shared by all machines, so the old ones must be put back before
    // the next test.
    const ZELKMachine::DispatchTables oldTables = tables;
    const auto wait = std::find(tables.commandNames.begin(), tables.commandNames.end(), "WAIT");
    auto& function = tables.commands[size_t(wait - tables.commandNames.begin())];
    tables.commandNames.push_back("WAIT");
    tables.commands.push_back(function);
    function = nullptr;
    const auto loaded = Reload(machine);
    // WAIT 3 blocks in three updates. One was spent before saving and two follow here; the next
    // goes on to testnote. The count comes from the archive and does not start again.
    loaded->UpdateVM(5);
    loaded->UpdateVM(5);
    EXPECT_TRUE(loaded->IsBlocking());
    loaded->UpdateVM(5);
    EXPECT_THAT(notes, ElementsAre(1));
    tables = oldTables;
}

TEST_F(MachineArchive, ReadsOldVersions) {
    const auto script = Compile("testnote 1");
    const StoredMachine stored(script.get());
    // Each change of the format is tried with the version just before it and the first one that
    // has it.
    EXPECT_TRUE(Reload(stored, Since::AnySender - 1)->from.IsAgent());
    EXPECT_EQ(Reload(stored, Since::AnySender)->from.GetInteger(), 7);
    EXPECT_TRUE(Reload(stored, Since::StringStacks - 1)->stringStack.empty());
    EXPECT_THAT(Reload(stored, Since::StringStacks)->stringStack, ElementsAre("text"));
    // The variables lie behind the stack of strings, so a right value in the last one shows that
    // the reader has kept in step.
    EXPECT_EQ(Reload(stored, Since::StringStacks)->localVariables[99].GetInteger(), 99);
}

TEST_F(MachineArchive, StopsAScriptThatCannotGoOn) {
    const auto script = Compile("testnote 1 retn");
    // Stores a machine with one thing changed and tells how the loaded one ends: "stopped" without
    // a script, "failed" if an error came while it keeps its script, "running" if three updates
    // have passed without either.
    const auto load = [&](auto damage) {
        StoredMachine stored(script.get());
        damage(stored);
        notes.clear();
        const auto machine = Reload(stored);
        try {
            for (int i = 0; i < 3; ++i) machine->UpdateVM(5);
        } catch (const ZELKMachineRunError&) {
            return machine->IsStopped() ? "stopped" : "failed";
        }
        return machine->IsStopped() ? "stopped" : "running";
    };
    // Places before the code, behind it and at the ends of the number range. The machine must
    // check them without overflowing.
    for (const int32_t place : {-1, -2, 14, 1000, 0x7FFFFFFE, int32_t(0x80000000)})
        EXPECT_STREQ(load([&](StoredMachine& machine) { machine.place = place; }), "stopped") << place;
    // As a command leaves it that has failed: the next one is RETN.
    for (const int32_t place : {1, 2, 7}) {
        EXPECT_STREQ(load([&](StoredMachine& machine) { machine.place = place; }), "failed") << place;
        EXPECT_THAT(notes, testing::IsEmpty());
    }
    // An unknown state counts as running: testnote 1 leaves its note, and then RETN fails for lack
    // of a place to return to.
    EXPECT_STREQ(load([](StoredMachine& machine) { machine.state = 5; }), "failed");
    EXPECT_THAT(notes, ElementsAre(1));
    EXPECT_STREQ(load([](StoredMachine& machine) { machine.state = 0; }), "stopped");
    EXPECT_THAT(notes, testing::IsEmpty());
    // No command has this name, so there is nothing to go on with.
    EXPECT_STREQ(load([](StoredMachine& machine) {
                     machine.state = 2;
                     machine.command = "GONE";
                 }),
                 "stopped");
    // A command that waits, and fails.
    for (const int32_t place : {-1, 7, 1000, 0x7FFFFFFF, int32_t(0x80000000)})
        EXPECT_STREQ(load([&](StoredMachine& machine) {
                         machine.lastPlace = place;
                         machine.state = 2;
                         machine.command = "WAIT";
                     }),
                     "failed")
            << place;
    // Commands that never wait would take the next ones for their operands.
    for (const char* const command : {"DOIF", "SETV", "ELST", "OUTS", "DBG:"})
        EXPECT_STREQ(load([&](StoredMachine& machine) {
                         machine.state = 2;
                         machine.command = command;
                     }),
                     "failed")
            << command;
    // RETN takes its target from the stack. Such a place must be refused before the script
    // continues there.
    for (const int32_t place : {3, -7, 100000})
        EXPECT_STREQ(load([&](StoredMachine& machine) { machine.stack = {place}; }), "failed") << place;
    // More variables than a machine has are refused while reading. Fewer are accepted, and the
    // "failed" below is just the usual error of RETN.
    EXPECT_THROW(load([](StoredMachine& machine) { machine.variableCount = 101; }), QuillarksArchive::Exception);
    EXPECT_STREQ(load([](StoredMachine& machine) { machine.variableCount = 5; }), "failed");

    EXPECT_TRUE(Reload(StoredMachine(nullptr))->IsStopped());
}

// Scripts that came with an agent belong to nobody else.
TEST_F(MachineArchive, OwnsAScriptThatNobodyElseOwns) {
    const auto script = Compile("testnote 1 testnote 2");
    ZELKMachine machine;
    Start(machine, *script);
    const auto first = Reload(machine);
    // Loading makes a script of its own for the machine, and saving that machine again makes
    // another. So the second goes on unharmed after the first has ended its script.
    EXPECT_NE(first->GetScript(), script.get());
    const auto second = Reload(*first);
    first->UpdateVM(5);
    EXPECT_TRUE(first->IsStopped());
    second->UpdateVM(1);
    EXPECT_THAT(notes, ElementsAre(1, 2, 1));
}

// The leak detector tells whether the half-read script stays behind.
TEST_F(MachineArchive, RefusesAScriptWithoutSource) {
    const MacroScript script;
    EXPECT_THROW(Reload(StoredMachine(&script)), BasicException);
}
