#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>

#include "creature/body/BodyPartFiles.h"
#include "creature/body/BodyPartOverlay.h"
#include "display/entity/EntityImage.h"

class TintManager;

// The directions that a creature and its head can face.
enum class Facing : uint8_t { North = 0, South = 1, East = 2, West = 3 };

// The image of one part of a creature's body. Each part has sixteen pictures, four for each direction, and wears
// clothes.
class BodyPart : public EntityImage {
  public:
    enum Number : int32_t {
        HeadPart = 0,
        TorsoPart = 1,
        LeftThigh = 2,
        LeftShin = 3,
        LeftFoot = 4,
        RightThigh = 5,
        RightShin = 6,
        RightFoot = 7,
        LeftHumerus = 8,
        LeftRadius = 9,
        RightHumerus = 10,
        RightRadius = 11,
        TailRoot = 12,
        TailTip = 13,
        LeftEar = 14,
        RightEar = 15,
        Hair = 16,
        PartCount = 17,
    };
    // Four sets of pictures: the sizes of the belly, the places of the ears.
    static constexpr int32_t ImagesPerSet = 16;
    static constexpr int32_t MostImages = 4 * ImagesPerSet;
    // What the angle can be besides 0 to 3.
    enum Angle : int32_t { TowardsViewer = 4, AwayFromViewer = 5 };

    // To be read.
    BodyPart() = default;
    // With mirroring, a part that faces west shows its east picture mirrored.
    BodyPart(const FilePath& gallery, int32_t plane, uint32_t baseImage, const BodyPartKind& kind, bool isMirroring);

    const char* GetClassName() const override { return "BodyPart"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    virtual void SetDirection(Facing direction);
    // By its number in the part's own file.
    void ShowImage(int32_t image);
    // The picture that is shown, from 0 to 15: another one than the pose when it is drawn mirrored.
    int32_t GetShownPose() const;

    // --- Clothes ---

    // Loads them, after the part has changed what it is; and tints them again.
    void ApplyClothing();
    // An outfit from one of the part's files; none takes it off.
    void Wear(int32_t set, int32_t layer, int32_t file);
    void StoreClothing();
    void RestoreStoredClothing();
    // The tint is one of the world's.
    void TintClothing(int32_t tint, int32_t set, int32_t file);

    bool NeedsExtendedFormat() const override;
    // The file that its pictures came from when it was made, without its extension.
    const std::string& GetBaseFileName() const { return baseFileName; }
    // For one that has got the pictures of another variant. It stays what it is.
    void UpdateBaseFileName(int32_t variant);

    BodyPartKind kind;
    int32_t angle = 0;
    int32_t pose = 0;  // as its joints and its clothes have it
    bool isMirroring = false;
    std::unique_ptr<BodyPartOverlay> overlay;
    std::map<std::pair<int32_t, int32_t>, int32_t> clothingTints;  // by file and outfit

  protected:
    // The images of a whole body are made anew after it was read: nobody misses them before.
    void TakeStoredGallery(const FilePath& name, const std::function<bool()>& take) override;

  private:
    void MirrorLayers();
    bool ApplyClothingTint(int32_t tint, int32_t set, int32_t file);

    int32_t mirroredPose = 0;  // the picture that stands for the pose when it is drawn mirrored
    std::string baseFileName;
    int32_t baseFileAge = 0;  // when it was made; not kept
    bool reserved = false;    // only kept
};
