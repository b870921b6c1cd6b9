#pragma once

#include "agents/AgentHandle.h"
#include "persistence/PersistentObjectFactory.h"

// The least that a handle can refer to. Counts how many there are.
class Pebble : public AgentIdentity {
  public:
    explicit Pebble(uint32_t id = 0) {
        uniqueId = id;
        ++alive;
    }
    ~Pebble() override { --alive; }

    const char* GetClassName() const override { return "Pebble"; }

    static inline int alive = 0;
};

inline const RegisterPersistent<Pebble> pebbleRegistration("Pebble");
