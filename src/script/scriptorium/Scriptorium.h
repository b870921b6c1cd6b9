#pragma once

#include <cstdint>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

#include "persistence/Classifier.h"
#include "persistence/PersistentObject.h"

class MacroScript;

// The world's store of event scripts, one for each kind of agent and event.
class Scriptorium : public PersistentObject {
  public:
    Scriptorium();
    ~Scriptorium() override;

    const char* GetClassName() const override { return "Scriptorium"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // False when a machine runs another script of the same classifier.
    bool MayInstall(const MacroScript& script) const;
    // Under the classifier that the script carries. False, and the caller keeps it, when it may not be installed.
    bool InstallScript(std::unique_ptr<MacroScript>& script);
    // The script for exactly this kind, else for its genus, its family, or every agent. Null for none. Asked for every
    // event of every agent.
    MacroScript* FindScript(const Classifier& classifier) const;
    MacroScript* FindExactScript(const Classifier& classifier) const;
    // False when a machine runs it.
    bool RemoveScript(const Classifier& classifier);
    void Clear();

    // The kinds that have a script for the event, in their order and with event 0.
    const std::set<Classifier>& GetEventClassifiers(int32_t event) const;
    // Of all scripts, in no order.
    std::vector<Classifier> GetClassifiers() const;

  private:
    std::unordered_map<Classifier, std::unique_ptr<MacroScript>> scripts;
    std::unordered_map<int32_t, std::set<Classifier>> eventIndex;
};
