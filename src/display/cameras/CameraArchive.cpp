// The saved form of all cameras. What was added to it is written and read by the version of the archive.

#include <algorithm>
#include <cmath>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Dialect.h"
#include "display/cameras/CameraSprite.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/RemoteCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/entity/EntityImage.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

// A side of 20000 in an archive becomes 16384, and one of -7 becomes -1.
constexpr int32_t longestSide = 16384;
// No view can lie farther out, and no way from there to anywhere else overflows.
constexpr int32_t farthest = 1 << 29;

// Write and Read both ask this, so they agree on the form. The plain form has one file name where
// the full one has two backgrounds and what comes after them. Read asks hasOldStart as well,
// because archives that old hold the full form in either case.
bool HasPlainBackground(const QuillarksArchive& archive) {
    return theDialect == Dialect::Brinelings && archive.GetVersion() < Since::NoBrinelingsForm;
}

// -1 stands for no size. Scripts make cameras that are larger than any picture, and worlds hold them.
Size ReadSize(QuillarksArchive& archive) {
    const auto size = archive.Get<Size>();
    return {std::clamp(size.width, -1, longestSide), std::clamp(size.height, -1, longestSide)};
}

// The limit holds in both directions. With the usual one, the difference of two points is at most
// 2^30, which an int32_t still holds. A limit of 1 turns the stored value into a sign, as Read
// wants for the scroll direction.
Point ReadPoint(QuillarksArchive& archive, int32_t limit = farthest) {
    const auto point = archive.Get<Point>();
    return {std::clamp(point.x, -limit, limit), std::clamp(point.y, -limit, limit)};
}

// Both corners go through the clamp of ReadPoint. They are not sorted: a right edge that lies
// before the left one stays there.
Rect ReadRect(QuillarksArchive& archive) {
    const Point first = ReadPoint(archive);
    const Point last = ReadPoint(archive);
    return {first.x, first.y, last.x, last.y};
}

const PersistentObject* GetPointerImage() {
    const Agent* const pointer = GetAgentManager().GetPointer().Get();
    return pointer ? pointer->GetMainImage() : nullptr;
}

}  // namespace

// The order of these five values is the format. ReadBackground takes them in the same order, and
// also takes the tile count, although it drops it. A change here needs the same change there.
void Camera::WriteBackground(QuillarksArchive& archive, const BackgroundLayer& layer, const FilePath& file) {
    archive.Write(layer.view);
    archive.Write(layer.origin);
    archive.Write(layer.tileCount);
    archive.Write(layer.pixelSize);
    archive.Write(file);
}

void Camera::ReadBackground(QuillarksArchive& archive, BackgroundLayer& layer, FilePath& file) {
    archive.Read(layer.view);
    layer.origin = ReadPoint(archive);
    archive.Get<Size>();  // tiles
    storedBackgroundSize = ReadSize(archive);
    FilePath stored;
    archive.Read(stored);
    file = ResolveStoredBackground(stored);
    sprite->SetBound({0, 0, storedBackgroundSize.width, storedBackgroundSize.height});
    // The whole record has been taken from the archive by now, so leaving without a picture does
    // not put what follows out of step.
    if (!layer.SetImage(file)) return;
    // The area is the stored size and not that of the picture. Both flags go off and the area is
    // set before UpdateSize is called.
    layer.sizeFromImage = layer.clipToImage = false;
    layer.area = storedBackgroundSize;
    layer.UpdateSize();
}

// The counterpart of the short branch in Write, which saves no layers. The file is looked up again
// by its name without the extension: "a.b.c" is looked up as "a.b". A name without a dot, or a
// file that does not exist, leaves the background empty.
void Camera::ReadPlainBackground(QuillarksArchive& archive) {
    FilePath stored;
    archive.Read(stored);
    background = {};
    const std::string& name = stored.GetName();
    if (const size_t dot = name.rfind('.'); dot != std::string::npos)
        if (const FilePath file = ResolveBackgroundFile(name.substr(0, dot)); file.Exists()) background = file;
    const DisplayEngine& engine = GetDisplayEngine();
    // A side below 1 stands for no size and is replaced by that of the surface, separately for
    // width and height: {-1, 300} on a surface 800 wide gives {800, 300}.
    const Size size = {viewSize.width < 1 ? engine.GetSurfaceWidth() : viewSize.width,
                       viewSize.height < 1 ? engine.GetSurfaceHeight() : viewSize.height};
    sprite->SetBound({0, 0, size.width, size.height});
    BackgroundLayer& layer = sprite->GetBackground();
    layer.origin = {};
    if (layer.SetImage(background)) {
        layer.sizeFromImage = layer.clipToImage = false;
        layer.area = size;
        layer.UpdateSize();
    }
    UpdateViewRect();
}

// The order of the calls is the format, and Read must take the same values in the same order. A
// new value goes to the end, behind a check of the version that stands in both methods.
bool Camera::Write(QuillarksArchive& archive) const {
    archive.Write(hidesCameraShy);
    archive.Write(panning.velocity);
    // Not panning.remaining: a step is taken off that as soon as it begins, and stepTime and
    // fractions are not saved. Without GetPanLeft, a world saved in the middle of a step would
    // lose the pixels still to go.
    archive.Write(GetPanLeft());
    archive.Write(panning.travelled);
    archive.Write(panning.spare);
    archive.Write(viewSize);
    archive.Write(viewRect);
    archive.Write(position);
    archive.Write(trackedAgent);
    archive.Write(tracking.percentages);
    archive.Write(tracking.style);
    archive.Write(tracking.targetInside);
    archive.Write(tracking.lastPosition);
    archive.Write(tracking.lastMetaRoomId);
    archive.Write(tracking.transition);
    archive.Write(dragging);
    archive.Write(dragAnchor);
    archive.WriteObject(GetPointerImage());
    archive.Write(scrolling.speed);
    archive.Write(scrolling.stepIndex);
    archive.Write(scrolling.direction);
    archive.Write(backgroundPending);
    archive.Write(frozen);
    // The short form ends here. Input and maximum size are not written, and Read returns at the
    // same place.
    if (HasPlainBackground(archive)) {
        archive.Write(background);
        return true;
    }
    WriteBackground(archive, sprite->GetBackground(), background);
    WriteBackground(archive, sprite->GetHiddenBackground(), previousBackground);
    const int32_t version = archive.GetVersion();
    if (version >= Since::CameraInput) archive.Write(inputEnabled);
    if (version >= Since::CameraSizes) archive.Write(maximumSize);
    return true;
}

// False means that the archive is too old, and is given back before a value is taken or a member
// changed. The Read methods of the two derived cameras pass it on.
bool Camera::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    if (version < Since::Oldest) return false;
    const bool hasOldStart = version < Since::PlainCameraStart;
    const bool isMossbrook = theDialect == Dialect::Mossbrook;
    // These values are not used, but they have to be taken to get to the first one that is.
    if (hasOldStart)
        for (int i = 0; i < 12; ++i) archive.Get<int32_t>();
    archive.Read(hidesCameraShy);
    sprite->handler.hidesCameraShy = hidesCameraShy;
    if (hasOldStart && isMossbrook) archive.Get<int32_t>();
    // The reset also clears stepTime and fractions, which the archive does not hold. A restored
    // pan therefore begins with a fresh step, and remaining holds the whole way left.
    panning = {};
    panning.velocity = ReadPoint(archive);
    panning.remaining = ReadPoint(archive);
    panning.travelled = ReadPoint(archive);
    archive.Read(panning.spare);
    // The maximum size is the view size at first. Archives from Since::CameraSizes on replace it
    // at the end.
    viewSize = maximumSize = ReadSize(archive);
    viewRect = ReadRect(archive);
    position = ReadPoint(archive);
    archive.Read(trackedAgent);
    archive.Read(tracking.percentages);
    archive.Read(tracking.style);
    archive.Read(tracking.targetInside);
    archive.Read(tracking.lastPosition);
    archive.Read(tracking.lastMetaRoomId);
    archive.Read(tracking.transition);
    archive.Read(dragging);
    archive.Read(dragAnchor);
    archive.SkipObject<EntityImage>();  // the pointer's image, which the pointer has itself
    scrolling = {};
    scrolling.speed = ReadPoint(archive);
    scrolling.stepIndex = ReadPoint(archive);
    // Scroll multiplies the speed by this, so it has to stay within -1 and 1.
    scrolling.direction = ReadPoint(archive, 1);
    archive.Read(backgroundPending);
    archive.Read(frozen);

    if (!hasOldStart && HasPlainBackground(archive)) {
        ReadPlainBackground(archive);
        return true;
    }
    ReadBackground(archive, sprite->GetBackground(), background);
    ReadBackground(archive, sprite->GetHiddenBackground(), previousBackground);
    if (hasOldStart) {
        // True means that the second record was the one on show. Layers and file names are swapped
        // together, so that each file still belongs to its layer.
        if (archive.Get<bool>()) {
            sprite->SwapBackgrounds();
            std::swap(background, previousBackground);
        }
        if (isMossbrook) {
            archive.Get<int32_t>();
            archive.Read(inputEnabled);
        }
        needsRedraw = true;
    } else if (version < Since::PlainCameraEnd) {
        // Archives from PlainCameraStart up to PlainCameraEnd hold one more integer here. It is
        // taken and dropped, or the values after it would be read from the wrong place.
        archive.Get<int32_t>();
    }
    if (version >= Since::CameraInput) archive.Read(inputEnabled);
    if (version >= Since::CameraSizes) maximumSize = ReadSize(archive);
    return true;
}

bool MainCamera::Write(QuillarksArchive& archive) const {
    Camera::Write(archive);
    archive.Write(int32_t(remoteCameras.size()));
    for (const RemoteCamera* const camera : remoteCameras) archive.WriteObject(camera);
    return true;
}

bool MainCamera::Read(QuillarksArchive& archive) {
    // How the program runs now, and not how it ran when the world was saved.
    const bool isFrozen = frozen;
    if (!Camera::Read(archive)) return false;
    frozen = isFrozen;
    // These two had to be read to keep the place in the archive, but they belong to the session
    // that saved them. With backgroundPending set, Update would not move the view.
    dragging = false;
    backgroundPending = false;
    // The zoom is not saved, and nobody waits for the rest of a pan: what was going to be in the middle of the view is
    // there.
    const Size size = GetViewSize();
    // Keeps the middle and not the corner. A saved view at x 100, 800 wide, with 40 still to pan,
    // had 540 as its coming middle. If the view is 600 wide now, the corner becomes 100 + 400 -
    // 300 + 40 = 240, and the middle is 540 again.
    position.x += (viewRect.right - viewRect.left) / 2 - size.width / 2 + panning.remaining.x;
    position.y += (viewRect.bottom - viewRect.top) / 2 - size.height / 2 + panning.remaining.y;
    // Only after the remaining way has been added to the position, since this clears it.
    EndPan();
    UpdateViewRect();
    // A count of zero or less reads no cameras. An object that cannot be read stops the loading
    // with an exception, while one that is null is passed over.
    for (auto count = archive.Get<int32_t>(); count > 0; --count) {
        RemoteCamera* camera = nullptr;
        if (!archive.ReadObject(camera)) throw QuillarksArchive::Exception("KXA0021: camera of nobody");
        if (camera) camera->Register();
    }
    return true;
}

bool RemoteCamera::Write(QuillarksArchive& archive) const {
    Camera::Write(archive);
    archive.Write(pictureSize);
    archive.Write(sprite->bound);
    archive.Write(sprite->plane);
    archive.Write(sprite->GetScale());
    return true;
}

bool RemoteCamera::Read(QuillarksArchive& archive) {
    if (!Camera::Read(archive)) return false;
    pictureSize = ReadSize(archive);
    sprite->SetBound(ReadRect(archive));
    archive.Read(sprite->plane);
    // Taken from the archive all the same, because it was written there.
    archive.Get<Vector2>();  // the scale, which follows from the sizes
    // The position is the one it has already: the call is for the clamp and for the new view
    // rectangle.
    MoveTo(position);
    UpdateScale(244);
    return true;
}
