/*
 * Pairs the image of a compound part with a second one that carries a camera, and keeps both in
 * step. Showing, hiding, posing and archiving go through the base class first and then to the
 * camera image. The base class also reaches that image through GetFrontImages, for position, plane
 * and mirroring. Either image may be missing, so each use checks for it.
 */
#include "agents/parts/CameraPart.h"

#include "common/Numbers.h"
#include "display/cameras/RemoteCamera.h"
#include "display/entity/EntityImageWithEmbeddedCamera.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

namespace {

const RegisterPersistent<CameraPart> registration("CameraPart");

}  // namespace

CameraPart::CameraPart() {
    flags = AnyPart | CameraView;
}

CameraPart::CameraPart(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane, Size view,
                       Size picture)
    : CompoundPart(gallery, firstImage, offset, relativePlane, 0),
      cameraImage(std::make_unique<EntityImageWithEmbeddedCamera>(
          gallery, relativePlane, Point{RoundToInteger(offset.x), RoundToInteger(offset.y)}, uint32_t(firstImage), view,
          picture)) {
    flags = AnyPart | CameraView;
    // Archives hold images without a gallery only of this class.
    if (gallery.GetName().empty()) image = std::make_unique<EntityImageWithEmbeddedCamera>();
}

CameraPart::~CameraPart() = default;

bool CameraPart::Write(QuillarksArchive& archive) const {
    CompoundPart::Write(archive);
    archive.WriteObject(cameraImage);
    return true;
}

bool CameraPart::Read(QuillarksArchive& archive) {
    if (!CompoundPart::Read(archive)) return false;
    archive.ReadObject(cameraImage);
    // The view is shown or hidden as the image around it was stored. Without such an image it
    // stays as the archive left it.
    if (image) ShowPicture(image->linked);
    return true;
}

void CameraPart::Show() {
    CompoundPart::Show();
    ShowPicture(true);
}

void CameraPart::Hide() {
    CompoundPart::Hide();
    ShowPicture(false);
}

// A view without an image around it has nothing else that could be linked.
void CameraPart::ShowPicture(bool isShown) {
    if (!cameraImage) return;
    cameraImage->linked = isShown;
    cameraImage->UpdatePicture();
}

bool CameraPart::ShowPose(int32_t pose) {
    // A pose that the outer image refuses, or a missing outer image, leaves the view's pose as it
    // was.
    if (!CompoundPart::ShowPose(pose)) return false;
    if (cameraImage) cameraImage->ShowPose(pose);
    return true;
}

Camera* CameraPart::GetCamera() const {
    return cameraImage ? cameraImage->GetCamera() : nullptr;
}

CameraPart::FrontImages CameraPart::GetFrontImages() const {
    return {cameraImage.get()};
}
