/*
 * Pins down how a script value converts, copies, moves, compares and lets go of what it holds. The
 * tests build values of different kinds and check them through their getters, through Equals, Less
 * and the key order of maps, and through the reference counts of Pebble agents. One test puts a
 * VelocityVariable behind a plain value reference, where reading and writing go through to a float
 * outside and a flag that tells of rest.
 */
#include <gmock/gmock.h>

#include <limits>

#include "script/values/VelocityVariable.h"
#include "script/values/ZELKVar.h"
#include "tests/agents/Pebble.h"

using testing::StrEq;
using testing::ThrowsMessage;

namespace {

constexpr float NaN = std::numeric_limits<float>::quiet_NaN();

TEST(Values, AreReadAsNumbers) {
    const AgentHandle agent(new Pebble);
    // The integer 16777217 is 2^24 + 1, which a float cannot hold, so it reads as 16777216.
    // Fractions are cut off toward zero: -2.9 gives -2. A float beyond the integer range, such as
    // 3e9, gives the smallest integer. Strings, agents and lists read as 0 here and do not throw.
    const struct {
        ZELKVar value;
        int32_t integer;
        float real;
    } cases[] = {
        {ZELKVar(), 0, 0},
        {ZELKVar(16777217), 16777217, 16777216},
        {ZELKVar(2.9f), 2, 2.9f},
        {ZELKVar(-2.9f), -2, -2.9f},
        {ZELKVar(3e9f), std::numeric_limits<int32_t>::min(), 3e9f},
        {ZELKVar("7"), 0, 0},
        {ZELKVar(agent), 0, 0},
        {ZELKVar(ZELKVar::List{ZELKVar(5)}), 0, 0},
    };
    for (const auto& [value, integer, real] : cases) {
        EXPECT_EQ(value.GetInteger(), integer);
        EXPECT_EQ(value.GetFloat(), real);
    }
    EXPECT_EQ(ZELKVar(NaN).GetInteger(), std::numeric_limits<int32_t>::min());

    ZELKVar blob;
    blob.SetBlob("x");
    // The same message is expected in both directions, when a blob is read as something else and
    // when an integer is read as a blob.
    const auto blobError =
        ThrowsMessage<ZELKVar::TypeErr>(StrEq("ZELKVar: a blob cannot be converted to another type"));
    EXPECT_THAT([&] { blob.GetInteger(); }, blobError);
    EXPECT_THAT([&] { blob.GetString(); }, blobError);
    EXPECT_THAT([] { ZELKVar(5).GetBlob(); }, blobError);
    EXPECT_THROW(ZELKVar(5).GetString(), ZELKVar::TypeErr);
    EXPECT_THROW(ZELKVar("a").GetList(), ZELKVar::TypeErr);
}

// From every kind to every kind, by copying and by moving; the sanitizers watch what becomes of the old content.
TEST(Values, TakeAnyOtherInTheirPlace) {
    // The handles made in the inner block are the agent's only owners, so once the block ends no
    // Pebble may be left alive.
    auto* const pebble = new Pebble;
    {
        std::vector<ZELKVar> all = {ZELKVar(7), ZELKVar(0.5f), ZELKVar(std::string(100, 'a')),
                                    ZELKVar(AgentHandle(pebble)), ZELKVar(ZELKVar::List{ZELKVar("deep"), ZELKVar(1)})};
        all.emplace_back().SetBlob("bytes");
        for (const ZELKVar& from : all) {
            for (const ZELKVar& to : all) {
                // The target starts with the content of another value, so the assignment has
                // something old to release. All pairs of kinds come up, each kind with itself too.
                ZELKVar copied = to;
                copied = from;
                EXPECT_EQ(copied.GetKind(), from.GetKind());
                EXPECT_TRUE(copied.Equals(from));
                ZELKVar moved = to;
                moved = std::move(copied);
                EXPECT_TRUE(moved.Equals(from));
                // A value that was moved from is the integer 0, not an empty string or list.
                EXPECT_TRUE(copied.IsInteger() && copied.GetInteger() == 0);
                // The reference names moved itself, so the next two lines assign a value to
                // itself, first by copy and then by move. The content has to survive both.
                ZELKVar& same = moved;
                moved = same;
                moved = std::move(same);
                EXPECT_TRUE(moved.Equals(from));
            }
        }
    }
    EXPECT_EQ(Pebble::alive, 0);
}

TEST(Values, CopyListsWhole) {
    ZELKVar list(ZELKVar::List{ZELKVar(1), ZELKVar(ZELKVar::List{ZELKVar("x")})});
    ZELKVar copy = list;
    // Copies are deep: the 9 written into the inner list of the copy leaves the "x" in the
    // original alone.
    copy.GetList()[1].GetList()[0].SetInteger(9);
    EXPECT_EQ(list.GetList()[1].GetList()[0].GetString(), "x");

    // An element takes the place of the list that it lies in.
    list = list.GetList()[1];
    EXPECT_EQ(list.GetList()[0].GetString(), "x");
    // The text comes from an element of the very list that this call replaces, so the old list
    // must not be gone before the text is taken over.
    list.SetString(list.GetList()[0].GetString());
    EXPECT_EQ(list.GetString(), "x");
    copy = std::move(copy.GetList()[1]);
    EXPECT_EQ(copy.GetList()[0].GetInteger(), 9);

    // Loops know a list by its storage.
    const auto* const storage = &copy.GetList();
    copy.GetList().emplace_back(5);
    EXPECT_EQ(&copy.GetList(), storage);
    // Appending kept the list object at its address, but SetList puts a new one in place, even
    // when it is given the value's own list.
    copy.SetList(copy.GetList());
    EXPECT_NE(&copy.GetList(), storage);
}

TEST(Values, LetGoOfAgents) {
    auto* const pebble = new Pebble;
    ZELKVar value{AgentHandle(pebble)};
    const ZELKVar second = value;
    EXPECT_EQ(pebble->referenceCount, 2);
    pebble->garbage = true;
    EXPECT_FALSE(value.GetAgent().IsValid());
    // Copying a value whose agent has become garbage gives an agent value that holds no reference.
    // The count stays at 2, for value and second, and falls to 1 when value becomes an integer.
    const ZELKVar copy = value;
    EXPECT_TRUE(copy.IsAgent());
    EXPECT_EQ(pebble->referenceCount, 2);
    value.SetInteger(1);
    EXPECT_EQ(pebble->referenceCount, 1);
    EXPECT_FALSE(ZELKVar(5).GetAgent().IsValid());
}

TEST(Values, AreZeroAfterAReset) {
    auto* const pebble = new Pebble;
    ZELKVar values[] = {ZELKVar(3),
                        ZELKVar(0.5f),
                        ZELKVar("text"),
                        ZELKVar(AgentHandle(pebble)),
                        ZELKVar(AgentHandle()),
                        ZELKVar(ZELKVar::List{ZELKVar(1)})};
    for (ZELKVar& value : values) {
        value.Reset();
        EXPECT_TRUE(value.IsInteger() && value.Equals(ZELKVar(0)));
        EXPECT_THROW(value.GetString(), ZELKVar::TypeErr);
        const ZELKVar copy = value;
        EXPECT_TRUE(copy.IsInteger());
    }
    // The handle in the array held the last reference, so Reset alone has to free the agent while
    // the array still exists.
    EXPECT_EQ(Pebble::alive, 0);
    values[2].SetString("again");
    EXPECT_EQ(values[2].GetString(), "again");
}

TEST(Values, StandForAVelocity) {
    float velocity = 2.5f;
    bool resting = true;
    VelocityVariable variable(velocity, resting);
    ZELKVar& value = variable;
    // The variable passes for an integer although a float lies behind it. GetFloat still gives the
    // exact 2.5.
    EXPECT_TRUE(value.IsInteger() && !value.IsFloat());
    EXPECT_EQ(value.GetInteger(), 2);
    EXPECT_EQ(value.GetFloat(), 2.5f);
    // The change is made behind the variable's back and shows at the next read. As an integer the
    // velocity is rounded, not cut off: 2.5 gave 2 and 3.5 gives 4, as when halves go to the even
    // neighbour. Comparisons use the rounded number, and the copy is a plain 4.
    velocity = 3.5f;
    const ZELKVar copy = value;
    EXPECT_TRUE(copy.Equals(ZELKVar(4)) && value.Equals(ZELKVar(4)) && value.Less(ZELKVar(4.5f)));

    // Storing a number must also clear the resting flag. The flag is set again after each check,
    // so that the next store has to clear it anew.
    const auto expectStored = [&](float expected) {
        EXPECT_EQ(velocity, expected);
        EXPECT_FALSE(resting);
        resting = true;
    };
    value.SetInteger(0);
    expectStored(0);
    value.SetFloat(2.7f);
    expectStored(2.7f);
    value = ZELKVar(1.5f);
    expectStored(1.5f);
    const ZELKVar six(6);
    value = six;
    expectStored(6);

    const auto error = ThrowsMessage<ZELKVar::TypeErr>(StrEq("VelocityVariable::Set"));
    EXPECT_THAT([&] { value.SetString("fast"); }, error);
    EXPECT_THAT([&] { value = ZELKVar(AgentHandle()); }, error);
    EXPECT_THAT([&] { value.SetList(); }, error);
    EXPECT_THAT([&] { value.GetString(); }, ThrowsMessage<ZELKVar::TypeErr>(StrEq("VelocityVariable::Get")));
    // The refused assignments have touched neither the velocity nor the flag: both are as they
    // were after the 6 was stored.
    EXPECT_EQ(velocity, 6);
    EXPECT_TRUE(resting);

    velocity = 7;
    // Moving out of the variable takes the number but leaves the velocity at 7, whereas an
    // ordinary value would become 0.
    ZELKVar taken(std::move(value));
    EXPECT_EQ(taken.GetInteger(), 7);
    EXPECT_EQ(velocity, 7);
}

ZELKVar Blob(std::string_view bytes) {
    ZELKVar blob;
    blob.SetBlob(bytes);
    return blob;
}

ZELKVar List(std::initializer_list<ZELKVar> elements) {
    return ZELKVar(ZELKVar::List(elements));
}

TEST(Values, HaveOneOrder) {
    // Agents are ordered by their number taken as unsigned, so 0x80000000 comes after 3. An agent
    // that has become garbage counts as a null handle, whatever its number was.
    const AgentHandle low(new Pebble(3)), high(new Pebble(0x80000000u)), gone(new Pebble(99));
    const ZELKVar dead{gone};
    gone.Get<Pebble>()->garbage = true;
    // Ascending; the values of a group are equal.
    const std::vector<std::vector<ZELKVar>> groups = {
        {ZELKVar(std::numeric_limits<int32_t>::min())},
        {ZELKVar(0), ZELKVar(-0.0f), ZELKVar(0.0f)},
        {ZELKVar(2)},
        {ZELKVar(2.5f)},
        {ZELKVar(3), ZELKVar(3.0f)},
        {ZELKVar(16777216), ZELKVar(16777216.0f)},
        {ZELKVar(16777217)},
        {ZELKVar("")},
        {ZELKVar("abc")},
        {ZELKVar("abcd")},
        {ZELKVar("abd")},
        {ZELKVar("\xE9")},
        {ZELKVar(AgentHandle()), dead},
        {ZELKVar(low)},
        {ZELKVar(high)},
        {List({}), List({})},
        {List({ZELKVar(1), ZELKVar(2)}), List({ZELKVar(1.0f), ZELKVar(2)})},
        {List({ZELKVar(1), ZELKVar(2), ZELKVar(0)})},
        {List({ZELKVar(1), ZELKVar(3)})},
        {Blob("a")},
        {Blob("b")},
    };
    // Each pair is tried in both directions. Numbers come before strings, then agents, lists and
    // blobs. The integer 16777217 must stay above the float 16777216, so the two cannot simply be
    // compared as floats. Strings go by unsigned bytes, which puts "\xE9" after "abd". Lists are
    // compared element by element, and {1, 2} comes before {1, 2, 0}, which comes before {1, 3}.
    for (size_t i = 0; i < groups.size(); ++i) {
        for (size_t j = 0; j < groups.size(); ++j) {
            for (const ZELKVar& a : groups[i]) {
                for (const ZELKVar& b : groups[j]) {
                    EXPECT_EQ(a.Less(b), i < j) << i << " " << j;
                    EXPECT_EQ(a.Equals(b), i == j) << i << " " << j;
                }
            }
        }
    }
    EXPECT_TRUE(ZELKVar(1.0f).Less(ZELKVar(NaN)));
    EXPECT_FALSE(ZELKVar(NaN).Less(ZELKVar(1)) || ZELKVar(NaN).Less(ZELKVar(NaN)) || ZELKVar(NaN).Equals(ZELKVar(NaN)));
    EXPECT_FALSE(List({ZELKVar(NaN)}).Equals(List({ZELKVar(NaN)})));
    // Two NaN elements decide nothing between the lists, so the comparison goes on to the 1 and
    // the 2.
    EXPECT_TRUE(List({ZELKVar(NaN), ZELKVar(1)}).Less(List({ZELKVar(NaN), ZELKVar(2)})));
}

TEST(Values, AreKeysOfMaps) {
    const AgentHandle agent(new Pebble);
    // As keys, values that Equals treats alike stay apart: 1 and 1.0f are two keys, and so are
    // lists that hold them. NaN can be found again although it does not equal itself.
    const ZELKVar keys[] = {
        ZELKVar(1),     ZELKVar(1.0f),          ZELKVar(NaN),       ZELKVar(2.0f),         ZELKVar("1"),
        ZELKVar(agent), ZELKVar(AgentHandle()), List({ZELKVar(1)}), List({ZELKVar(1.0f)}), Blob("1")};
    std::map<ZELKVar, ZELKVar, ZELKVar::KeyOrder> map;
    for (int32_t i = 0; i < int32_t(std::size(keys)); ++i) map[keys[i]].SetInteger(i);
    // The agent dies while it is a key. Its entry must keep its place and stay apart from that of
    // the null handle.
    agent.Get<Pebble>()->garbage = true;
    EXPECT_EQ(map.size(), std::size(keys));
    for (int32_t i = 0; i < int32_t(std::size(keys)); ++i) EXPECT_EQ(map[keys[i]].GetInteger(), i);
    // Indexing adds an entry for a key that is not found, so an unchanged size shows that each
    // lookup hit an old one.
    EXPECT_EQ(map.size(), std::size(keys));
}

// Asking both ways round for each pair would take 2^60 steps.
TEST(Values, CompareDeepListsInOneGo) {
    ZELKVar a(1), b(1);
    for (int depth = 0; depth < 60; ++depth) {
        a = List({std::move(a)});
        b = List({std::move(b)});
    }
    EXPECT_FALSE(a.Less(b) || a.KeyLess(b));
    EXPECT_TRUE(a.Equals(b));
    // Sixty rounds wrap the 1 in exactly sixty lists, so the nesting is deeper than 59 but not
    // than 60.
    EXPECT_TRUE(a.IsNestedDeeperThan(59));
    EXPECT_FALSE(a.IsNestedDeeperThan(60));
}

TEST(Values, KnowHowDeepTheyAre) {
    // A plain value has depth 0 and an empty list already depth 1. A list is one deeper than its
    // deepest element, so {1, {}} has depth 2.
    EXPECT_TRUE(ZELKVar(7).IsNestedDeeperThan(-1));
    EXPECT_FALSE(ZELKVar(7).IsNestedDeeperThan(0));
    EXPECT_TRUE(List({}).IsNestedDeeperThan(0));
    EXPECT_FALSE(List({ZELKVar(1)}).IsNestedDeeperThan(1));
    EXPECT_TRUE(List({ZELKVar(1), List({})}).IsNestedDeeperThan(1));
}

}  // namespace
