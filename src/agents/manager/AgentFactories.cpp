/*
 * Builds simple agents, compound agents and vehicles from a classifier and an appearance. Each
 * public method constructs its kind through one template and hands the bare object to a shared
 * routine. That routine registers the agent with the manager, or shows the error text that
 * construction left in it and discards it. An agent with such a text never gets into the manager's
 * lists.
 */
#include <memory>

#include "agents/kinds/SimpleAgent.h"
#include "agents/kinds/Vehicle.h"
#include "agents/manager/AgentManager.h"
#include "common/ErrorReport.h"
#include "common/Format.h"

FilePath GalleryFilePath(const std::string& galleryName) {
    // For "tree" this is tree.s16 in the images directory. The name must come without its
    // extension, which would otherwise be there twice.
    return {galleryName + ".s16", ImagesDirectory};
}

// Takes the new agent into the world, or tells the user why that is not possible.
static AgentHandle RegisterOrReport(Agent* created, const AgentAppearance& appearance, const char* name,
                                    const char* source) {
    const AgentHandle agent(created);
    if (created->constructionError.empty()) {
        GetAgentManager().RegisterAgent(agent);
        return agent;
    }
    // The message takes the classifier and the error text from the agent, so it is put together
    // before MakeGarbage.
    const Classifier& kind = created->GetClassifier();
    const std::string description = FormatText(
        "%s:\nFamily: %d Genus: %d Species: %d\nGallery: %s.s16 First Image: %d Image Count: %d\n"
        "Created in plane: %d\n",
        name, kind.Family(), kind.Genus(), kind.Species(), appearance.spriteFile, appearance.firstImage,
        appearance.imageCount, appearance.plane);
    ShowErrorMessage(description + created->constructionError, source);
    created->MakeGarbage();
    return agent;
}

template <typename Kind>
static Agent* Make(const Classifier& classifier, const AgentAppearance& appearance) {
    // The constructors want the image count before the first image. Both are int32_t, so the
    // compiler would accept them swapped.
    return new Kind(classifier, GalleryFilePath(appearance.spriteFile), appearance.imageCount, appearance.firstImage,
                    appearance.plane);
}

AgentHandle AgentManager::CreateSimpleAgent(const Classifier& classifier, const AgentAppearance& appearance) {
    return RegisterOrReport(Make<SimpleAgent>(classifier, appearance), appearance, "Simple Agent",
                            "AgentManager::CreateSimpleAgent");
}

AgentHandle AgentManager::CreateCompoundAgent(const Classifier& classifier, const AgentAppearance& appearance) {
    return RegisterOrReport(Make<CompoundAgent>(classifier, appearance), appearance, "Compound Agent",
                            "AgentManager::CreateCompoundAgent");
}

AgentHandle AgentManager::CreateVehicle(const Classifier& classifier, const AgentAppearance& appearance) {
    return RegisterOrReport(Make<Vehicle>(classifier, appearance), appearance, "Vehicle",
                            "AgentManager::CreateVehicle");
}
