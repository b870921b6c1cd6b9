#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "common/Exceptions.h"
#include "common/MemoryMappedFile.h"
#include "display/galleries/Gallery.h"

// Puts the images of all body parts of a creature together into one gallery. The images lie in a file of their own that
// is mapped, and deleted with this object. A body of 16-bit parts is built in many short steps, one for each tick, so
// that a birth does not hold up the game; one with 32-bit parts at once.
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

    // One step. The whole body when this was the last, else null.
    Gallery* AddCompressedCreature(const std::string& name, uint32_t ownerId, FirstImages& firstImages);

    // There is nothing more to do, whether a body came of it or not.
    bool HasEnded() const { return failed || step == Step::Ended; }
    bool HasFailed() const { return failed; }

  private:
    enum class Step { ClaimBlock, ReserveHeaders, WriteImages, WriteHeaders, Finish, Ended };

    Gallery* BuildS32Composite(const std::string& name, uint32_t ownerId, FirstImages& firstImages);
    void GrowBlock(uint64_t size);
    // False when the block is taken.
    bool ClaimBlock(uint32_t ownerId, uint32_t flags);
    void WritePartHeaders(size_t part);
    void DiscardParts();

    std::string path;
    MemoryMappedFile file;
    uint32_t blockSize = 0;
    Step step = Step::ClaimBlock;
    bool failed = false;
    size_t partIndex = 0;        // that the next step writes headers of
    uint32_t imageCount = 0;     // written so far
    uint32_t compositeSize = 0;  // from the start of the file
    std::array<Gallery, PartCount> parts;
    std::unique_ptr<Gallery> composite;
};

namespace SharedGallery {

// Builds the body, one step or all, and makes it known by its name. True once it is.
bool CreateGallery(CreatureGallery& creature, const std::string& name, uint32_t ownerId,
                   CreatureGallery::FirstImages& firstImages, bool runToEnd);

}  // namespace SharedGallery
