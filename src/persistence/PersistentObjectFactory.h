#pragma once

#include <memory>
#include <string_view>

#include "persistence/PersistentObject.h"

// Makes objects from the names of their classes.
class PersistentObjectFactory {
  public:
    using CreatorFunction = std::unique_ptr<PersistentObject> (*)();

    // Before main only: each class registers itself through RegisterPersistent.
    static void Register(const char* className, CreatorFunction creator);
    // Null for a name that is not registered.
    static std::unique_ptr<PersistentObject> Create(std::string_view className);
};

// At namespace scope beside the class: static const RegisterPersistent<Classifier> registration("Classifier");
template <typename T>
struct RegisterPersistent {
    explicit RegisterPersistent(const char* className) {
        PersistentObjectFactory::Register(className,
                                          []() -> std::unique_ptr<PersistentObject> { return std::make_unique<T>(); });
    }
};
