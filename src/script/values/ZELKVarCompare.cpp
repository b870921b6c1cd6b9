/*
 * Orders values in two ways. Compare, which Less uses, puts integers and floats in one group and
 * goes by value, while CompareAsKey goes by kind first and takes agents by address. Both give a
 * negative number, 0 or a positive one, and both pass themselves to OrderLists for the elements of
 * lists. Equals works apart from them for numbers and lists, because a NaN equals nothing and yet
 * needs a place in an order. IsNestedDeeperThan and Contains look at lists in one another.
 */
#include <algorithm>
#include <cmath>
#include <compare>

#include "script/values/ZELKVar.h"

namespace {

// The groups in which values of different kinds are ordered.
int GroupOf(ZELKVar::Kind kind) {
    // These numbers are the sort order itself: changing one changes how mixed lists are sorted.
    switch (kind) {
        case ZELKVar::Kind::Integer:
        case ZELKVar::Kind::Float:
            return 0;
        case ZELKVar::Kind::String:
            return 1;
        case ZELKVar::Kind::Agent:
            return 2;
        case ZELKVar::Kind::List:
            return 3;
        default:
            return 4;
    }
}

template <typename T>
int Order(const T& a, const T& b) {
    return a < b ? -1 : b < a ? 1 : 0;
}

// What is not a number comes after all that are, and is like its own kind.
int OrderFloats(double a, double b) {
    // With a NaN both tests in Order are false, which would make it equal to every number and
    // spoil sorting. NaN against 5 gives 1 - 0 = 1, two NaNs give 0.
    if (std::isnan(a) || std::isnan(b)) return int(std::isnan(a)) - int(std::isnan(b));
    return Order(a, b);
}

// One comparison for each pair of elements: asking both ways round would double the work with every level of nesting.
template <typename OrderElements>
int OrderLists(const ZELKVar::List& a, const ZELKVar::List& b, OrderElements order) {
    const size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; ++i)
        if (const int result = order(a[i], b[i])) return result;
    // Reached only if the common part is equal, so the shorter list comes first: {1, 2} before {1,
    // 2, 0}, and both before {1, 3}.
    return Order(a.size(), b.size());
}

}  // namespace

bool ZELKVar::Equals(const ZELKVar& other) const {
    const Kind mine = GetKind();
    const Kind theirs = other.GetKind();
    if (GroupOf(mine) != GroupOf(theirs)) return false;
    switch (mine) {
        case Kind::Integer:
            if (theirs == Kind::Integer) return GetInteger() == other.GetInteger();
            // A double holds every int32_t and every float exactly. As a float, 16777217 would
            // become 16777216 and equal it.
            return double(GetInteger()) == double(other.GetFloat());
        case Kind::Float:
            if (theirs == Kind::Integer) return double(GetFloat()) == double(other.GetInteger());
            return GetFloat() == other.GetFloat();
        case Kind::Agent:
            // Two agents that are both gone, or one gone and a null, are equal.
            return Compare(other) == 0;
        case Kind::List:
            // Lists of different lengths are unequal. A list with a NaN in it does not even equal
            // itself, though Compare gives 0.
            return std::equal(GetList().begin(), GetList().end(), other.GetList().begin(), other.GetList().end(),
                              [](const ZELKVar& a, const ZELKVar& b) { return a.Equals(b); });
        default:
            return *static_cast<const std::string*>(storage) == *static_cast<const std::string*>(other.storage);
    }
}

int ZELKVar::Compare(const ZELKVar& other) const {
    const Kind mine = GetKind();
    const Kind theirs = other.GetKind();
    if (const int result = Order(GroupOf(mine), GroupOf(theirs))) return result;
    switch (mine) {
        case Kind::Integer:
        case Kind::Float: {
            if (mine == Kind::Integer && theirs == Kind::Integer) return Order(GetInteger(), other.GetInteger());
            const double a = mine == Kind::Integer ? double(GetInteger()) : double(GetFloat());
            const double b = theirs == Kind::Integer ? double(other.GetInteger()) : double(other.GetFloat());
            return OrderFloats(a, b);
        }
        case Kind::Agent: {
            // An agent marked as garbage counts as null, even though this value still holds its
            // identity.
            const AgentIdentity* const a = storage && !GetIdentity()->garbage ? GetIdentity() : nullptr;
            const AgentIdentity* const b =
                other.storage && !other.GetIdentity()->garbage ? other.GetIdentity() : nullptr;
            // False is less than true, so a gone agent against a living one gives -1.
            if (!a || !b) return Order(a != nullptr, b != nullptr);
            return Order(a->uniqueId, b->uniqueId);
        }
        case Kind::List:
            return OrderLists(GetList(), other.GetList(),
                              [](const ZELKVar& a, const ZELKVar& b) { return a.Compare(b); });
        default:
            // This may be any negative or positive number, not just -1 or 1: rely on the sign
            // alone.
            return static_cast<const std::string*>(storage)->compare(*static_cast<const std::string*>(other.storage));
    }
}

int ZELKVar::CompareAsKey(const ZELKVar& other) const {
    const Kind mine = GetKind();
    if (const int result = Order(mine, other.GetKind())) return result;
    switch (mine) {
        case Kind::Integer:
            return Order(GetInteger(), other.GetInteger());
        case Kind::Float:
            // Two NaNs give 0 here, so a NaN works as a key that can be found again.
            return OrderFloats(GetFloat(), other.GetFloat());
        case Kind::Agent:
            // By address, whether it still lives or not: a key must keep its place when its agent leaves the world.
            return Order(reinterpret_cast<uintptr_t>(storage), reinterpret_cast<uintptr_t>(other.storage));
        case Kind::List:
            return OrderLists(GetList(), other.GetList(),
                              [](const ZELKVar& a, const ZELKVar& b) { return a.CompareAsKey(b); });
        default:
            return static_cast<const std::string*>(storage)->compare(*static_cast<const std::string*>(other.storage));
    }
}

bool ZELKVar::IsNestedDeeperThan(int32_t limit) const {
    if (!IsList()) return limit < 0;
    // A list is at least one deep, so a limit of 0 settles it without a look inside. For {1, {2}}
    // and limit 1, the elements are asked with limit 0, and {2} says yes. The recursion thus never
    // goes deeper than the limit.
    return limit <= 0 || std::any_of(GetList().begin(), GetList().end(),
                                     [limit](const ZELKVar& element) { return element.IsNestedDeeperThan(limit - 1); });
}

bool ZELKVar::Contains(const ZELKVar* element, int32_t levels) const {
    if (!IsList()) return false;
    const List& list = GetList();
    // Only the level asked for is searched, not those above it: with 2, the elements of the lists
    // in this list.
    if (levels > 1)
        return std::any_of(list.begin(), list.end(),
                           [&](const ZELKVar& each) { return each.Contains(element, levels - 1); });
    // The element is compared by address and never read. std::less orders even pointers into
    // different arrays, which the plain operator does not promise.
    const std::less<const ZELKVar*> isBefore;
    return !isBefore(element, list.begin()) && isBefore(element, list.end());
}
