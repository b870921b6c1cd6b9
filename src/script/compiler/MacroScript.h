#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "persistence/Classifier.h"
#include "persistence/PersistentObject.h"
#include "script/compiler/ByteCode.h"
#include "script/compiler/DebugInfo.h"
#include "script/compiler/StatementMap.h"

// One compiled script. Only the compiler makes them. A stored one is compiled again from its source, so that it runs
// with the numbers that words have now.
class MacroScript : public PersistentObject {
  public:
    MacroScript() = default;
    MacroScript(std::vector<uint8_t> code, std::unique_ptr<DebugInfo> debugInfo,
                std::vector<ShortCircuit> shortCircuits)
        : code(std::move(code)), debugInfo(std::move(debugInfo)), shortCircuits(std::move(shortCircuits)) {
        if (this->debugInfo) statements = StatementMap(this->code, this->debugInfo->positions);
    }

    const char* GetClassName() const override { return "MacroScript"; }
    bool Write(QuillarksArchive& archive) const override;
    // Throws when the source does not compile any more, or to another length. Nobody uses the script then: the machines
    // that run it count themselves.
    bool Read(QuillarksArchive& archive) override;

    // By whoever installs the script; the event is part of it.
    const Classifier& GetClassifier() const { return classifier; }
    void SetClassifier(const Classifier& newClassifier) { classifier = newClassifier; }

    const std::vector<uint8_t>& GetCode() const { return code; }
    const StatementMap& GetStatements() const { return statements; }
    // Null only for an empty script.
    const DebugInfo* GetDebugInfo() const { return debugInfo.get(); }
    // In the order of the code.
    const std::vector<ShortCircuit>& GetShortCircuits() const { return shortCircuits; }

    // While a machine runs it, a script is neither replaced nor removed.
    void AddUse() { ++useCount; }
    void RemoveUse() {
        if (--useCount == 0 && belongsToMachines) delete this;
    }
    bool IsInUse() const { return useCount > 0; }
    // For a script that nobody else owns: it goes with the last machine that runs it.
    void BelongToMachines() { belongsToMachines = true; }

  private:
    Classifier classifier;
    std::vector<uint8_t> code;
    std::unique_ptr<DebugInfo> debugInfo;
    int32_t useCount = 0;
    bool belongsToMachines = false;
    std::vector<ShortCircuit> shortCircuits;
    StatementMap statements;
};
