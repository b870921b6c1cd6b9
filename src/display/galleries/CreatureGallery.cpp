#include "display/galleries/CreatureGallery.h"

#include <algorithm>

#include "common/ErrorReport.h"
#include "common/File.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"
#include "display/images/SpriteFileReader.h"
#include "display/images/SpriteFileWriter.h"
#include "platform/Files.h"

namespace {

constexpr uint32_t megabyte = 1 << 20;
constexpr uint32_t defaultMegabytes = 6;

// The file begins with the owner of the images, 0 for none, and the size of the file. The sprite file behind them
// counts its offsets from its own start.
constexpr uint64_t spriteFileStart = 8;
constexpr uint32_t headersStart = 6;  // in the sprite file

// What one step encodes: some milliseconds of work. A body of very large images gets larger steps, or the creature
// would be without a body for too long.
constexpr size_t pixelsOfStep = 65536;
constexpr size_t maxEncodingSteps = 64;

[[noreturn]] void Fail(const char* reason) {
    throw CreatureGallery::CreatureGalleryException(reason, 0);
}

void WriteNumber(MemoryMappedFile& file, uint32_t offset, uint32_t number) {
    file.Seek(offset);
    file.Write(&number, sizeof number);
}

}  // namespace

CreatureGallery::CreatureGallery(const std::string& directory, uint32_t megabytes, const std::string& name)
    : path(directory + name + ".creaturegallery") {
    // The name holds that of the creature, which may come from another player.
    if (!IsPlainName(name)) throw CreatureGalleryException("Not the name of a file: " + name, 123);
    SetCreatureGalleryDirectory(directory);
    platform::DeleteFile(path);
    try {
        GrowFile(uint64_t(megabytes == 0 ? defaultMegabytes : megabytes) * megabyte);
    } catch (const File::FileException& error) {
        throw CreatureGalleryException(error.what(), 123);
    } catch (const MemoryMappedFile::MemoryMappedFileException& error) {
        throw CreatureGalleryException(error.what(), 143);
    }
}

CreatureGallery::~CreatureGallery() {
    if (composite) RemoveCreatureGallery(*composite);
    platform::DeleteFile(path);
}

void CreatureGallery::GrowFile(uint64_t size) {
    if (size <= file.GetSize()) return;
    const uint64_t rounded = (size + megabyte - 1) / megabyte * megabyte;
    if (rounded > UINT32_MAX) Fail("too much data");
    file.Open(path, platform::Access::ReadWrite, uint32_t(rounded));
    WriteNumber(file, 0, 0);
    WriteNumber(file, 4, uint32_t(rounded));
}

Gallery* CreatureGallery::AddCompressedCreature(const std::string& name, uint32_t ownerId, FirstImages& firstImages) {
    if (HasEnded()) return nullptr;
    failed = std::ranges::any_of(parts, &Gallery::loadFailed);
    if (failed) return nullptr;
    const bool isWide = std::ranges::any_of(parts, [](const Gallery& part) { return part.flags & SpriteHasPngData; });
    try {
        if (step == Step::Finish)
            MakeComposite(name, ownerId);
        else if (isWide)
            AddPngs(firstImages);
        else
            AddRuns(firstImages);
    } catch (const std::exception& error) {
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
    firstImages[partIndex++] = imageCount;
    imageCount += count;
    if (imageCount > UINT16_MAX) Fail("too many images");
}

void CreatureGallery::AddRuns(FirstImages& firstImages) {
    switch (step) {
        case Step::GrowFile:
            contentSize = spriteFileStart + headersStart;
            for (const Gallery& part : parts)
                for (const CompressedBitmap& image : part.GetCompressedBitmaps())
                    contentSize += GetHeaderSize(image) + image.GetDataSize();
            GrowFile(contentSize);
            step = Step::CountImages;
            break;
        case Step::CountImages:
            if (partIndex < PartCount) return CountImages(firstImages);
            partIndex = 0;
            step = Step::WriteRuns;
            break;
        case Step::WriteRuns:
            WriteRuns();
            step = Step::WriteHeaders;
            break;
        case Step::WriteHeaders:
            if (partIndex < PartCount) return WriteHeaders(parts[partIndex++]);
            step = Step::Finish;
            break;
        default:
            break;
    }
}

void CreatureGallery::WriteRuns() {
    uint32_t offset = headersStart;
    for (const Gallery& part : parts)
        for (const CompressedBitmap& image : part.GetCompressedBitmaps()) offset += GetHeaderSize(image);
    file.Seek(spriteFileStart + offset);
    for (const Gallery& part : parts) {
        for (CompressedBitmap& image : part.GetCompressedBitmaps()) {
            offset = image.SetDataOffset(offset);
            image.WritePixelsToBuffer(file);
        }
    }
    const uint32_t flags = SpriteHas565Pixels | SpriteHasRuns;
    const auto count = uint16_t(imageCount);
    file.Seek(spriteFileStart);
    file.Write(&flags, sizeof flags);
    file.Write(&count, sizeof count);
}

void CreatureGallery::WriteHeaders(const Gallery& part) {
    std::string headers;
    for (const CompressedBitmap& image : part.GetCompressedBitmaps()) AppendHeader(headers, image);
    file.Write(headers.data(), uint32_t(headers.size()));
}

void CreatureGallery::AddPngs(FirstImages& firstImages) {
    if (step == Step::GrowFile) {
        while (partIndex < PartCount) CountImages(firstImages);
        for (const Gallery& part : parts) {
            for (Bitmap& image : part.GetBitmaps()) images.push_back(&image);
            for (Bitmap& image : part.GetCompressedBitmaps()) images.push_back(&image);
        }
        step = Step::EncodeImages;
    }
    EncodeSomeImages();
    if (pngs.size() < images.size()) return;
    std::vector<StoredImage> stored;
    for (const Bitmap* const image : images)
        stored.push_back({pngs[stored.size()], image->GetWidth(), image->GetHeight()});
    const std::string sprites = MakeS32File(stored);
    if (sprites.empty()) Fail("no images, or too large ones");
    contentSize = spriteFileStart + sprites.size();
    GrowFile(contentSize);
    file.Seek(spriteFileStart);
    file.Write(sprites.data(), uint32_t(sprites.size()));
    pngs.clear();
    step = Step::Finish;
}

void CreatureGallery::EncodeSomeImages() {
    size_t left = 0;
    for (const Bitmap* const image : images) left += image->GetPixelCount();
    left = std::max(left / maxEncodingSteps, pixelsOfStep);
    std::vector<uint32_t> pixels;
    while (pngs.size() < images.size()) {
        Bitmap& image = *images[pngs.size()];
        pixels.assign(image.GetPixelCount(), 0);
        if (!image.ExportRgba(pixels.data(), nullptr)) Fail("an image cannot be decoded");
        pngs.push_back(EncodePngToMemory(pixels.data(), image.GetWidth(), image.GetHeight(), PngEffort::Fast));
        if (pngs.back().empty()) Fail("an image cannot be encoded");
        if (left <= pixels.size()) break;
        left -= pixels.size();
    }
}

void CreatureGallery::MakeComposite(const std::string& name, uint32_t ownerId) {
    WriteNumber(file, 0, ownerId);
    composite = std::make_unique<Gallery>(name, file, uint32_t(contentSize));
    composite->ownerId = ownerId;
    composite->useCount = 0;
    file.Close();
    DiscardParts();
    step = Step::Ended;
}

void CreatureGallery::DiscardParts() {
    images.clear();
    for (Gallery& part : parts) part.Discard();
}

bool SharedGallery::CreateGallery(CreatureGallery& creature, const std::string& name, uint32_t ownerId,
                                  CreatureGallery::FirstImages& firstImages, bool runToEnd) {
    Gallery* composite;
    do {
        composite = creature.AddCompressedCreature(name, ownerId, firstImages);
    } while (runToEnd && !creature.HasEnded());
    if (!composite) return false;
    if (!composite->HasImages())
        ThrowErrorMessage("display_engine", 10, "SharedGallery::CreateGallery", "A creature gallery");
    AddCreatureGallery(*composite, name);
    return true;
}
