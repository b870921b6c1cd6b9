/*
 * Evaluates the conditions of a running script straight from its compiled code. EvaluateCondition
 * reads comparisons and the connectors between them until it meets the End connector.
 * EvaluateComparison looks at the kind of the left operand and passes its value to the method for
 * numbers, strings or agents, which reads the comparison word and then the right operand. All of
 * them share ip, which each fetch moves on, so the order of the fetches has to be the order of the
 * words in the code.
 */
#include <algorithm>
#include <cstdlib>

#include "common/Dialect.h"
#include "script/machine/ZELKMachine.h"

// Without the environment variable the mode is -1, and EndsEarly goes by the dialect. Otherwise
// the first character alone decides: "0" and "01" give 0, while "1", "no" and an empty value give
// 1.
int32_t ZELKMachine::shortCircuitMode = [] {
    const char* const setting = std::getenv("OZM_SHORT_CIRCUIT");
    return setting ? (*setting != '0' ? 1 : 0) : -1;
}();

namespace {

// An unknown comparison never holds.
template <typename T>
bool Holds(Comparison comparison, const T& left, const T& right) {
    switch (comparison) {
        case Comparison::Equal:
            return left == right;
        case Comparison::NotEqual:
            return left != right;
        case Comparison::Greater:
            return left > right;
        case Comparison::Less:
            return left < right;
        case Comparison::GreaterOrEqual:
            return left >= right;
        case Comparison::LessOrEqual:
            return left <= right;
    }
    return false;
}

// Lists and blobs, in the order in which values are sorted.
bool Holds(Comparison comparison, const ZELKVar& left, const ZELKVar& right) {
    // Needs no more than Equals and Less: left > right is asked as right.Less(left), and left >=
    // right as !left.Less(right). For two ZELKVars this overload is preferred to the template
    // above.
    switch (comparison) {
        case Comparison::Equal:
            return left.Equals(right);
        case Comparison::NotEqual:
            return !left.Equals(right);
        case Comparison::Greater:
            return right.Less(left);
        case Comparison::Less:
            return left.Less(right);
        case Comparison::GreaterOrEqual:
            return !left.Less(right);
        case Comparison::LessOrEqual:
            return !right.Less(left);
    }
    return false;
}

bool EndsEarly() {
    const int32_t mode = ZELKMachine::shortCircuitMode;
    return mode < 0 ? theDialect == Dialect::Standard : mode == 1;
}

}  // namespace

// Comparisons are joined from left to right; AND does not bind stronger than OR.
bool ZELKMachine::EvaluateCondition() {
    bool result = EvaluateComparison();
    auto connector = Connector(FetchWord());
    if (connector == Connector::End) return result;
    const bool endsEarly = EndsEarly();
    const std::vector<ShortCircuit>& shortCircuits = script->GetShortCircuits();
    do {
        // The result is settled if it is true before OR or false before AND. In 1 OR 1 AND 0 the
        // second comparison can be skipped, but the AND after it still counts, so the whole is
        // false.
        if (endsEarly && result == (connector == Connector::Or)) {
            // The binary search needs the entries in ascending order of from. ip is already past
            // the connector, so from is where the next comparison starts.
            const auto skip =
                std::lower_bound(shortCircuits.begin(), shortCircuits.end(), ip,
                                 [](const ShortCircuit& each, int32_t place) { return each.from < place; });
            if (skip != shortCircuits.end() && skip->from == ip) {
                ip = skip->to;
                // Goes to the loop's condition, which fetches the next connector; the place in to
                // must therefore hold one. Without a matching entry the comparison is evaluated
                // after all, and the result stays the same.
                continue;
            }
        }
        // Evaluated before it is joined: inside result && ... it could be left out, and ip would
        // then stand on operands instead of on the next connector.
        const bool next = EvaluateComparison();
        result = connector == Connector::And ? result && next : result || next;
    } while ((connector = Connector(FetchWord())) != Connector::End);
    return result;
}

// The kind of the left operand decides how the two are compared, and what the right one has to be.
bool ZELKMachine::EvaluateComparison() {
    const auto kind = OperandTag(FetchWord());
    if (kind == OperandTag::Variable) return CompareVariable();
    // Steps back over the tag, because the fetch methods below read it themselves.
    // FetchVariableOperand above starts after it.
    ip -= int32_t(sizeof kind);
    switch (kind) {
        case OperandTag::String:
        case OperandTag::StringFunction:
            return CompareStrings(FetchString());
        case OperandTag::AgentFunction:
            return CompareAgents(FetchAgent());
        case OperandTag::List: {
            const ZELKVar left = FetchValue();
            const auto comparison = Comparison(FetchWord());
            const ZELKVar right = FetchValue();
            if (!right.IsList()) ThrowRunError(RunError::NotAList);
            return Holds(comparison, left, right);
        }
        default:
            return CompareNumbers(FetchFloat());
    }
}

bool ZELKMachine::CompareVariable() {
    const VariableOperand operand = FetchVariableOperand();
    const ZELKVar& left = *operand.variable;
    switch (left.GetKind()) {
        case ZELKVar::Kind::Integer:
            // Above 16777216 a float can't hold every integer, so 16777217 compares as equal to
            // 16777216.
            return CompareNumbers(float(left.GetInteger()));
        case ZELKVar::Kind::Float:
            return CompareNumbers(left.GetFloat());
        case ZELKVar::Kind::String:
            return CompareStrings(left.GetString());
        case ZELKVar::Kind::Agent:
            return CompareAgents(left.GetAgent());
        default: {
            // Not copied: the right operand may change it, or free it.
            const ZELKVar::Kind kind = left.GetKind();
            const RunError unfit = kind == ZELKVar::Kind::List ? RunError::NotAList : RunError::NotABlob;
            const auto comparison = Comparison(FetchWord());
            const ZELKVar right = FetchValue();
            if (right.GetKind() != kind) ThrowRunError(unfit);
            // Fetching the right operand may have turned the variable into something else, so its
            // kind is checked again before left is read.
            if (Confirm(operand).GetKind() != kind) ThrowRunError(unfit);
            return Holds(comparison, left, right);
        }
    }
}

// As single floats, whatever the numbers were.
bool ZELKMachine::CompareNumbers(float left) {
    // Fetched in a statement of its own, since C++ leaves open in which order the arguments of a
    // call are evaluated.
    const auto comparison = Comparison(FetchWord());
    return Holds(comparison, left, FetchFloat());
}

bool ZELKMachine::CompareStrings(std::string left) {
    // Strings are ordered by character code, so "10" is less than "9".
    const auto comparison = Comparison(FetchWord());
    return Holds(comparison, left, FetchString());
}

bool ZELKMachine::CompareAgents(AgentHandle left) {
    const auto comparison = Comparison(FetchWord());
    const bool areSame = left == FetchAgent();
    if (comparison == Comparison::Equal) return areSame;
    if (comparison == Comparison::NotEqual) return !areSame;
    // Reached by any comparison other than the two above, unknown ones included, and after both
    // operands have been read.
    ThrowRunError(RunError::AgentsHaveNoOrder);
}
