#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "persistence/PersistentObject.h"

// Makes objects from the names of their classes.
class PersistentObjectFactory {
  public:
    using CreatorFunction = PersistentObject* (*)();

    // Before main only: each class registers itself through RegisterPersistent.
    static void Register(const char* className, CreatorFunction creator);
    // A new object that the caller owns; null for a name that is not registered.
    static PersistentObject* Create(std::string_view className);
    static std::vector<std::string> GetClassNames();
};

// At namespace scope beside the class: static const RegisterPersistent<Classifier> registration("Classifier");
template <typename T>
struct RegisterPersistent {
    explicit RegisterPersistent(const char* className) {
        PersistentObjectFactory::Register(className, []() -> PersistentObject* { return new T; });
    }
};
