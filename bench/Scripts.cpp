/*
 * Times what a world does with its scripts: compiling them, installing them from text, loading
 * them from an archive and looking one up. The benchmarks share one source text, and a running
 * number gives each copy its own classifier. Each benchmark registers the language tables before
 * it compiles anything.
 */
#include <benchmark/benchmark.h>

#include <sstream>

#include "persistence/QuillarksArchive.h"
#include "script/compiler/MacroScript.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/LanguageAssembly.h"
#include "script/scriptorium/ScriptFileReader.h"
#include "script/scriptorium/Scriptorium.h"

// A world with many scripts: 5,000 of 40 lines each.

namespace {

constexpr int ScriptCount = 5000;

// The line breaks at both ends matter to InstallWorld, which puts the classifier right before this
// text and "endm" right after it.
constexpr const char* source = R"(
inst
setv va00 rand 0 3
doif va00 eq 0 and posx gt 1000
    mesg wrt+ targ 12 va00 0 25
elif ov07 > 5
    sets va01 "some text"
else
    addv ov07 1
endi
enum 2 13 1000
    doif targ ne ownr
        seta ov10 targ
        velo 0 -4.5
    endi
next
targ ownr
anim [0 1 2 3 4 255]
reps 3
    setv va02 ov05
    gsub show
repe
setv game "counter" 17
snde "ting"
tick 20
new: simp 2 13 1001 "ball" 4 0 500
attr 195
elas 60
mvto va03 posy
loop
    subv va00 1
untl va00 <= 0
setv va05 disq ownr
pose 3
over
slow
stop
subr show
    outv va02
    outs vtos va02
retn
)";

void PrepareLanguage() {
    if (theZELKDescription.GetTables().empty()) RegisterLanguageTables(theZELKDescription, {});
}

// Splits the number so that no two scripts share a classifier: 1234 becomes {2, 13, 34, 9}.
// Numbers up to 4999 give 1 to 50 in the second place and 0 to 99 in the third; the event is
// always 9.
std::unique_ptr<MacroScript> CompileNumber(int32_t number) {
    std::unique_ptr<MacroScript> script = ZELKCompiler().Compile(source);
    script->SetClassifier({2, 1 + number / 100, number % 100, 9});
    return script;
}

void FillScriptorium(Scriptorium& scripts) {
    for (int32_t i = 0; i < ScriptCount; ++i) {
        // A named variable, because InstallScript is given the pointer itself and not a temporary.
        auto script = CompileNumber(i);
        scripts.InstallScript(script);
    }
}

}  // namespace

static void CompileWorld(benchmark::State& state) {
    PrepareLanguage();
    for (auto _ : state)
        for (int32_t i = 0; i < ScriptCount; ++i) benchmark::DoNotOptimize(CompileNumber(i));
}
BENCHMARK(CompileWorld)->Unit(benchmark::kMillisecond);

// From bootstrap files.
static void InstallWorld(benchmark::State& state) {
    PrepareLanguage();
    std::string text;
    // The same numbering as in CompileNumber: script 1234 starts with "scrp 2 13 34 9".
    for (int32_t i = 0; i < ScriptCount; ++i)
        text += "scrp 2 " + std::to_string(1 + i / 100) + " " + std::to_string(i % 100) + " 9" + source + "endm\n";
    for (auto _ : state) {
        // A new one in each round, so that no script meets one already installed under its
        // classifier. Its destruction is timed as well.
        Scriptorium scripts;
        std::istringstream input(text);
        ZELKCompiler compiler;
        // The loop keeps the whole result of ReadScriptFile alive until it ends, so event stays
        // valid in the body.
        for (const EventScript& event : ReadScriptFile(input).eventScripts) {
            auto script = compiler.Compile(event.source);
            script->SetClassifier(event.classifier);
            scripts.InstallScript(script);
        }
    }
}
BENCHMARK(InstallWorld)->Unit(benchmark::kMillisecond);

// From a saved world.
static void LoadWorldScripts(benchmark::State& state) {
    PrepareLanguage();
    std::ostringstream stored;
    {
        // The block ends the life of the first scriptorium and of the writing archive before the
        // rounds begin. The text in stored is all that remains.
        Scriptorium scripts;
        FillScriptorium(scripts);
        QuillarksArchive archive(stored, QuillarksArchive::CurrentVersion);
        archive.WriteObject(&scripts);
        // Closed before stored is read, so that the archive is finished by then.
        archive.Close();
    }
    for (auto _ : state) {
        // str() returns a copy, so each round also pays for copying the saved text.
        std::istringstream input(stored.str());
        QuillarksArchive archive(input);
        std::unique_ptr<Scriptorium> scripts;
        archive.ReadObject(scripts);
    }
}
BENCHMARK(LoadWorldScripts)->Unit(benchmark::kMillisecond);

// For an event of an agent that has no script for it.
static void FindNoScript(benchmark::State& state) {
    PrepareLanguage();
    Scriptorium scripts;
    FillScriptorium(scripts);
    int32_t species = 0;
    // Scripts for {2, 7, 0 to 99} exist, but for event 9 alone. The search for event 10 therefore
    // matches in the first three numbers and fails at the last.
    for (auto _ : state) benchmark::DoNotOptimize(scripts.FindScript({2, 7, ++species % 100, 10}));
}
BENCHMARK(FindNoScript);
