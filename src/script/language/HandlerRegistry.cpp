/*
 * Holds the map from words to functions that registrations fill and Find searches.
 */
#include "script/language/HandlerRegistry.h"

#include <string>

#include "common/Characters.h"

namespace {

HandlerRegistry::Map& GetMap() {
    // Built on first use, so registrations at namespace scope may run in any order.
    static HandlerRegistry::Map map;
    return map;
}

}  // namespace

void HandlerRegistry::Add(const NamedHandler& handler) {
    GetMap().insert({{handler.kind, handler.word}, handler.handlers});
}

CommandHandlers HandlerRegistry::Find(TableKind kind, std::string_view word) {
    std::string family;
    if (kind == VariableTable && word.size() > 2 && IsDigit(word.end()[-1]) && IsDigit(word.end()[-2])) {
        // OV23 is looked up as "OVxx"; family outlives the view set to it.
        family = std::string(word.substr(0, word.size() - 2)) + "xx";
        word = family;
    }
    const auto found = GetMap().find({kind, word});
    return found == GetMap().end() ? CommandHandlers() : found->second;
}

const HandlerRegistry::Map& HandlerRegistry::GetAll() {
    return GetMap();
}
