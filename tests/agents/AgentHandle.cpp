/*
 * Checks how handles count references to an agent and how they answer once it is garbage. Pebble
 * stands in as a small agent whose referenceCount and alive show what copying, moving, clearing
 * and asking do. The later tests cover the error message for each kind of access and the way
 * handles to one object stay together in an archive.
 */
#include "agents/AgentHandle.h"

#include <gmock/gmock.h>

#include <functional>
#include <sstream>

#include "persistence/QuillarksArchive.h"
#include "tests/agents/Pebble.h"

using testing::StrEq;
using testing::ThrowsMessage;

namespace {

TEST(AgentHandle, KeepsTheObjectUntilTheLastOneLetsGo) {
    auto* const pebble = new Pebble;
    AgentHandle first(pebble);
    {
        AgentHandle second = first;
        AgentHandle third;
        third = second;
        EXPECT_EQ(pebble->referenceCount, 3);
        // Assigning a handle to itself must neither lose nor add a reference.
        third = *&third;
        EXPECT_EQ(pebble->referenceCount, 3);
        // The move hands the reference over: first, third and moved now make up the three, and
        // second is empty.
        const AgentHandle moved = std::move(second);
        EXPECT_EQ(pebble->referenceCount, 3);
        EXPECT_FALSE(second.IsValid());
        EXPECT_TRUE(moved == first);
    }
    EXPECT_EQ(pebble->referenceCount, 1);
    AgentHandle other(new Pebble);
    // First was the last holder of the first pebble, so this assignment destroys it; pebble must
    // not be used from here on.
    first = other;
    EXPECT_EQ(Pebble::alive, 1);
    first.Clear();
    other.Clear();
    EXPECT_EQ(Pebble::alive, 0);
}

TEST(AgentHandle, ReadsAsNullOnceTheAgentHasLeftTheWorld) {
    auto* const pebble = new Pebble;
    pebble->kindFlags = AnyAgentKind | CompoundAgentKind | CreatureKind;
    const AgentHandle first(pebble), second(pebble);
    EXPECT_TRUE(first.IsCreature() && !first.IsVehicle());
    pebble->garbage = true;

    // A copy of a handle to garbage starts out empty, so the count stays at 2 and does not rise to
    // 3.
    const AgentHandle copy = first;
    EXPECT_EQ(pebble->referenceCount, 2);
    EXPECT_TRUE(copy == AgentHandle() && first == AgentHandle());
    EXPECT_EQ(first.Get<AgentIdentity>(), nullptr);

    EXPECT_FALSE(first.IsCreature());
    // Although const, first has given up its reference while being asked.
    EXPECT_EQ(pebble->referenceCount, 1);
    // Asking second releases the last reference and destroys the pebble, which is why the count is
    // not read after this.
    EXPECT_FALSE(second.IsValid());
    EXPECT_EQ(Pebble::alive, 0);
}

TEST(AgentHandle, TellsWhyAnAgentIsNoneOfTheKindThatIsAsked) {
    // Gives back a callable, since ThrowsMessage has to make the call itself. It refers to the
    // handle, which must outlive it. The switch is needed because each kind has its own method.
    const auto asked = [](const AgentHandle& handle, AgentKind kind) {
        return [&handle, kind] {
            switch (kind) {
                case PointerAgentKind:
                    handle.AsPointerAgent<Pebble>();
                    break;
                case CompoundAgentKind:
                    handle.AsCompoundAgent<Pebble>();
                    break;
                case VehicleKind:
                    handle.AsVehicle<Pebble>();
                    break;
                case CreatureKind:
                    handle.AsCreature<Pebble>();
                    break;
                case SkeletalCreatureKind:
                    handle.AsSkeletalCreature<Pebble>();
                    break;
                default:
                    handle.AsAgent<Pebble>();
            }
        };
    };
    // The columns none and garbage hold only the code, and the common text is added below; other
    // holds the whole message. Skeletal creatures share the codes of creatures.
    const struct {
        AgentKind kind;
        std::string none, garbage, other;
    } cases[] = {
        {AnyAgentKind, "AHE0001", "AHE0002", "AHE0003: Attempt to access incorrect type (raw agent expected)"},
        {PointerAgentKind, "AHE0007", "AHE0008", "AHE0009: Attempt to access incorrect type (pointer agent expected)"},
        {CompoundAgentKind, "AHE0010", "AHE0011",
         "AHE0012: Attempt to access incorrect type (compound agent expected)"},
        {VehicleKind, "AHE0013", "AHE0014", "AHE0015: Attempt to access incorrect type (vehicle expected)"},
        {CreatureKind, "AHE0019", "AHE0020", "AHE0021: Attempt to access incorrect type (creature expected)"},
        {SkeletalCreatureKind, "AHE0019", "AHE0020", "AHE0021: Attempt to access incorrect type (creature expected)"},
    };
    for (const auto& [kind, none, garbage, other] : cases) {
        SCOPED_TRACE(other);
        const AgentHandle null;
        EXPECT_THAT(asked(null, kind),
                    ThrowsMessage<AgentHandleException>(StrEq(none + ": Attempt to access NULL handle")));

        auto* const pebble = new Pebble;
        const AgentHandle handle(pebble);
        // Every flag but the one asked for, so that no other flag can open the way. Below, that
        // flag alone is enough.
        pebble->kindFlags = ~uint32_t(kind);
        EXPECT_THAT(asked(handle, kind), ThrowsMessage<AgentHandleException>(StrEq(other)));
        pebble->kindFlags = kind;
        EXPECT_NO_THROW(asked(handle, kind)());
        pebble->garbage = true;
        EXPECT_THAT(asked(handle, kind),
                    ThrowsMessage<AgentHandleException>(StrEq(garbage + ": Attempt to access garbaged handle")));
        // Unlike IsValid, a refused access keeps the reference, so the pebble may still be looked
        // at.
        EXPECT_EQ(pebble->referenceCount, 1);
    }
}

TEST(AgentHandle, IsStoredAsAReference) {
    auto* const pebble = new Pebble;
    auto* const gone = new Pebble;
    const AgentHandle first(pebble), second(pebble), dead(gone);
    gone->garbage = true;
    std::stringstream stream;
    {
        QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
        // Two handles to one object with a dead one between them: the object must be read once and
        // shared, and the dead one must still take up its place in the order.
        for (const AgentHandle* handle : {&first, &dead, &second}) archive.Write(*handle);
        archive.Close();
    }
    AgentHandle a, b, c;
    QuillarksArchive archive(stream);
    archive.Read(a);
    archive.Read(b);
    archive.Read(c);
    // Both lead to the same new object, which is not the one that was stored.
    EXPECT_TRUE(a.IsValid() && a == c && !(a == first));
    EXPECT_FALSE(b.IsValid());
}

}  // namespace
