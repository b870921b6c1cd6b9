#include <benchmark/benchmark.h>

#include "script/language/LanguageAssembly.h"
#include "script/language/ZELKDescription.h"

// What the compiler does for each word of a script where any value may stand: it asks one table after the other.
static void LookUpWord(benchmark::State& state) {
    ZELKDescription language;
    RegisterLanguageTables(language, {});
    const std::string_view words[] = {"va00", "ownr", "posx", "fmly", "vtos", "game", "rand", "nope"};
    size_t next = 0;
    for (auto _ : state) {
        const std::string_view word = words[next++ % std::size(words)];
        for (const int32_t table : {FloatTable, IntegerTable, StringTable, AgentTable, VariableTable})
            if (const CommandDescription* const found = language.FindByName(table, word)) {
                int32_t id = found->id;
                benchmark::DoNotOptimize(id);
                break;
            }
    }
}
BENCHMARK(LookUpWord);
