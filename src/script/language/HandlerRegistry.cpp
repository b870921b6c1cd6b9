#include "script/language/HandlerRegistry.h"

namespace {

HandlerRegistry::Map& GetMap() {
    static HandlerRegistry::Map map;
    return map;
}

}  // namespace

void HandlerRegistry::Add(const NamedHandler& handler) {
    GetMap().insert({{handler.kind, handler.word}, handler.handlers});
}

CommandHandlers HandlerRegistry::Find(TableKind kind, std::string_view word) {
    const auto found = GetMap().find({kind, word});
    return found == GetMap().end() ? CommandHandlers() : found->second;
}

const HandlerRegistry::Map& HandlerRegistry::GetAll() {
    return GetMap();
}
