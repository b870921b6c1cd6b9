/*
 * Puts short scripts together from pieces of text and times them with RunToEnd. Repeat sets its
 * words into a counted loop, WorkOnList puts them after the making of a list, and VisitAgents
 * registers agents for a script to enumerate. The cases Nothing and MakeOnly run the bare frame,
 * so their times can be taken off the others.
 */
#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "bench/RunScript.h"

// What single words cost. Each script says them a thousand times, with the loop that this takes.

namespace {

// The words in before run once per start, ahead of the loop, but inside the measured time.
// AddToList, for example, becomes "setl va01 reps 1000 addl va01 1 repe".
void Repeat(benchmark::State& state, const std::string& before, const std::string& words) {
    RunToEnd(state, before + " reps 1000 " + words + " repe", 1000);
}
BENCHMARK_CAPTURE(Repeat, Nothing, "", "");
BENCHMARK_CAPTURE(Repeat, SetNumber, "", "setv va01 va02");
// A thousand divisions by 1.001 bring 1000 down to about 368, so the number stays in an ordinary
// range.
BENCHMARK_CAPTURE(Repeat, DivideFloats, "setv va01 1000", "divv va01 1.001");
// The goto jumps over the subroutine, so that its body is reached through gsub alone.
BENCHMARK_CAPTURE(Repeat, CallSubroutine, "goto start subr nothing retn subr start", "gsub nothing");
BENCHMARK_CAPTURE(Repeat, ChooseBlock, "", "doif va01 = 1 elif va01 = 0 endi");
BENCHMARK_CAPTURE(Repeat, ProgramVariable, "", "addv zure \"a_usual_name\" 1");
BENCHMARK_CAPTURE(Repeat, StoreText, "", "sets va01 \"a text that is too long for a string's own memory\"");
BENCHMARK_CAPTURE(Repeat, ReadCharacter, "sets va01 \"a text that is too long for a string's own memory\"",
                  "setv va02 char va01 10");
BENCHMARK_CAPTURE(Repeat, AddToList, "setl va01", "addl va01 1");
BENCHMARK_CAPTURE(Repeat, AddTextToList, "setl va01", "addl va01 \"text\"");
BENCHMARK_CAPTURE(Repeat, ReadElement, "setm va01 {1 2 3}", "setv va02 elem va01 1");
BENCHMARK_CAPTURE(Repeat, RunText, "", "sets va01 zelk 0 0 0 0 \"outv 1\" 0 0 va02");

// Words on a list of a thousand elements; one item is an element.
void WorkOnList(benchmark::State& state, const std::string& words) {
    RunToEnd(state, "setl va01 reps 1000 addl va01 rand 0 1000000 repe " + words, 1000);
}
BENCHMARK_CAPTURE(WorkOnList, MakeOnly, "");
BENCHMARK_CAPTURE(WorkOnList, Sort, "srtl va01 0");
// The elements are random numbers from 0 up, so -1 is not among them and the search has to look at
// the whole list.
BENCHMARK_CAPTURE(WorkOnList, Search, "setv va02 fndl va01 -1");
BENCHMARK_CAPTURE(WorkOnList, Walk, "elst va02 va03 va01 next");
BENCHMARK_CAPTURE(WorkOnList, EmptyFromTheFront, "reps 1000 popf va02 va01 repe");
BENCHMARK_CAPTURE(WorkOnList, WriteAndReadText, "sets va02 ltos va01 stol va01 va02");

// One item is an agent that the loop visits.
void VisitAgents(benchmark::State& state) {
    constexpr int32_t count = 10'000;
    for (int32_t species = 0; species < count; ++species) {
        const AgentHandle agent(new Agent);
        // A hundred different species numbers with a hundred agents each. The script below asks
        // for species 0, and the item count takes this to match them all.
        agent.AsAgent().classifier = {2, 3, species % 100};
        GetAgentManager().RegisterAgent(agent);
    }
    RunToEnd(state, "enum 2 3 0 next", count);
    // The manager is shared, and the library may call this function several times to find its
    // number of rounds: agents left behind would add to the next call.
    GetAgentManager().KillAllAgents();
}
BENCHMARK(VisitAgents)->Unit(benchmark::kMicrosecond);

}  // namespace
