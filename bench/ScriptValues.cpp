/*
 * Times single operations on script values, without a script machine: copying, comparing, adding,
 * resetting and sorting. Copying and comparing run once for each kind number from 0 to 4, which
 * MakeValue turns into a sample value. The other benchmarks work on arrays or lists that they fill
 * themselves.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>

#include "script/values/ZELKVar.h"

namespace {

// Gives an agent handle something to refer to without building a real agent.
class Pebble : public AgentIdentity {};

ZELKVar MakeValue(ZELKVar::Kind kind) {
    switch (kind) {
        case ZELKVar::Kind::Float:
            return ZELKVar(0.5f);
        case ZELKVar::Kind::String:
            return ZELKVar("a short text");
        case ZELKVar::Kind::Agent:
            return ZELKVar(AgentHandle(new Pebble));
        case ZELKVar::Kind::List:
            return ZELKVar(ZELKVar::List(10, ZELKVar(1)));
        // Kinds without a case of their own also get this integer.
        default:
            return ZELKVar(7);
    }
}

// As a script machine fills its variables: one value into each of a hundred.
void CopyValue(benchmark::State& state) {
    const ZELKVar value = MakeValue(ZELKVar::Kind(state.range(0)));
    std::array<ZELKVar, 100> variables;
    for (auto _ : state) {
        // From the second round on, each variable already holds such a value, so the time includes
        // giving up the old one.
        for (ZELKVar& variable : variables) variable = value;
        benchmark::DoNotOptimize(variables.data());
        // Together with the line above, this makes the compiler treat the array as read, so it
        // cannot skip the writes.
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * 100);
}
// Both ends of the range count, which makes five runs. A kind with a number above 4 would need a
// higher end.
BENCHMARK(CopyValue)->ArgName("kind")->DenseRange(0, 4);

void CompareValues(benchmark::State& state) {
    const ZELKVar a = MakeValue(ZELKVar::Kind(state.range(0)));
    const ZELKVar b = a;
    // The values are equal, so Less gives false and Equals has to run as well: both comparisons
    // are timed.
    for (auto _ : state) benchmark::DoNotOptimize(a.Less(b) || !a.Equals(b));
}
BENCHMARK(CompareValues)->ArgName("kind")->DenseRange(0, 4);

// ADDV, without the machine around it.
void AddToVariable(benchmark::State& state) {
    std::array<ZELKVar, 100> variables;
    for (auto _ : state) {
        for (ZELKVar& variable : variables) {
            // Once the address has escaped, the compiler can't merge the additions of several
            // rounds into one.
            benchmark::DoNotOptimize(&variable);
            if (variable.IsInteger())
                variable.SetInteger(variable.GetInteger() + 1);
            else
                variable.SetFloat(variable.GetFloat() + 1);
        }
    }
    state.SetItemsProcessed(state.iterations() * 100);
}
BENCHMARK(AddToVariable);

// The end of a script that has used ten of its variables.
void ResetVariables(benchmark::State& state) {
    std::array<ZELKVar, 100> variables;
    for (auto _ : state) {
        for (int i = 0; i < 10; ++i) variables[size_t(i)].SetInteger(i);
        // All hundred are reset although ten were set, so the cost of resetting unused variables
        // counts as well.
        for (ZELKVar& variable : variables) variable.Reset();
        benchmark::DoNotOptimize(variables.data());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(ResetVariables);

void SortList(benchmark::State& state) {
    ZELKVar::List shuffled;
    // 10007 is a prime above the list's length, so the values are all different: 0, 7919, 5831 and
    // so on. The largest product, 9999 * 7919, still fits in 32 bits.
    for (int32_t i = 0; i < 10000; ++i) shuffled.emplace_back(i * 7919 % 10007);
    for (auto _ : state) {
        // Sorting needs a fresh shuffled copy, or later rounds would sort a sorted list. The copy
        // is timed too.
        ZELKVar::List list = shuffled;
        std::sort(list.begin(), list.end(), [](const ZELKVar& a, const ZELKVar& b) { return a.Less(b); });
        benchmark::DoNotOptimize(list.begin());
    }
}
BENCHMARK(SortList);

}  // namespace
