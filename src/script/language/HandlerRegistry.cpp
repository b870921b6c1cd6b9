#include "script/language/HandlerRegistry.h"

#include <string>

namespace {

HandlerRegistry::Map& GetMap() {
    static HandlerRegistry::Map map;
    return map;
}

bool IsDigit(char letter) {
    return letter >= '0' && letter <= '9';
}

}  // namespace

void HandlerRegistry::Add(const NamedHandler& handler) {
    GetMap().insert({{handler.kind, handler.word}, handler.handlers});
}

CommandHandlers HandlerRegistry::Find(TableKind kind, std::string_view word) {
    std::string family;
    if (kind == VariableTable && word.size() == 4 && IsDigit(word[2]) && IsDigit(word[3])) {
        family = std::string(word.substr(0, 2)) + "xx";
        word = family;
    }
    const auto found = GetMap().find({kind, word});
    return found == GetMap().end() ? CommandHandlers() : found->second;
}

const HandlerRegistry::Map& HandlerRegistry::GetAll() {
    return GetMap();
}
