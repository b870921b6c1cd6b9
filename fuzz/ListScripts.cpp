#include <cstdlib>
#include <string_view>

#include "common/Catalogue.h"
#include "fuzz/Fuzzer.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/machine/ZELKMachine.h"
#include "world/World.h"

// Scripts that do nothing but change lists, in every way in which these can lie in one another. Each byte of the input
// chooses one piece of the script.

namespace {

class ListScriptWriter {
  public:
    explicit ListScriptWriter(std::string_view choices) : choices(choices) {}

    // V stands for a variable, N for a number, M for any value, S for more statements.
    std::string Write() {
        std::string script;
        for (const char* const variable : {"va00", "va01", "va02", "game \"a\""})
            script += "setm " + std::string(variable) + " {{{1 2} {3} {{4} {}}} {{5 {6 7}} 8} {{{9}}}}\n";
        while (!choices.empty()) script += Expand("S") + "\n";
        return script;
    }

  private:
    std::string Expand(std::string_view text) {
        static constexpr std::string_view statements[] = {
            "setl V",
            "setm V M",
            "setm V V",
            "addl V M",
            "addl V V",
            "addf V M",
            "insl V N M",
            "dell V N",
            "popl V V",
            "popf V V",
            "popl V V",
            "srtl V N",
            "revl V",
            "setv V N",
            "addv V N",
            "sets V ltos V",
            "stol V ltos V",
            "tolt V \"1 2.5 c\" N",
            "elst V V V S S next",
            "reps 3 S repe",
            "doif V = M S endi",
            "sets V zelk N 0 M M \"setm va00 {{1} {2 3}} popl va01 va00\" 0 1 V"};
        static constexpr std::string_view variables[] = {"va00",     "va01",     "va02",           "game \"a\"",
                                                         "elem V N", "elem V N", "elem elem V N N"};
        static constexpr std::string_view numbers[] = {"0", "0", "0", "1", "1", "2", "-1", "lenl V", "fndl V M", "V"};
        static constexpr std::string_view values[] = {"{}", "{M M}", "{{1 {2} 3} {M}}", "{{1 2} M}", "N", "\"text\"",
                                                      "V",  "V"};
        std::string result;
        for (const char letter : text) {
            switch (letter) {
                case 'S':
                    result += Choose(statements);
                    break;
                case 'V':
                    result += Choose(variables);
                    break;
                case 'N':
                    result += Choose(numbers);
                    break;
                case 'M':
                    result += Choose(values);
                    break;
                default:
                    result += letter;
            }
        }
        return result;
    }

    // The first piece, which has no letters, when there is nothing more to choose by.
    template <size_t count>
    std::string Choose(const std::string_view (&pieces)[count]) {
        if (choices.empty()) return Expand(count > 10 ? "revl V" : pieces[0]);
        const size_t choice = uint8_t(choices.front()) % count;
        choices.remove_prefix(1);
        return Expand(pieces[choice]);
    }

    std::string_view choices;
};

// Texts count by their letters: each time that one is written into a list and back, its quotes grow.
size_t CountElements(const ZELKVar& value) {
    size_t count = value.IsString() ? value.GetString().size() + 1 : 1;
    if (value.IsList())
        for (const ZELKVar& element : value.GetList()) count += CountElements(element);
    return count;
}

void Run(const std::string& input) {
    if (!theWorld) {
        Catalogue messages;
        messages.AddDir("games/meadow/catalogue", "en");
        theCatalogue.Swap(messages);
        RegisterLanguageTables(theZELKDescription, {});
        FillDispatchTables(theZELKDescription);
        theWorld = std::make_unique<World>();
    }
    const auto script = ZELKCompiler().Compile(ListScriptWriter(input).Write());
    if (!script) std::abort();
    ZELKMachine machine;
    machine.StartScript(*script, AgentHandle(), ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
    // A list that holds itself several times grows and grows; so does a text of lists.
    constexpr size_t mostElements = 100'000;
    for (int32_t steps = 0; steps < 2000 && !machine.IsStopped(); ++steps) {
        try {
            machine.UpdateVM(1);
        } catch (const ZELKMachineRunError&) {
        }
        size_t count = CountElements(theWorld->gameVariables.Get("a"));
        for (int32_t i = 0; i < 3; ++i) count += CountElements(machine.localVariables[size_t(i)]);
        if (count > mostElements) break;
    }
    theWorld->gameVariables.Delete("a");
}

std::vector<std::string> MakeSeeds() {
    std::vector<std::string> seeds;
    for (uint32_t seed = 1; seed <= 200; ++seed) {
        std::string choices;
        for (uint32_t state = seed; choices.size() < 10 + seed; state = state * 1664525 + 1013904223)
            choices += char(state >> 24);
        seeds.push_back(choices);
    }
    return seeds;
}

const FuzzTarget target("lists", MakeSeeds, Run);

}  // namespace
