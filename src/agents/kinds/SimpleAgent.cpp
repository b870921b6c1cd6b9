/*
 * Gives an agent its single image and keeps the two in step: moving the agent moves the image, and
 * a tick steps the animation and takes over the new size. The constructor reports failure through
 * constructionError, which derived classes test before they add their flags. Methods allow for a
 * missing image, as an agent made for an archive starts without one.
 */
#include "agents/kinds/SimpleAgent.h"

#include "common/Numbers.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/entity/ImageReplacement.h"
#include "display/images/TintManager.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<SimpleAgent> registration("SimpleAgent");

Point RoundPoint(Vector2 place) {
    return {RoundToInteger(place.x), RoundToInteger(place.y)};
}

}  // namespace

SimpleAgent::SimpleAgent() {
    if (constructionError.empty()) kindFlags = AnyAgentKind | SimpleAgentKind;
}

SimpleAgent::SimpleAgent(const Classifier& kind, const FilePath& gallery, int32_t imageCount, int32_t firstImage,
                         int32_t plane, bool hasOwnPixels)
    : SimpleAgent() {
    if (!constructionError.empty()) return;
    // Just family, genus and species are kept; an event number in the given classifier is dropped.
    classifier = Classifier(kind.Family(), kind.Genus(), kind.Species());
    const Point place = RoundPoint(position);
    // Whatever a missing or broken gallery throws ends here as text, so the caller has to look at
    // constructionError.
    try {
        if (hasOwnPixels)
            image =
                std::make_unique<ClonedEntityImage>(gallery, plane, place, uint32_t(firstImage), uint32_t(imageCount));
        else
            image = std::make_unique<EntityImage>(gallery, imageCount, plane, place, uint32_t(firstImage), 0);
        storedPlane = plane;
        AddDefaultHandlePoints();
        TakeImageSize();
    } catch (const BasicException& exception) {
        constructionError = exception.what();
    } catch (...) {
        constructionError = "NLE0008: Unknown exception caught in simple agent constructor";
    }
}

bool SimpleAgent::Write(QuillarksArchive& archive) const {
    if (!Agent::Write(archive)) return false;
    archive.Write(storedPlane);
    WriteOldTint(archive, image.get());
    // The mark is true for an image with pixels of its own, or one the archive has substituted.
    archive.Write(image && (!image->galleryByName || archive.WasSubstituted(*image)));
    return true;
}

bool SimpleAgent::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest || !Agent::Read(archive)) return false;
    archive.Read(storedPlane);
    // Tint is virtual, so a derived class can prepare its image first, as the pointer does.
    if (TintManager tint; ReadOldTint(archive, tint)) Tint(&tint, 0, false);
    // Whether the image has pixels of its own: it knows that itself.
    if (archive.GetVersion() >= Since::OwnPixelsMark) archive.Get<bool>();
    return true;
}

void SimpleAgent::Update() {
    Agent::Update();
    if (!image) return;
    image->StepAnimation();
    // The new frame may have another size than the last.
    TakeImageSize();
}

void SimpleAgent::MoveTo(Vector2 newPosition) {
    Agent::MoveTo(newPosition);
    // The image sits on whole pixels, while the agent's position keeps its fraction.
    if (image) image->SetPosition(RoundPoint(newPosition));
}
