#include "persistence/PersistentObjectFactory.h"

#include <functional>
#include <map>
#include <string>

namespace {

// Made on first use: the classes register themselves before main, in no particular order.
std::map<std::string, PersistentObjectFactory::CreatorFunction, std::less<>>& Creators() {
    static std::map<std::string, PersistentObjectFactory::CreatorFunction, std::less<>> creators;
    return creators;
}

}  // namespace

void PersistentObjectFactory::Register(const char* className, CreatorFunction creator) {
    Creators()[className] = creator;
}

std::unique_ptr<PersistentObject> PersistentObjectFactory::Create(std::string_view className) {
    const auto found = Creators().find(className);
    return found == Creators().end() ? nullptr : found->second();
}
