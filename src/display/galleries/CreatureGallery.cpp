/*
 * Merges the images of a creature's body parts into one sprite file, step by step, and maps that
 * file as a single gallery. AddCompressedCreature does one piece of work per call: through AddRuns
 * for 16-bit parts, or through AddPngs as soon as one part has PNG data. Room for the headers is
 * left at the front, image data is appended behind it, and MakeComposite fills in the headers at
 * the end. The file position, dataOffset and headers therefore have to advance together.
 * SharedGallery::CreateGallery drives the steps and registers the result.
 */
#include "display/galleries/CreatureGallery.h"

#include <algorithm>

#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/MemoryMappedFile.h"
#include "display/galleries/SharedGallery.h"
#include "display/galleries/TintedGalleryCache.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"
#include "display/images/SpriteFileReader.h"
#include "display/images/SpriteFileWriter.h"
#include "platform/Files.h"

namespace {

constexpr uint32_t defaultMegabytes = 6;

// The file begins with the owner of the images, 0 for none, and the size that it was made with. The sprite file behind
// them counts its offsets from its own start.
constexpr uint32_t spriteFileStart = 8;
// Four bytes of flags and two of image count, as MakeComposite writes them.
constexpr uint32_t headersStart = 6;  // in the sprite file

// What one step encodes: some milliseconds of work. A body of very large images gets larger steps, or the creature
// would be without a body for too long.
constexpr size_t pixelsOfStep = 65536;
constexpr size_t maxEncodingSteps = 64;

[[noreturn]] void Fail(const char* reason) {
    throw CreatureGallery::CreatureGalleryException(reason, 0);
}

}  // namespace

CreatureGallery::CreatureGallery(const std::string& directory, uint32_t megabytes, const std::string& name)
    : path(directory + name + ".creaturegallery") {
    // The name holds that of the creature, which may come from another player.
    if (!IsPlainName(name)) throw CreatureGalleryException("Not the name of a file: " + name, 123);
    SetCreatureGalleryDirectory(directory);
    // The owner is 0 for now; 6 megabytes become 6291456 bytes. The shift is done in 32 bits, so
    // megabytes has to stay below 4096.
    const uint32_t start[] = {0, (megabytes == 0 ? defaultMegabytes : megabytes) << 20};
    platform::DeleteFile(path);
    try {
        file.Create(path);
        // What is not written takes no room on the disk.
        file.SetLength(start[1]);
        file.Write(start, sizeof start);
    } catch (const File::FileException& error) {
        throw CreatureGalleryException(error.what(), 123);
    }
}

CreatureGallery::~CreatureGallery() {
    // Taken out of the shared galleries while the composite still exists; members are destroyed
    // after this body.
    if (composite) RemoveCreatureGallery(*composite);
    platform::DeleteFile(path);
}

// 32-bit images wait with that until they are encoded: nothing needs to decode a whole part at once.
void CreatureGallery::TintPart(size_t part, TintManager& tint) {
    if (parts[part].flags & SpriteHasPngData)
        tints[part] = tint.GetParameters();
    else
        TintGallery(parts[part], tint);
}

Gallery* CreatureGallery::AddCompressedCreature(const std::string& name, uint32_t ownerId, FirstImages& firstImages) {
    if (HasEnded()) return nullptr;
    // Worked out anew on each call, so the flags of the parts have to stay the same until the end.
    const bool isWide = std::ranges::any_of(parts, [](const Gallery& part) { return part.flags & SpriteHasPngData; });
    try {
        if (step == Step::Finish)
            MakeComposite(name, ownerId, isWide ? SpriteHasPngData : SpriteHas565Pixels | SpriteHasRuns);
        else if (isWide)
            AddPngs(firstImages);
        else
            AddRuns(firstImages);
    } catch (const std::exception& error) {
        // HasEnded is true from here on, so later calls return null and the report comes once.
        failed = true;
        DiscardParts();
        FlightRecorder::Log(FlightRecorder::Error, "Body '%s': %s", name, error.what());
        ShowCatalogueError("display_engine", 1,
                           isWide ? "CreatureGallery::BuildS32Composite" : "CreatureGallery::AddCompressedCreature",
                           name);
    }
    return step == Step::Ended ? composite.get() : nullptr;
}

void CreatureGallery::CountImages(FirstImages& firstImages) {
    const uint32_t count = parts[partIndex].imageCount;
    // Parts with 10, 4 and 7 images begin at 0, 10 and 14. The limit below is that of the 16-bit
    // count in the file.
    firstImages[partIndex++] = imageCount;
    imageCount += count;
    if (imageCount > UINT16_MAX) Fail("too many images");
}

void CreatureGallery::StartData(uint64_t headersSize) {
    // For 100 PNG images with headers of 8 bytes this is 8 + 6 + 800 = 814, and dataOffset becomes
    // 806. The sum has 64 bits so that it cannot wrap before the check.
    const uint64_t start = spriteFileStart + headersStart + headersSize;
    if (start > UINT32_MAX || (start > file.GetLength() && !file.SetLength(uint32_t(start)))) Fail("too much data");
    file.Seek(uint32_t(start));
    dataOffset = uint32_t(start) - spriteFileStart;
}

void CreatureGallery::AddData(std::string_view data) {
    // The data goes to the current position, so nothing may seek between StartData and
    // MakeComposite.
    dataOffset += file.Write(data.data(), uint32_t(data.size()));
}

void CreatureGallery::AddRuns(FirstImages& firstImages) {
    // The call after the last part merely moves the step on. With 17 parts that makes 38 calls
    // here, and MakeComposite is the 39th.
    switch (step) {
        case Step::Start:
            step = Step::CountImages;
            break;
        case Step::CountImages:
            if (partIndex < PartCount) return CountImages(firstImages);
            step = Step::PlaceImages;
            break;
        case Step::PlaceImages: {
            uint64_t headersSize = 0;
            for (const Gallery& part : parts)
                for (const CompressedBitmap& image : part.GetCompressedBitmaps()) headersSize += GetHeaderSize(image);
            StartData(headersSize);
            partIndex = 0;
            step = Step::WriteImages;
            break;
        }
        case Step::WriteImages:
            if (partIndex < PartCount) return WriteRuns(parts[partIndex++]);
            step = Step::Finish;
            break;
        default:
            break;
    }
}

void CreatureGallery::WriteRuns(const Gallery& part) {
    std::string data;
    std::vector<uint16_t> buffer;
    for (CompressedBitmap& image : part.GetCompressedBitmaps()) {
        // The offset is set before the header is made from the image. Data not yet in the file
        // counts too: at offset 806, with 300 bytes gathered, the next image lies at 1106.
        image.SetDataOffset(dataOffset + uint32_t(data.size()));
        AppendHeader(headers, image);
        buffer.clear();
        const std::span<const uint16_t> words = image.GetImageWords(buffer);
        data.append(reinterpret_cast<const char*>(words.data()), words.size_bytes());
    }
    AddData(data);
}

void CreatureGallery::AddPngs(FirstImages& firstImages) {
    if (step == Step::Start) {
        while (partIndex < PartCount) CountImages(firstImages);
        for (size_t part = 0; part < PartCount; ++part) {
            // The parts come in the order in which firstImages was counted. The pointers lead into
            // the parts, which therefore must keep their bitmaps until the end.
            for (Bitmap& image : parts[part].GetBitmaps()) images.push_back({&image, &tints[part]});
            for (Bitmap& image : parts[part].GetCompressedBitmaps()) images.push_back({&image, &tints[part]});
        }
        StartData(images.size() * 8);
        step = Step::EncodeImages;
    }
    EncodeSomeImages();
    if (imageIndex == images.size()) step = Step::Finish;
}

void CreatureGallery::EncodeSomeImages() {
    size_t pixelCount = 0;
    for (const Source& source : images) pixelCount += source.image->GetPixelCount();
    // 8388608 pixels give a limit of 131072; a body of 4194304 or fewer gets 65536. An image is
    // never split, so a step can go beyond its limit.
    const size_t limit = std::max(pixelsOfStep, pixelCount / maxEncodingSteps);
    std::string data;
    std::vector<uint32_t> pixels;
    for (size_t encoded = 0; encoded < limit && imageIndex < images.size(); encoded += pixels.size()) {
        const auto& [source, tint] = images[imageIndex++];
        Bitmap& image = *source;
        pixels.assign(image.GetPixelCount(), 0);
        if (!image.ExportRgba(pixels.data(), {})) Fail("an image cannot be decoded");
        // It is not needed any more.
        if (image.Is32Bit()) image.SetEncodedPixels({});
        if (!tint->neutral) tint->TintPixels(pixels.data(), pixels.size());
        const std::string png = EncodePngToMemory(pixels.data(), image.GetWidth(), image.GetHeight(), PngEffort::Fast);
        if (png.empty()) Fail("an image cannot be encoded");
        AppendHeader(headers, dataOffset + uint32_t(data.size()), image.GetWidth(), image.GetHeight());
        data += png;
    }
    AddData(data);
}

void CreatureGallery::MakeComposite(const std::string& name, uint32_t ownerId, uint32_t flags) {
    const auto count = uint16_t(imageCount);
    file.Seek(0);
    file.Write(&ownerId, sizeof ownerId);
    file.Seek(spriteFileStart);
    file.Write(&flags, sizeof flags);
    file.Write(&count, sizeof count);
    // These must fit the room that StartData left, or they would overwrite the first image data.
    file.Write(headers.data(), uint32_t(headers.size()));
    file.Close();
    MemoryMappedFile block;
    block.Open(path);
    // By now dataOffset marks the end of the data, so the unused rest of the file is left out.
    composite = std::make_unique<Gallery>(name, block, spriteFileStart + dataOffset);
    composite->ownerId = ownerId;
    composite->useCount = 0;
    DiscardParts();
    step = Step::Ended;
}

void CreatureGallery::DiscardParts() {
    // The sources point into the bitmaps of the parts, so they go first.
    images.clear();
    for (Gallery& part : parts) part.Discard();
}

bool SharedGallery::CreateGallery(CreatureGallery& creature, const std::string& name, uint32_t ownerId,
                                  CreatureGallery::FirstImages& firstImages, bool runToEnd) {
    Gallery* composite;
    do {
        composite = creature.AddCompressedCreature(name, ownerId, firstImages);
    } while (runToEnd && !creature.HasEnded());
    // Also false when the body had ended before this call, so it is registered once.
    if (!composite) return false;
    if (!composite->HasImages())
        ThrowErrorMessage("display_engine", 10, "SharedGallery::CreateGallery", "A creature gallery");
    AddCreatureGallery(*composite, name);
    return true;
}
