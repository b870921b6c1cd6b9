#include "tests/script/ScriptTest.h"

#include <sstream>

#include "app/requests/RequestManager.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/DispatchTables.h"
#include "script/language/HandlerRegistry.h"
#include "tests/Support.h"

namespace {

void Command_testnote(ZELKMachine& machine) {
    ScriptTest::notes.push_back(machine.FetchInteger());
}
void Command_testevent(ZELKMachine& machine) {
    ScriptTest::event(machine);
    ScriptTest::notes.push_back(machine.FetchInteger());
}
int32_t IntegerRV_testvalue(ZELKMachine& machine) {
    ScriptTest::event(machine);
    return 1;
}

const RegisterHandlers registration = {
    {"testnote", Command_testnote}, {"testevent", Command_testevent}, {"testvalue", IntegerRV_testvalue}};

void AddWord(TableKind kind, std::string_view name, std::string_view types) {
    const CommandDescription word(int32_t(theZELKDescription.GetTable(kind).size()), name, types, "number",
                                  WordCategory::Debug, "X");
    theZELKDescription.AddTable(kind, {&word, 1});
}

}  // namespace

ScriptTest::ScriptTest() {
    LoadEngineCatalogue();
    AddTestWords();
}

ScriptTest::~ScriptTest() {
    Forget();
}

void ScriptTest::AddTestWords() {
    LoadLanguage();
    if (theZELKDescription.FindByName(CommandTable, "testnote")) return;
    AddWord(CommandTable, "testnote", "i");
    AddWord(CommandTable, "testevent", "i");
    AddWord(IntegerTable, "testvalue", "");
    FillDispatchTables(theZELKDescription);
}

void ScriptTest::Forget() {
    notes.clear();
    event = nullptr;
}

std::unique_ptr<MacroScript> ScriptTest::Compile(const std::string& source) {
    ZELKCompiler compiler;
    std::unique_ptr<MacroScript> script = compiler.Compile(source);
    if (!script) throw std::runtime_error(compiler.DescribeError(source));
    return script;
}

void ScriptTest::Start(ZELKMachine& machine, MacroScript& script) {
    machine.StartScript(script, AgentHandle(), ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
}

std::string ScriptTest::Run(const std::string& source) {
    return RequestManager::CarryOut("execute\n" + source).reply;
}

std::string ScriptTest::RunThrough(const std::string& source) {
    const auto script = Compile(source);
    std::ostringstream output;
    ZELKMachine machine;
    Start(machine, *script);
    machine.SetOutputStream(&output);
    while (!machine.IsStopped()) {
        try {
            machine.UpdateVM(ZELKMachine::NoLimit);
        } catch (const ZELKMachineRunError& error) {
            output << "[" << error.what() << "]";
        }
    }
    return output.str();
}

void ScriptTest::CheckWith(const std::string& start, std::initializer_list<Case> cases) {
    for (const auto& [source, output] : cases) EXPECT_EQ(RunThrough(start + source), output) << source;
}
