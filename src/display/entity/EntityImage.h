#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "common/Exceptions.h"
#include "common/Geometry.h"
#include "display/engine/ShaderParameters.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/TintManager.h"
#include "persistence/FilePath.h"
#include "persistence/PersistentObject.h"

class Agent;
class Bitmap;
class Line;
class Sprite;
struct LineStyle;
struct Look;

// The picture of an agent, of one of its parts, or of a part of a creature's body: a gallery, which of its images is
// shown, where, and with which effects. Its sprite draws it.
//
// Images are counted from the first one of the gallery, but where "pose" is said: poses count from the base image, and
// the frames of an animation from the pose. An image without a gallery shows nothing; every operation accepts that.
class EntityImage : public PersistentObject {
  public:
    class EntityImageException : public NumberedException<int32_t> {
      public:
        using NumberedException::NumberedException;
    };

    static constexpr uint8_t LoopMarker = 255;

    // With a sprite and nothing to show, for an archive to fill.
    EntityImage();
    // Shows the base image. Throws when there is no such gallery. An image count of 0 stands for all from the base
    // image on.
    EntityImage(const FilePath& galleryName, int32_t imageCount, int32_t plane, Point position, uint32_t baseImage,
                int32_t auxImage);
    ~EntityImage() override;
    EntityImage(const EntityImage&) = delete;
    EntityImage& operator=(const EntityImage&) = delete;

    const char* GetClassName() const override { return "EntityImage"; }
    bool Write(QuillarksArchive& archive) const override;
    // Archives that know no tints get a copy with tinted pixels.
    std::unique_ptr<PersistentObject> GetWriteSubstitute(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // --- Place ---

    virtual void SetPosition(Point newPosition);
    virtual void SetPlane(int32_t newPlane);
    // The layer in front of the world, as DrawableObject has it, and the agent whose picture it is.
    virtual void SetFloating(int32_t value, const Agent* agent);
    void SetCameraShy(bool isShy);
    int32_t GetPlane() const;

    // In the main camera's views, or out of them. Cloned images are shown only when forced.
    void LinkToCamera(bool force);
    void Unlink();

    // --- Gallery and images ---

    // Throws when there is no such file, and gives false for one without images: the old gallery stays. Switches a tint
    // off.
    virtual bool SetGallery(const FilePath& name, uint32_t newBaseImage, uint32_t newImageCount, bool resetPose);
    // For a gallery that holds one whole picture, which is then cut into cells.
    void SetBlockSize(Size size);
    // The gallery has other images now: image numbers beyond them are set right. False when it is not this image's.
    bool OnGalleryChanged(Gallery* gallery);
    // Before the gallery lets go of its images.
    void ReleaseGalleryBitmaps(const Gallery& gallery);
    virtual uint32_t GetBaseImage() const { return baseImage; }
    // Null when there is none.
    std::shared_ptr<Bitmap> FindPoseBitmap(int32_t pose) const;
    // Does the gallery keep 32-bit pixels in its file?
    bool UsesWideFormat() const;
    // Writes the gallery as it is now.
    void SaveGallery(const FilePath& path) const;

    // Makes the sprite show the current image. In the standard dialect it throws a GalleryException for an image that
    // the gallery lacks.
    void UpdateImage();
    // Ends the animation and shows the pose. False, with nothing changed, when there is none.
    bool ShowPose(int32_t pose);
    // From where further poses count. False, with nothing changed, when an image of the running animation would be
    // missing.
    bool SetBase(uint32_t pose);

    // Do all frames exist, and does a loop lead back? What SetAnimation does not take counts as well: it ends an
    // animation.
    bool CanAnimate(std::span<const uint8_t> frames) const;
    // Poses to show one after another. A loop marker leads back to the position that follows it, or to the start.
    // Anything but 1 to 100 frames ends the running animation.
    void SetAnimation(const uint8_t* frames, size_t count);
    // In ticks for each frame; 0 changes nothing.
    void SetAnimationRate(uint8_t rate);
    // Once a tick.
    void StepAnimation();
    // For agents that turn: the running animation goes on with the images that lie so much further on, if they exist.
    void TurnAnimation(uint32_t newFacing);
    bool IsAnimationOver() const { return animationLength == 0; }

    // --- Images on top, from further galleries under keys of their own ---

    void SetOverlayGallery(const FilePath& name, int32_t key);
    // On layers 1 to 3; index -1 hides them all. False when there is no such image.
    bool SetOverlayImage(int32_t index, int32_t layer, int32_t key);
    // From one layer; on the lowest one the image itself shows again.
    void RemoveOverlayImage(size_t layer);
    // From an image that this one is about to replace.
    void TakeOverlaysAndLines(EntityImage& old);

    // --- Effects ---

    virtual void SetScale(float factor, bool on);
    // A size of 0 stands for the image's own.
    virtual void SetStretch(Size size, bool on);
    virtual void SetShadow(int32_t transparency, Point offset, bool on);
    void SetAlpha(int32_t transparency, bool on);
    void SetRotation(uint16_t degrees);
    // A point of the image to turn it about, or none for its centre.
    void SetRotationPivot(const std::optional<Vector2>& pivot);
    void SetOutline(uint8_t red, uint8_t green, uint8_t blue, int32_t width);
    void ClearOutline();
    void SetMirrored(bool on);
    void SetFlipped(bool on);
    // An empty name takes the shader off, and its bleed with it.
    void SetShader(const std::string& name, const std::optional<ShaderParameters>& parameters);
    void SetShaderBleed(const ShaderBleed& bleed);
    // On the side where it reaches farthest.
    int32_t GetLargestShaderBleed() const;
    // All of these at once. Whoever changes the look of the sprite itself sets it here again.
    void SetLook(const Look& look);
    const Look& GetLook() const;
    // The look of another image, and the views that show it.
    void TakeLook(const EntityImage& other);
    // Puts the tint below into effect.
    virtual void ApplyTint();
    // Is there anything that only newer archives can hold?
    virtual bool NeedsExtendedFormat() const;

    void AddLine(Point from, Point to, const LineStyle& style);
    void ClearLines();

    // --- Questions ---

    // Does the point of the world lie on a transparent pixel, or outside?
    bool IsPixelTransparent(Point point) const;
    // What the current image covers of the world, without its effects.
    Rect GetArea() const { return MakeArea(position, imageSize); }

    // --- State. Whoever changes it directly calls the operation that puts it into effect ---

    const std::unique_ptr<Sprite> sprite;  // has the plane, the layer, the look, and what is drawn
    Point position;                        // of the top left corner in the world
    bool linked = true;                    // shown by cameras
    bool wasLinked = false;                // before the last Unlink

    FilePath galleryName;  // in lower case
    // Cloned images have a gallery of their own instead, and are not linked to cameras by themselves.
    bool galleryByName = true;
    Size blockSize;
    uint32_t currentImage = 0;
    uint32_t poseImage = 0;
    uint32_t baseImage = 0;
    uint32_t imageCount = 0;  // from the base image on
    uint32_t auxImage1 = 0;   // both are only kept
    uint32_t auxImage2 = 0;
    Size imageSize;  // of the current image

    std::array<uint8_t, 100> animation{};
    int32_t animationLength = 0;
    int32_t animationPosition = 0;
    int32_t animationRate = 1;  // in ticks for each frame
    int32_t animationTick = 0;
    uint32_t facing = 0;  // see TurnAnimation; not stored, since whoever turns says it once a tick

    std::map<int32_t, FilePath> overlayGalleryNames;
    int32_t overlayImage = -1;  // the last one set

    bool tinted = false;
    TintAmounts tint;

  protected:
    void Init(int32_t newPlane, Point newPosition, uint32_t newBaseImage, int32_t auxImage, int32_t newImageCount);
    void TakeGallery(GalleryShare gallery);
    // Cuts a whole picture into blocks, and tells all agents that show it. False when there is nothing to cut.
    bool SplitGallery();
    // From a gallery that is cut already, when there is no block size.
    void TakeCellSize();
    void UpdateBound();
    // Ends at the edge of all coordinates.
    static Rect MakeArea(Point corner, Size size);
    // Only for images that can do without a gallery an archive may leave out its name.
    virtual bool NeedsGallery() const { return true; }
    // Takes a gallery while the image is read. The file may be gone by now, or have fewer images: that is reported once
    // for each file, and the image makes do with what there is.
    virtual void TakeStoredGallery(const FilePath& name, const std::function<bool()>& take);

  private:
    uint32_t GetGalleryCount() const;
    bool IsOwnImage(uint64_t image) const;
    // Not there, in a dialect that minds.
    bool IsRefused(uint64_t image) const;
    void ShowFrame(uint8_t frame);
    bool PutOnLayer(const Gallery& gallery, uint32_t image, size_t layer);
    void ShowLayers();

    // EntityImageArchive.cpp: what is stored, and what of it is more than a field.
    template <typename Self, typename Walk>
    static void ListFields(Self& image, Walk& walk);
    void WriteBaseImage(QuillarksArchive& archive) const;
    void ReadBaseImage(QuillarksArchive& archive);
    void WriteOverlays(QuillarksArchive& archive) const;
    void ReadOverlays(QuillarksArchive& archive);
    bool HasFurtherOverlays() const;
    void TakeStoredFile(QuillarksArchive& archive);
    void TakeStoredOverlay(const FilePath& name, int32_t key);
    void CheckStoredValues();
    void WriteOldEffect(QuillarksArchive& archive) const;
    void ReadOldEffect(QuillarksArchive& archive);

    std::vector<std::unique_ptr<Line>> lines;
};
