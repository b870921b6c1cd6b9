#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common/Exceptions.h"
#include "common/File.h"
#include "display/galleries/Gallery.h"
#include "display/images/TintManager.h"

// Puts the images of all body parts of a creature together into one gallery. The images lie in a file of their own that
// is mapped, and deleted with this object. The work is done in many short steps, one for each tick, so that a birth
// does not hold up the game. Between them the parts must not change.
class CreatureGallery {
  public:
    class CreatureGalleryException : public NumberedException<int32_t> {
      public:
        using NumberedException::NumberedException;
    };

    static constexpr size_t PartCount = 17;
    // For each body part, where its images begin in the whole.
    using FirstImages = std::array<uint32_t, PartCount>;

    // The directory ends in a separator. 0 megabytes stand for 6; the file grows when a body needs more.
    CreatureGallery(const std::string& directory, uint32_t megabytes, const std::string& name);
    ~CreatureGallery();
    CreatureGallery(const CreatureGallery&) = delete;
    CreatureGallery& operator=(const CreatureGallery&) = delete;

    // Filled by the creature before the first step; empty again after the last.
    Gallery& GetPart(size_t part) { return parts[part]; }
    // Once it is filled.
    void TintPart(size_t part, TintManager& tint);

    // One step. The whole body when this was the last, else null. A failure is reported here, once.
    Gallery* AddCompressedCreature(const std::string& name, uint32_t ownerId, FirstImages& firstImages);

    // There is nothing more to do, whether a body came of it or not.
    bool HasEnded() const { return failed || step == Step::Ended; }
    bool HasFailed() const { return failed; }

  private:
    enum class Step { Start, CountImages, PlaceImages, WriteImages, EncodeImages, Finish, Ended };

    // A body of 16-bit parts keeps their runs.
    void AddRuns(FirstImages& firstImages);
    void WriteRuns(const Gallery& part);
    // With any 32-bit part all images become PNG data.
    void AddPngs(FirstImages& firstImages);
    void EncodeSomeImages();

    // Of the next part.
    void CountImages(FirstImages& firstImages);
    // Leaves room for the headers.
    void StartData(uint64_t headersSize);
    void AddData(std::string_view data);
    void MakeComposite(const std::string& name, uint32_t ownerId, uint32_t flags);
    void DiscardParts();

    std::string path;
    File file;
    Step step = Step::Start;
    bool failed = false;
    size_t partIndex = 0;     // that the next step works on
    uint32_t imageCount = 0;  // of the parts counted so far
    struct Source {
        Bitmap* image;
        const TintParameters* tint;
    };
    std::vector<Source> images;  // that become PNG data
    size_t imageIndex = 0;       // of the next one
    std::string headers;         // of the images written so far
    uint32_t dataOffset = 0;     // of the next image
    std::array<Gallery, PartCount> parts;
    std::array<TintParameters, PartCount> tints;  // that 32-bit parts still get
    std::unique_ptr<Gallery> composite;
};

namespace SharedGallery {

// Builds the body, one step or all, and makes it known by its name. True once it is.
bool CreateGallery(CreatureGallery& creature, const std::string& name, uint32_t ownerId,
                   CreatureGallery::FirstImages& firstImages, bool runToEnd);

}  // namespace SharedGallery
