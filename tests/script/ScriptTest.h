#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "script/compiler/MacroScript.h"
#include "script/machine/ZELKMachine.h"

// Runs scripts. They may use all words of the language, and some that are made for tests:
//
//     testnote NUMBER    notes the number
//     testevent NUMBER   lets something happen, and only then reads the number and notes it
//     testvalue          a function: lets something happen, and gives 1
class ScriptTest : public testing::Test {
  protected:
    ScriptTest();
    ~ScriptTest() override;

    // Fails the test when the source has an error.
    static std::unique_ptr<MacroScript> Compile(const std::string& source);
    // As one that belongs to nobody.
    static void Start(ZELKMachine& machine, MacroScript& script);
    // Everything up to its end. Gives what it writes, or its error with the piece of the source.
    static std::string Run(const std::string& source);
    // The same, but the script goes on behind each error. These stand in the output in brackets.
    static std::string RunThrough(const std::string& source);
    // Runs each script through, and compares what it writes.
    struct Case {
        std::string source;
        std::string output;
    };
    static void Check(std::initializer_list<Case> cases) { CheckWith("", cases); }
    // All of them with the same beginning.
    static void CheckWith(const std::string& start, std::initializer_list<Case> cases);
    // What RunThrough writes for an error.
    template <typename... Arguments>
    static std::string Fail(RunError error, const Arguments&... arguments) {
        return "[" + FormatText(GetRunErrorText(error), arguments...) + "]";
    }

  public:
    // For tests of other things that run scripts. Forget when they are over.
    static void AddTestWords();
    static void Forget();

    // What the scripts have noted.
    static inline std::vector<int32_t> notes;
    // What happens.
    static inline std::function<void(ZELKMachine&)> event;
};
