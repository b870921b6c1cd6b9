/*
 * Keeps compiled event scripts by classifier, finds the best match for an event, and saves and
 * loads them. The map of scripts owns them, while eventIndex lists for each event the kinds that
 * have one; InstallScript, RemoveScript and Clear change both together. A script that a machine
 * runs is neither replaced nor removed, and Clear hands it over to the machines instead of
 * destroying it.
 */
#include "script/scriptorium/Scriptorium.h"

#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "script/compiler/MacroScript.h"

namespace {

const RegisterPersistent<Scriptorium> registration("Scriptorium");

constexpr int32_t unusedField = 0;

Classifier WithoutEvent(Classifier kind) {
    kind.SetEvent(0);
    return kind;
}

}  // namespace

Scriptorium::Scriptorium() = default;
Scriptorium::~Scriptorium() {
    Clear();
}

bool Scriptorium::Write(QuillarksArchive& archive) const {
    archive.Write(unusedField);
    archive.WriteCount(scripts.size());
    // The classifier is not written beside the script: Read takes it from the script itself.
    for (const auto& [kind, script] : scripts) archive.WriteObject(script);
    return true;
}

bool Scriptorium::Read(QuillarksArchive& archive) {
    Clear();
    // The store is empty by now, so a refused archive leaves no old scripts behind.
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Get<int32_t>();
    const auto count = archive.Get<int32_t>();
    if (count < 0) throw QuillarksArchive::Exception("KXA0026: negative number of scripts");
    for (int32_t i = 0; i < count; ++i) {
        std::unique_ptr<MacroScript> script;
        archive.ReadObject(script);
        if (!script) continue;
        // A machine that is read later may want either of them.
        if (FindExactScript(script->GetClassifier()))
            throw QuillarksArchive::Exception("KXA0027: two scripts for the same event");
        // This cannot be refused, since nothing is installed under the classifier.
        InstallScript(script);
    }
    return true;
}

bool Scriptorium::MayInstall(const MacroScript& script) const {
    const MacroScript* const installed = FindExactScript(script.GetClassifier());
    // Equal code is allowed even while the old script runs, because InstallScript then keeps the
    // old one.
    return !installed || !installed->IsInUse() || installed->GetCode() == script.GetCode();
}

bool Scriptorium::InstallScript(std::unique_ptr<MacroScript>& script) {
    if (!MayInstall(*script)) return false;
    const Classifier kind = script->GetClassifier();
    // This makes an empty entry for a new classifier. It is filled below, as the other methods
    // rely on entries that are not null.
    std::unique_ptr<MacroScript>& installed = scripts[kind];
    if (!installed) {
        eventIndex[kind.Event()].insert(WithoutEvent(kind));
    } else if (installed->IsInUse()) {
        // MayInstall has let this through, so the code is the same. The new copy is dropped, and
        // the caller's pointer is null as after any other success.
        script.reset();
        return true;
    }
    installed = std::move(script);
    return true;
}

MacroScript* Scriptorium::FindScript(const Classifier& classifier) const {
    const int32_t event = classifier.Event();
    // From the narrowest kind to the widest: 2 13 5 with event 9 tries 2 13 5 9, then 2 13 0 9, 2
    // 0 0 9 and 0 0 0 9.
    for (const Classifier& kind : {classifier, Classifier(classifier.Family(), classifier.Genus(), 0, event),
                                   Classifier(classifier.Family(), 0, 0, event), Classifier(0, 0, 0, event)})
        if (MacroScript* const script = FindExactScript(kind)) return script;
    return nullptr;
}

MacroScript* Scriptorium::FindExactScript(const Classifier& classifier) const {
    const auto found = scripts.find(classifier);
    return found == scripts.end() ? nullptr : found->second.get();
}

bool Scriptorium::RemoveScript(const Classifier& classifier) {
    const auto found = scripts.find(classifier);
    // Nothing to remove counts as success; false means only that the script is in use.
    if (found == scripts.end()) return true;
    if (found->second->IsInUse()) return false;
    scripts.erase(found);
    const auto kinds = eventIndex.find(classifier.Event());
    kinds->second.erase(WithoutEvent(classifier));
    // An event without scripts has no entry, so GetEventClassifiers gives the shared empty set for
    // it.
    if (kinds->second.empty()) eventIndex.erase(kinds);
    return true;
}

void Scriptorium::Clear() {
    // What machines still run goes with them.
    for (auto& [kind, script] : scripts)
        if (script->IsInUse()) script.release()->BelongToMachines();
    scripts.clear();
    eventIndex.clear();
}

const std::set<Classifier>& Scriptorium::GetEventClassifiers(int32_t event) const {
    static const std::set<Classifier> none;
    const auto found = eventIndex.find(event);
    // The result refers to the live index. Removing the last script of the event destroys that
    // set, so copy it before removing scripts in a loop over it.
    return found == eventIndex.end() ? none : found->second;
}

std::vector<Classifier> Scriptorium::GetClassifiers() const {
    std::vector<Classifier> kinds;
    kinds.reserve(scripts.size());
    for (const auto& [kind, script] : scripts) kinds.push_back(kind);
    return kinds;
}
