/*
 * Saves, loads and prints the four numbers of a classifier, and finds catalogue tags for a kind.
 * AppendHelpName takes its tag from FindClassifierTag, which goes from the exact kind to the whole
 * family and stops at the first tag that the catalogue has.
 */
#include "persistence/Classifier.h"

#include "common/Catalogue.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

static const RegisterPersistent<Classifier> registration("Classifier");

bool Classifier::Write(QuillarksArchive& archive) const {
    archive.Write(family);
    archive.Write(genus);
    archive.Write(species);
    archive.Write(event);
    return true;
}

// The four reads must keep the order of Write. A version before Since::Oldest is refused ahead of
// the first read, so the numbers stay as they were.
bool Classifier::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Read(family);
    archive.Read(genus);
    archive.Read(species);
    archive.Read(event);
    return true;
}

std::string Classifier::Format(bool withEvent) const {
    std::string text = std::to_string(family) + " " + std::to_string(genus) + " " + std::to_string(species);
    if (withEvent) text += " " + std::to_string(event);
    return text;
}

void Classifier::AppendHelpName(std::string& text) const {
    const std::string tag = FindClassifierTag("Agent Help", family, genus, species);
    if (!tag.empty() && theCatalogue.GetCount(tag) > 0) text += " (" + theCatalogue.GetText(tag, 0) + ")";
}

std::string FindClassifierTag(std::string_view name, int32_t family, int32_t genus, int32_t species) {
    // With species 0 the first two tags are equal, which costs one more lookup and changes
    // nothing.
    for (const Classifier& kind :
         {Classifier(family, genus, species), Classifier(family, genus, 0), Classifier(family, 0, 0)}) {
        std::string tag = std::string(name) + " " + kind.Format();
        if (theCatalogue.HasTag(tag)) return tag;
    }
    return {};
}
