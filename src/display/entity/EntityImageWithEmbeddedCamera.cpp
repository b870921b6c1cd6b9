/*
 * Builds an image that carries a RemoteCamera, whose picture is drawn as a sprite in front of it.
 * The base EntityImage is built, moved or stored first, then the same is done for the camera. An
 * image made for an archive has no camera until Read brings one, so the methods check for null.
 * The linked state of the base decides in UpdatePicture whether the main camera draws the picture.
 */
#include "display/entity/EntityImageWithEmbeddedCamera.h"

#include <algorithm>

#include "common/ErrorReport.h"
#include "common/Numbers.h"
#include "display/cameras/CameraSprite.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/RemoteCamera.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

namespace {

const RegisterPersistent<EntityImageWithEmbeddedCamera> registration("EntityImageWithEmbeddedCamera");

constexpr char errorSource[] = "EntityImageWithEmbeddedCamera::EntityImageWithEmbeddedCamera";

// Where an EntityImageException was raised.
constexpr int32_t noCamera = 74;

// The reason goes to the error message alone; the exception carries the catalogue's text and
// noCamera.
[[noreturn]] void ThrowNoCamera(const std::string& reason) {
    ShowErrorMessage(reason, errorSource);
    throw EntityImage::EntityImageException(BuildErrorMessage("display_engine", 17, errorSource), noCamera);
}

}  // namespace

EntityImageWithEmbeddedCamera::EntityImageWithEmbeddedCamera() = default;
EntityImageWithEmbeddedCamera::~EntityImageWithEmbeddedCamera() = default;

EntityImageWithEmbeddedCamera::EntityImageWithEmbeddedCamera(const FilePath& gallery, int32_t plane, Point position,
                                                             uint32_t baseImage, Size view, Size picture)
    : EntityImage(gallery, 0, plane, position, baseImage, int32_t(baseImage)) {
    // A view of 100 by 80 with a picture of 120 by 60 shows 100 by 60. A zero or negative side is
    // refused before a camera is made.
    const Size shown = {std::min(picture.width, view.width), std::min(picture.height, view.height)};
    if (shown.width <= 0 || shown.height <= 0) ThrowNoCamera("A camera's view and picture need a size");
    // Callers get a camera's failure as an EntityImageException, the same type as for a missing
    // size.
    try {
        camera = std::make_unique<RemoteCamera>(MakeArea(position, view), MakeArea(position, shown), "",
                                                WrappingSubtract(plane, 1));
    } catch (const Camera::CameraException& exception) {
        ThrowNoCamera(exception.what());
    }
}

bool EntityImageWithEmbeddedCamera::Write(QuillarksArchive& archive) const {
    EntityImage::Write(archive);
    archive.WriteObject(camera);
    return true;
}

bool EntityImageWithEmbeddedCamera::Read(QuillarksArchive& archive) {
    // The order is that of Write: the base, then the camera.
    if (!EntityImage::Read(archive)) return false;
    archive.ReadObject(camera);
    if (camera) camera->Register();
    return true;
}

void EntityImageWithEmbeddedCamera::SetPosition(Point newPosition) {
    EntityImage::SetPosition(newPosition);
    if (camera) camera->GetSprite().SetBound(MakeArea(newPosition, camera->GetPictureSize()));
}

void EntityImageWithEmbeddedCamera::SetPlane(int32_t newPlane) {
    EntityImage::SetPlane(newPlane);
    if (!camera) return;
    // The picture takes its place in the order anew, in front of the image.
    camera->GetSprite().plane = newPlane;
    // Removed even when the image is linked, since UpdatePicture then adds it again under the new
    // plane.
    GetMainCamera().RemoveDrawable(&camera->GetSprite());
    UpdatePicture();
}

void EntityImageWithEmbeddedCamera::UpdatePicture() {
    if (!camera) return;
    if (linked)
        GetMainCamera().AddDrawable(&camera->GetSprite());
    else
        GetMainCamera().RemoveDrawable(&camera->GetSprite());
}

void EntityImageWithEmbeddedCamera::SetFloating(int32_t value, const Agent* agent) {
    EntityImage::SetFloating(value, agent);
    if (!camera) return;
    camera->GetSprite().agent = agent;
    camera->GetSprite().floating = value;
    camera->GetSprite().MarkChanged();
}
