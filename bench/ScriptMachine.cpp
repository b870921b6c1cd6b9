#include <vector>

#include "bench/RunScript.h"
#ifdef LANTERN_LUA
#include <lua.hpp>
#endif

namespace {

// These two belong together: the same number of rounds that add 1. Ours may take twice the time of the other.
void CountToTenMillion(benchmark::State& state) {
    RunToEnd(state, "reps 10000000 addv va00 1 repe", 20'000'000);
}
BENCHMARK(CountToTenMillion)->Unit(benchmark::kMillisecond);

#ifdef LANTERN_LUA
void CountToTenMillionInLua(benchmark::State& state) {
    const std::unique_ptr<lua_State, void (*)(lua_State*)> lua(luaL_newstate(), lua_close);
    luaL_loadstring(lua.get(),
                    "local n, a, i = 10000000, 0, 0\n"
                    "while i < n do a = a + 1; i = i + 1 end");
    for (auto _ : state) {
        lua_pushvalue(lua.get(), -1);
        lua_call(lua.get(), 0, 0);
    }
    state.SetItemsProcessed(state.iterations() * 20'000'000);
}
BENCHMARK(CountToTenMillionInLua)->Unit(benchmark::kMillisecond);
#endif

// The same with a condition.
void CountUntilTenMillion(benchmark::State& state) {
    RunToEnd(state, "loop addv va00 1 untl va00 >= 10000000", 20'000'000);
}
BENCHMARK(CountUntilTenMillion)->Unit(benchmark::kMillisecond);

// Conditions, several variables, texts.
void RunUsualCommands(benchmark::State& state) {
    RunToEnd(
        state,
        "reps 1000 setv va01 va00 modv va01 7 doif va01 eq 3 and va00 gt 10 addv va02 2.5 else sets va03 \"abc\" endi "
        "addv va00 1 repe",
        7'000);
}
BENCHMARK(RunUsualCommands)->Unit(benchmark::kMicrosecond);

// A tick of many agents: each machine has a few steps, and none is in the cache for long.
void UpdateManyMachines(benchmark::State& state) {
    const std::unique_ptr<MacroScript> script = Compile("loop addv va00 1 addv va01 2 ever");
    std::vector<ZELKMachine> machines(size_t(state.range(0)));
    for (ZELKMachine& machine : machines) Start(machine, *script);
    for (auto _ : state)
        for (ZELKMachine& machine : machines) machine.UpdateVM(5);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(UpdateManyMachines)->Arg(1000)->Arg(20'000)->Unit(benchmark::kMicrosecond);

// An event whose script ends at once.
void StartAndStop(benchmark::State& state) {
    const std::unique_ptr<MacroScript> script = Compile("setv va00 1");
    ZELKMachine machine;
    for (auto _ : state) {
        Start(machine, *script);
        machine.UpdateVM(5);
    }
}
BENCHMARK(StartAndStop);

}  // namespace
