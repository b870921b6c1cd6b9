#include <gmock/gmock.h>

#include <vector>

#include "tests/agents/KindTest.h"

using testing::HasSubstr;

namespace {

// Scripts inside one another that do not come to an end, and a user who aborts each that he is asked about.
class ScriptTime : public KindTest {
  protected:
    // What the constructors of three kinds do. A, B and C in a script make an agent of one.
    static std::string RunWith(const std::vector<const char*>& constructors, const std::string& script) {
        int32_t species = 10;
        for (const char* const constructor : constructors)
            Install(ScriptEvent::Constructor, "inst " + Spell(constructor), {2, 3, species++});
        testing::internal::CaptureStderr();
        std::string reply = Run(Spell(script));
        output = testing::internal::GetCapturedStderr();
        return reply;
    }
    static size_t Count(const std::string& text) {
        size_t count = 0;
        for (size_t place = 0; (place = output.find(text, place)) != std::string::npos; ++place) ++count;
        return count;
    }
    static size_t CountQuestions() { return Count("ZELKMachine::UpdateVM"); }
    static size_t CountReports() { return Count("Error in the agent"); }

  private:
    static std::string Spell(const std::string& script) {
        std::string spelled;
        for (const char letter : script) {
            const bool isMaker = letter >= 'A' && letter <= 'C';
            spelled += isMaker ? "new: simp 2 3 " + std::to_string(10 + letter - 'A') + " \"door\" 1 0 1"
                               : std::string(1, letter);
        }
        return spelled;
    }

    static inline std::string output;
};

constexpr const char* endless = "loop setv va00 1 ever";

}  // namespace

TEST_F(ScriptTime, EndsOnlyWhatTheUserAborts) {
    // Longer than it would go on if somebody stopped it by and by.
    const std::string after = " reps 500 setv va00 1 repe outs \"on\"";
    const std::string frozen = GetRunErrorText(RunError::Aborted);
    const std::string inText = "outs zelk 0 0 0 0 \"" + std::string(endless) + "\" 0 1 va01 outs va01";
    const struct {
        std::vector<const char*> constructors;
        std::string script;
        std::string reply;
        size_t reports;
    } cases[] = {
        {{endless}, "A" + after, "on", 1},
        // What others have set off has its turn.
        {{endless, "testnote 1"}, "A B A" + after, "on", 2},
        {{endless, "testnote 1 A testnote 2"}, "B" + after, "on", 1},
        {{endless, "A loop ever"}, "B" + after, "on", 2},
        {{}, inText + after, "###" + frozen + "on", 0},
    };
    for (const auto& [constructors, script, reply, reports] : cases) {
        EXPECT_EQ(RunWith(constructors, script), reply) << script;
        EXPECT_EQ(CountQuestions(), 1u) << script;
        EXPECT_EQ(CountReports(), reports) << script;
    }
    EXPECT_EQ(TakeNotes(), (std::vector<int32_t>{1, 1, 2}));
}

TEST_F(ScriptTime, EndsWhateverSetsOffOthersForEver) {
    const std::string frozen = GetRunErrorText(RunError::Aborted);
    EXPECT_THAT(RunWith({endless}, "loop A ever"), HasSubstr(frozen));
    EXPECT_EQ(CountQuestions(), 1u);
    // None of these takes long.
    EXPECT_THAT(RunWith({}, "loop sets va00 zelk 0 0 0 0 \"stop\" 0 1 va01 ever"), HasSubstr(frozen));
    EXPECT_EQ(CountQuestions(), 1u);
    EXPECT_EQ(CountReports(), 0u);
}

TEST_F(ScriptTime, LetsAgentsMakeTheirOwnKindTooDeepOnce) {
    const auto countMade = [] { return GetAgentManager().CountByClassifier({2, 3, 10}); };
    EXPECT_EQ(RunWith({"A"}, "A outs \"on\""), "on");
    const int32_t first = countMade();
    EXPECT_EQ(CountReports(), 1u);
    EXPECT_EQ(RunWith({"A"}, "reps 10 A repe outs \"on\""), "on");
    EXPECT_EQ(CountReports(), 1u);
    EXPECT_LT(countMade() - first, first + 2000);
}
