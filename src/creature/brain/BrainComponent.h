#pragma once

#include <cstdint>

#include "common/Exceptions.h"
#include "creature/brain/SVRule.h"

class BrainMonitorSink;

// A gene out of which no lobe or tract can be built. The brain leaves it out.
class GenomeInitFailedException : public NumberedException<int32_t> {
  public:
    GenomeInitFailedException(int32_t reason, const std::string& component);
};

// What a lobe and a tract have in common: two rules, and their place in the order of updates.
class BrainComponent : public PersistentObject {
  public:
    const char* GetClassName() const override { return "BrainComponent"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // Once in its life, when the whole brain is there.
    virtual void Initialise() {}
    virtual void Update() {}
    // For debugging.
    virtual void Print() const {}

    virtual void SetChemicals(const float* concentrations);

    // Lines from 0 to 15 are those of the first rule, from 16 to 31 those of the second.
    void SetRuleValue(int32_t line, float value) {
        (line < SVRule::EntryCount ? initRule : updateRule).SetValue(line % SVRule::EntryCount, value);
    }

    int32_t id = -1;         // among the brain's lobes, or among its tracts
    int32_t updateTime = 0;  // components run in its order; at 0 they do not run at all
    // The first rule runs at every update. Otherwise it runs once, when the component is initialised.
    bool initRuleAlways = false;
    bool reinforcementEnabled = false;
    bool initialised = false;
    SVRule initRule;
    SVRule updateRule;

    // Of the brain that updates its components now; null while nobody observes it.
    static inline BrainMonitorSink* currentMonitorSink = nullptr;

  protected:
    const float* chemicals = SVRule::noChemicals.data();
};
