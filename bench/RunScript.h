/*
 * Compiles script text and runs it on a script machine under the benchmark library. RunToEnd
 * compiles once, outside the timed loop, and then starts the same script on the same machine in
 * every round until it stops. Compile and Start also serve benchmarks that drive the machine
 * themselves.
 */
#pragma once

#include <benchmark/benchmark.h>

#include <memory>
#include <stdexcept>
#include <string>

#include "script/compiler/ZELKCompiler.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/machine/ZELKMachine.h"

inline std::unique_ptr<MacroScript> Compile(const std::string& source) {
    // The description is shared by the whole process, so the tables are registered only while it
    // has none.
    if (theZELKDescription.GetTables().empty()) {
        RegisterLanguageTables(theZELKDescription, {});
        FillDispatchTables(theZELKDescription);
    }
    ZELKCompiler compiler;
    std::unique_ptr<MacroScript> script = compiler.Compile(source);
    // Callers use the result without a check, so a script that does not compile ends in an
    // exception with the compiler's description.
    if (!script) throw std::runtime_error(compiler.DescribeError(source));
    return script;
}

inline void Start(ZELKMachine& machine, MacroScript& script) {
    machine.StartScript(script, AgentHandle(), ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
}

// steps is what one run counts as in items; it does not limit the run.
inline void RunToEnd(benchmark::State& state, const std::string& source, int64_t steps) {
    const std::unique_ptr<MacroScript> script = Compile(source);
    ZELKMachine machine;
    for (auto _ : state) {
        Start(machine, *script);
        // In pieces: a script that runs for so long in one update is taken for a frozen one.
        while (!machine.IsStopped()) machine.UpdateVM(500'000);
    }
    state.SetItemsProcessed(state.iterations() * steps);
}
