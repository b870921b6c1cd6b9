#include "display/entity/EntityImage.h"

#include "display/scene/Sprite.h"

EntityImage::~EntityImage() = default;

bool EntityImage::Write(QuillarksArchive&) const {
    return false;
}

std::unique_ptr<PersistentObject> EntityImage::GetWriteSubstitute(QuillarksArchive&) const {
    return nullptr;
}

bool EntityImage::Read(QuillarksArchive&) {
    return false;
}

void EntityImage::SetPosition(Point newPosition) {
    position = newPosition;
}

void EntityImage::SetPlane(int32_t newPlane) {
    plane = newPlane;
}

void EntityImage::SetFloating(int32_t value) {
    floating = value;
}

bool EntityImage::SetGallery(const FilePath&, uint32_t, uint32_t, bool) {
    return false;
}

void EntityImage::SetScale(float, bool) {}
void EntityImage::SetStretch(Size, bool) {}
void EntityImage::SetShadow(int32_t, Point, bool) {}
void EntityImage::ApplyTint() {}
void EntityImage::ApplyShader() {}

bool EntityImage::HasDrawingEffects() const {
    return false;
}
