/*
 * Keeps named values in a sorted map that is searched by string_view without building a string.
 * Get, GetInteger and GetFloat add an entry for a missing name, while Find and GetNextName leave
 * the table as it is.
 */
#include "world/GameVariables.h"

#include "common/Exceptions.h"
#include "persistence/QuillarksArchive.h"
#include "script/machine/ZELKMachine.h"

ZELKVar& GameVariables::Get(std::string_view name) {
    const auto found = variables.find(name);
    if (found != variables.end()) return found->second;
    if (name.empty()) throw BasicException("Empty string " + word + " variables not allowed");
    return variables[std::string(name)];
}

const ZELKVar* GameVariables::Find(std::string_view name) const {
    const auto found = variables.find(name);
    return found == variables.end() ? nullptr : &found->second;
}

void GameVariables::Delete(std::string_view name) {
    const auto found = variables.find(name);
    if (found == variables.end()) return;
    // Told while the variable still exists, since erasing destroys it and ends every reference to
    // it.
    ZELKMachine::NoteRemoval(found->second);
    variables.erase(found);
}

int32_t GameVariables::GetInteger(std::string_view name) {
    const ZELKVar& variable = Get(name);
    return variable.IsBlob() ? 0 : variable.GetInteger();
}

float GameVariables::GetFloat(std::string_view name) {
    const ZELKVar& variable = Get(name);
    return variable.IsBlob() ? 0 : variable.GetFloat();
}

std::string GameVariables::GetNextName(std::string_view previous) const {
    auto next = variables.begin();
    if (!previous.empty()) {
        next = variables.find(previous);
        // A previous name that has been deleted meanwhile is not found, so the walk ends there
        // with the empty text.
        if (next != variables.end()) ++next;
    }
    return next == variables.end() ? std::string() : next->first;
}

void GameVariables::Write(QuillarksArchive& archive) const {
    archive.Write(variables);
}

void GameVariables::Read(QuillarksArchive& archive) {
    for (uint32_t left = archive.ReadCount(); left > 0; --left) {
        const auto name = archive.Get<std::string>();
        ZELKVar value;
        archive.Read(value);
        // An entry without a name is dropped only after its value is read, so the archive stands
        // at the next entry.
        if (!name.empty()) variables.insert_or_assign(name, std::move(value));
    }
}
