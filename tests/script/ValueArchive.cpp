/*
 * Checks how values are stored in an archive and read again. Store writes with a chosen version
 * and returns the bytes. ReadValue makes a value of them, while ReadNumbers shows the plain
 * numbers, so that the layout itself can be compared. The tests cover the round trip of each kind,
 * what is stored for versions that lack a kind, and the errors for damaged input.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "script/values/ZELKVar.h"
#include "tests/agents/Pebble.h"

using testing::StrEq;
using testing::ThrowsMessage;

namespace {

std::string Store(int32_t version, const std::function<void(QuillarksArchive&)>& write) {
    std::ostringstream stream;
    QuillarksArchive archive(stream, version);
    write(archive);
    // Closed before the bytes are taken, so that nothing is still waiting to be written.
    archive.Close();
    return stream.str();
}

// Read as a value, or as the plain numbers that stand for it.
ZELKVar ReadValue(const std::string& bytes) {
    std::istringstream stream(bytes);
    QuillarksArchive archive(stream);
    // Begins with a text, so a Read that leaves the old value in place is noticed.
    ZELKVar value("before");
    value.Read(archive);
    return value;
}
std::vector<int32_t> ReadNumbers(const std::string& bytes, size_t count) {
    std::istringstream stream(bytes);
    QuillarksArchive archive(stream);
    std::vector<int32_t> numbers;
    while (numbers.size() < count) numbers.push_back(archive.Get<int32_t>());
    // A further number must fail to be read, which proves that the value takes up exactly count
    // numbers.
    EXPECT_ANY_THROW(archive.Get<int32_t>()) << "there is more";
    return numbers;
}

// Depth 1 is an empty list, and each further level wraps it once: 3 gives {{{}}}.
ZELKVar Nested(int depth) {
    ZELKVar value;
    value.SetList();
    while (--depth > 0) value = ZELKVar(ZELKVar::List{std::move(value)});
    return value;
}

TEST(ValueArchive, GivesBackEveryKind) {
    auto* const pebble = new Pebble;
    const AgentHandle agent(pebble);
    ZELKVar blob;
    blob.SetBlob(std::string("\0\1", 2));
    // The same agent is in the list twice, to see whether both places lead to one agent again
    // after reading.
    const ZELKVar all(ZELKVar::List{ZELKVar(-5), ZELKVar(0.25f), ZELKVar("hill"), blob, Nested(3), ZELKVar(agent),
                                    ZELKVar(agent), ZELKVar(AgentHandle())});
    const ZELKVar read =
        ReadValue(Store(QuillarksArchive::CurrentVersion, [&](QuillarksArchive& archive) { all.Write(archive); }));
    ASSERT_TRUE(read.IsList() && read.GetList().size() == 8);
    // The agents behind these five are left out, because reading creates a new agent that does not
    // equal the old one.
    for (size_t i = 0; i < 5; ++i) {
        EXPECT_EQ(read.GetList()[i].GetKind(), all.GetList()[i].GetKind());
        EXPECT_TRUE(read.GetList()[i].Equals(all.GetList()[i])) << i;
    }
    const AgentHandle first = read.GetList()[5].GetAgent();
    // One new agent for both places, and not the one that was stored.
    EXPECT_TRUE(first.IsValid() && first == read.GetList()[6].GetAgent() && !(first == agent));
    EXPECT_TRUE(read.GetList()[7].IsAgent());
}

TEST(ValueArchive, StoresWhatOldVersionsKnow) {
    const AgentHandle agent(new Pebble);
    const ZELKVar dead{agent};
    // Set after the value took its handle, so the value now holds an agent that is gone.
    agent.Get<Pebble>()->garbage = true;
    ZELKVar reset("old"), blob;
    reset.Reset();
    blob.SetBlob("x");
    const ZELKVar list(ZELKVar::List{ZELKVar(7)});
    // A plain value takes three numbers, and a kind that the version lacks is stored like a reset
    // value, 0 0 0. The list is 4 for its kind, 1 for its length, then 0 7 0 for the element and a
    // last 0 of its own.
    const struct {
        const ZELKVar& value;
        int32_t version;
        std::vector<int32_t> numbers;
    } cases[] = {
        {reset, QuillarksArchive::CurrentVersion, {0, 0, 0}},
        {list, Since::Lists - 1, {0, 0, 0}},
        {list, Since::Lists, {4, 1, 0, 7, 0, 0}},
        {blob, Since::Blobs - 1, {0, 0, 0}},
        {dead, QuillarksArchive::CurrentVersion, {3, -2, 0}},
    };
    for (const auto& [value, version, numbers] : cases)
        EXPECT_EQ(ReadNumbers(Store(version, [&](QuillarksArchive& archive) { value.Write(archive); }), numbers.size()),
                  numbers);
    // The value stays as it was: it may be the key of a map.
    EXPECT_EQ(agent.Get<Pebble>(), nullptr);
    EXPECT_TRUE(dead.IsAgent());
    // The reader is not told the version, and must still get the text that was stored with 54.
    EXPECT_EQ(ReadValue(Store(54, [&](QuillarksArchive& archive) { blob.Write(archive); })).GetBlob(), "x");
}

TEST(ValueArchive, RefusesWhatIsDamaged) {
    const auto read = [](std::vector<int32_t> numbers) {
        // Returns a function instead of a value, so that the exception is thrown inside the check
        // that expects it.
        return [=] {
            return ReadValue(Store(QuillarksArchive::CurrentVersion, [&](QuillarksArchive& archive) {
                for (const int32_t number : numbers) archive.Write(number);
            }));
        };
    };
    using Error = QuillarksArchive::Exception;
    EXPECT_THAT(read({6}), ThrowsMessage<Error>(StrEq("KXA0013: unknown ZELKVar type")));
    EXPECT_THAT(read({-1}), ThrowsMessage<Error>(StrEq("KXA0013: unknown ZELKVar type")));
    EXPECT_THAT(read({4, 1000001}), ThrowsMessage<Error>(StrEq("KXA0011: list size out of range")));
    EXPECT_THAT(read({4, -1}), ThrowsMessage<Error>(StrEq("KXA0011: list size out of range")));
    // The largest length allowed, but no elements follow. It passes the range check and fails
    // later, so only the type of the error is compared.
    EXPECT_THAT(read({4, 1000000}), testing::Throws<Error>());
    // A mark from an older engine: the value counts as 0.
    EXPECT_TRUE(read({1, 0x3F800000, 1})().Equals(ZELKVar(0)));

    const auto readNested = [](int depth) {
        return ReadValue(
            Store(QuillarksArchive::CurrentVersion, [&](QuillarksArchive& archive) { Nested(depth).Write(archive); }));
    };
    // 100 levels are the most that can be read, and they come back complete; one more is refused.
    EXPECT_TRUE(readNested(100).IsNestedDeeperThan(99));
    EXPECT_THAT([&] { readNested(101); }, ThrowsMessage<Error>(StrEq("KXA0012: list nesting too deep")));
}

}  // namespace
