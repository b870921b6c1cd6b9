/*
 * Turns a value into text for people. WriteValueText takes the outermost value, where a string
 * stands bare and an agent is told by its unique id. Lists go to WriteListText, which calls
 * WriteElementText for each element shown and is called back by it for lists in lists. Numbers and
 * blobs read the same on either level, so both share WriteScalar.
 */
#include "script/values/ValueText.h"

#include <algorithm>
#include <ostream>

#include "common/Format.h"
#include "script/compiler/DebugInfo.h"
#include "script/values/ZELKVar.h"

namespace {

constexpr size_t mostElements = 10000;
constexpr size_t mostElementsOfAList = 1000;

void WriteScalar(std::ostream& output, const ZELKVar& value) {
    switch (value.GetKind()) {
        case ZELKVar::Kind::Integer:
            output << FormatText("%d", value.GetInteger());
            break;
        case ZELKVar::Kind::Float:
            output << FormatText("%g", value.GetFloat());
            break;
        case ZELKVar::Kind::Blob:
            output << FormatText("<blob %u bytes>", value.GetBlob().size());
            break;
        // Strings, agents and lists do not get here: both callers branch them off first.
        default:
            break;
    }
}

// The budget is that of the whole value: lists in lists share it.
void WriteListText(std::ostream& output, const ZELKVar::List& list, size_t& budget);

// Inside a list, strings stand in quotes and agents are told by their kind.
void WriteElementText(std::ostream& output, const ZELKVar& element, size_t& budget) {
    if (element.IsList()) {
        WriteListText(output, element.GetList(), budget);
    } else if (element.IsString()) {
        output << '"' << element.GetString() << '"';
    } else if (element.IsAgent()) {
        const AgentHandle agent = element.GetAgent();
        if (const auto* const identity = agent.Get<AgentIdentity>())
            output << "<agent " << identity->classifier.Format() << ">";
        else
            output << "<null>";
    } else {
        WriteScalar(output, element);
    }
}

void WriteListText(std::ostream& output, const ZELKVar::List& list, size_t& budget) {
    const size_t shown = std::min(list.size(), mostElementsOfAList);
    output << "{";
    for (size_t i = 0; i < shown; ++i) {
        if (i > 0) output << ", ";
        // Once the budget is spent, every list still open that has another element to show closes
        // itself this way, so the braces match at any depth.
        if (budget == 0) {
            output << "...}";
            return;
        }
        // A nested list costs one for itself and one for each element: {1, {2, 3}} takes four.
        --budget;
        WriteElementText(output, list[i], budget);
    }
    // A list of 1,200 elements ends in ", ...(200 more)}".
    if (list.size() > shown) output << FormatText(", ...(%u more)", list.size() - shown);
    output << "}";
}

}  // namespace

void WriteValueText(std::ostream& output, const ZELKVar& value) {
    if (value.IsList()) {
        size_t budget = mostElements;
        WriteListText(output, value.GetList(), budget);
    } else if (value.IsString()) {
        output << value.GetString();
    } else if (value.IsAgent()) {
        const AgentHandle agent = value.GetAgent();
        const auto* const identity = agent.Get<AgentIdentity>();
        output << (identity ? FormatText("%u", identity->uniqueId) : "NULL");
    } else {
        WriteScalar(output, value);
    }
}

// With a script but no debug info, only the place is -1.
std::string MakeContextTag(const Classifier* script, const DebugInfo* debugInfo, int32_t codeOffset) {
    if (!script) return "[-1 -1 -1 -1 -1] ";
    return FormatText("[%s %d] ", script->Format(true), debugInfo ? debugInfo->FindSourceOffset(codeOffset) : -1);
}
