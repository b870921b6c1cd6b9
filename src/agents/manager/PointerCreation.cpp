/*
 * Builds the agent that stands for the pointer from the texts of one catalogue tag: 0 holds the
 * classifier, 1 the hotspot, 2 the gallery, and 3 and 4 the images and the frame size. The new
 * agent is registered, floated over the main camera and shown before the manager keeps it as its
 * pointer. If its constructor leaves an error text, the user sees that, the agent becomes garbage
 * and the caller gets an empty handle.
 */
#include <array>
#include <sstream>

#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "common/ErrorReport.h"
#include "creature/AgentCategories.h"
#include "display/cameras/MainCamera.h"

// The numbers that the text begins with; 0 for those that are missing.
template <size_t Count>
static std::array<int32_t, Count> ReadNumbers(const std::string& text) {
    std::istringstream stream(text);
    std::array<int32_t, Count> numbers{};
    // Reading can fail with a number of its own, such as the largest one on overflow, hence the 0.
    // The stream then stays failed: "12 x 7" gives 12, 0, 0.
    for (int32_t& number : numbers)
        if (!(stream >> number)) number = 0;
    return numbers;
}

AgentHandle AgentManager::CreatePointer() {
    static constexpr char tag[] = "Pointer Information";
    const auto [family, genus, species] = ReadNumbers<3>(theCatalogue.GetText(tag, 0));
    const auto [hotspotX, hotspotY] = ReadNumbers<2>(theCatalogue.GetText(tag, 1));
    const std::string gallery = theCatalogue.GetText(tag, 2);
    const bool hasImages = theCatalogue.GetCount(tag) >= 5;
    const auto [imageCount, firstImage] = ReadNumbers<2>(hasImages ? theCatalogue.GetText(tag, 3) : "");
    const auto [frameWidth, frameHeight] = ReadNumbers<2>(hasImages ? theCatalogue.GetText(tag, 4) : "");

    auto* const created =
        new PointerAgent(Classifier(family, genus, species), GalleryFilePath(gallery), imageCount, firstImage);
    const AgentHandle agent(created);
    if (!created->constructionError.empty()) {
        ShowErrorMessage(FormatText("Pointer Agent:\nFamily: %d Genus: %d Species: %d\nGallery: %s.s16\n", family,
                                    genus, species, gallery) +
                             created->constructionError,
                         "AgentManager::CreatePointer");
        created->MakeGarbage();
        return {};
    }
    created->name = theAgentCategories.GetName(theAgentCategories.Find(created->GetClassifier()));
    if (frameWidth > 0 && frameHeight > 0) created->SetBlock(frameWidth, frameHeight, 0);
    created->hotspot = {float(hotspotX), float(hotspotY)};
    RegisterAgent(agent);
    GetMainCamera().AddFloatingAgent(agent);
    created->Show();
    // Set last, so a failed creation leaves the former pointer in place.
    pointer = agent;
    return agent;
}
