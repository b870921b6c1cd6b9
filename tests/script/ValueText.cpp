/*
 * Checks the text written for script values and the tag put before lines that come from a script.
 * Values of different kinds go through WriteValueText twice, alone and as elements of a list,
 * because strings and agents read differently in the two places. Further tests measure where long
 * and nested lists are cut, and build tags from a classifier, debug info and a code position.
 */
#include "script/values/ValueText.h"

#include <gtest/gtest.h>

#include <sstream>

#include "script/compiler/DebugInfo.h"
#include "script/values/ZELKVar.h"
#include "tests/agents/Pebble.h"

namespace {

std::string Text(const ZELKVar& value) {
    std::ostringstream output;
    WriteValueText(output, value);
    return output.str();
}

ZELKVar List(size_t count, const ZELKVar& element) {
    return ZELKVar(ZELKVar::List(count, element));
}

TEST(ValueText, ShowsEveryKind) {
    const AgentHandle agent(new Pebble(4000000000u)), gone(new Pebble);
    agent.Get<Pebble>()->classifier = Classifier(2, 15, 1000);
    const ZELKVar dead{gone};
    // The handle was valid when dead took it. Marking the agent as garbage afterwards is what
    // makes the value read as NULL.
    gone.Get<Pebble>()->garbage = true;
    ZELKVar blob;
    blob.SetBlob(std::string(16, 'x'));
    const struct {
        ZELKVar value;
        std::string alone, inList;
    } cases[] = {
        {ZELKVar(-5), "-5", "-5"},
        {ZELKVar(0.5f), "0.5", "0.5"},
        {ZELKVar(3.0f), "3", "3"},
        {ZELKVar(1234567.0f), "1.23457e+06", "1.23457e+06"},
        {ZELKVar("a \"b\""), "a \"b\"", "\"a \"b\"\""},
        {ZELKVar(agent), "4000000000", "<agent 2 15 1000>"},
        {dead, "NULL", "<null>"},
        {blob, "<blob 16 bytes>", "<blob 16 bytes>"},
        {List(0, ZELKVar()), "{}", "{}"},
    };
    for (const auto& [value, alone, inList] : cases) {
        EXPECT_EQ(Text(value), alone);
        EXPECT_EQ(Text(List(2, value)), "{" + inList + ", " + inList + "}");
    }
}

TEST(ValueText, CutsLongListsShort) {
    EXPECT_TRUE(Text(List(1000, ZELKVar(1))).ends_with(", 1, 1}"));
    EXPECT_TRUE(Text(List(1500, ZELKVar(1))).ends_with(", 1, 1, ...(500 more)}"));
    // Ten lists use the budget up, themselves included: the tenth stops after 990 elements.
    const std::string text = Text(List(20, List(1000, ZELKVar(1))));
    EXPECT_TRUE(text.ends_with(", 1, 1, ...}, ...}"));
    // Nine whole lists give 9000 ones and the tenth 990. With the ten lists themselves that makes
    // a budget of 10000.
    EXPECT_EQ(std::count(text.begin(), text.end(), '1'), 9990);
    EXPECT_EQ(Text(List(1, List(1, ZELKVar("a")))), "{{\"a\"}}");
}

TEST(ValueText, TagsLinesWithTheirPlaceInAScript) {
    const Classifier script(2, 15, 1000, 9);
    DebugInfo info("stop stop");
    EXPECT_EQ(MakeContextTag(nullptr, nullptr, 0), "[-1 -1 -1 -1 -1] ");
    EXPECT_EQ(MakeContextTag(&script, nullptr, 2), "[2 15 1000 9 -1] ");
    EXPECT_EQ(MakeContextTag(&script, &info, 2), "[2 15 1000 9 0] ");
    // The entry {2, 5} maps code position 2 to 5, which becomes the last number.
    info.positions = {{0, 0}, {2, 5}};
    EXPECT_EQ(MakeContextTag(&script, &info, 2), "[2 15 1000 9 5] ");
}

}  // namespace
