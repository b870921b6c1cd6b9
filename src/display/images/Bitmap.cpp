#include "display/images/Bitmap.h"

#include <algorithm>

#include "common/File.h"
#include "common/Format.h"
#include "common/MemoryMappedFile.h"
#include "display/engine/DisplayEngine.h"
#include "display/images/PngCodec.h"
#include "display/images/TintManager.h"
#include "persistence/QuillarksArchive.h"

namespace {

[[noreturn]] void ThrowTruncated(int16_t place) {
    throw MemoryMappedFile::MemoryMappedFileException("Truncated S16 pixels", place);
}

template <typename Pixel>
std::unique_ptr<Pixel[]> Copy(const Pixel* from, size_t count) {
    if (!from) return nullptr;
    auto copy = std::make_unique_for_overwrite<Pixel[]>(count);
    std::copy_n(from, count, copy.get());
    return copy;
}

}  // namespace

void Bitmap::SetSize(int32_t newWidth, int32_t newHeight) {
    width = newWidth;
    height = newHeight;
}

uint32_t* Bitmap::GetPixels32() {
    const std::lock_guard lock(pixelLock);
    if (pixels32 || !is32Bit || decodeTried) return pixels32.get();
    decodeTried = true;
    // A picture of another size is of no use, and may take a gigabyte.
    if (ReadPngSize(encodedData) == Size{width, height}) {
        uint32_t pngWidth, pngHeight;
        pixels32 = DecodePngFromMemory(encodedData, pngWidth, pngHeight);
    }
    return pixels32.get();
}

void Bitmap::SetPixels(std::unique_ptr<uint16_t[]> newPixels) {
    Replace(std::move(newPixels), nullptr, {});
}

void Bitmap::SetPixels32(std::unique_ptr<uint32_t[]> newPixels, int32_t newWidth, int32_t newHeight) {
    SetSize(newWidth, newHeight);
    Replace(nullptr, std::move(newPixels), {});
}

void Bitmap::SetEncodedPixels(std::span<const uint8_t> png) {
    Replace(nullptr, nullptr, png);
}

void Bitmap::Replace(std::unique_ptr<uint16_t[]> newPixels, std::unique_ptr<uint32_t[]> newPixels32,
                     std::span<const uint8_t> png) {
    {
        const std::lock_guard lock(pixelLock);
        pixels32 = std::move(newPixels32);
        encodedData = png;
        decodeTried = png.empty();
        is32Bit = pixels32 || !png.empty();
    }
    ownedPixels = std::move(newPixels);
    pixels = ownedPixels.get();
    MarkChanged();
}

void Bitmap::ReadHeader(MemoryMappedFile& file) {
    uint16_t size[2];
    if (!file.Read(&dataOffset, sizeof dataOffset) || !file.Read(size, sizeof size)) ThrowTruncated(1);
    SetSize(size[0], size[1]);
}

void Bitmap::AttachPixels(MemoryMappedFile& file) {
    const size_t length = GetPixelCount() * sizeof(uint16_t);
    const uint32_t position = file.GetPosition();
    if (position > file.GetSize() || length > file.GetSize() - position) ThrowTruncated(2);
    ownedPixels.reset();
    pixels = reinterpret_cast<uint16_t*>(file.GetData() + position);
    file.Seek(uint32_t(position + length));
    MarkChanged();
}

void Bitmap::AttachPixelsAt(std::span<uint16_t>& cursor) {
    if (GetPixelCount() > cursor.size()) ThrowTruncated(3);
    ownedPixels.reset();
    pixels = cursor.data();
    cursor = cursor.subspan(GetPixelCount());
    MarkChanged();
}

bool Bitmap::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Read(name);
    const auto size = archive.Get<Size>();
    archive.Get<int32_t>();  // whether the pixels were its own: now they always are
    archive.Read(dataOffset);
    archive.Get<uint64_t>();  // unused
    archive.Read(position);
    if (size.width < 0 || size.width > MaxPictureSide || size.height < 0 || size.height > MaxPictureSide)
        throw QuillarksArchive::Exception(FormatText("Damaged image of %d x %d pixels", size.width, size.height));
    const size_t count = size_t(size.width) * size_t(size.height);
    auto newPixels = std::make_unique_for_overwrite<uint16_t[]>(count);
    archive.ReadBytes(newPixels.get(), count * sizeof(uint16_t));
    SetSize(size.width, size.height);
    SetPixels(std::move(newPixels));
    return true;
}

std::unique_ptr<uint16_t[]> Bitmap::CopyPixels() const {
    return Copy(pixels, GetPixelCount());
}

void Bitmap::MakePixelsOwn() {
    if (ownedPixels) return;
    ownedPixels = Copy(pixels, GetPixelCount());
    pixels = ownedPixels.get();
}

void Bitmap::CopyFrom(Bitmap& other) {
    if (&other == this) return;
    name = other.name;
    dataOffset = other.dataOffset;
    position = other.position;
    layerPosition = other.layerPosition;
    if (auto copy = Copy(other.GetPixels32(), other.GetPixelCount())) {
        SetPixels32(std::move(copy), other.width, other.height);
    } else {
        SetSize(other.width, other.height);
        SetPixels(other.CopyPixels());
    }
}

uint32_t Bitmap::WritePixelsToBuffer(MemoryMappedFile& file) const {
    const std::span<const uint16_t> words(pixels, pixels ? GetPixelCount() : 0);
    WriteWords(file, words);
    return uint32_t(words.size_bytes());
}

uint32_t Bitmap::WritePixelsToFile(File& file) const {
    const std::span<const uint16_t> words(pixels, pixels ? GetPixelCount() : 0);
    file.Write(words.data(), uint32_t(words.size_bytes()));
    return uint32_t(words.size_bytes());
}

void Bitmap::WriteRawBytes(File& file) const {
    if (pixels) file.Write(pixels, uint32_t(GetPixelCount()));
}

void Bitmap::WriteWords(MemoryMappedFile& file, std::span<const uint16_t> words) {
    const size_t room = file.GetSize() - std::min(file.GetPosition(), file.GetSize());
    const size_t fitting = std::min(words.size(), room / sizeof(uint16_t));
    file.Write(words.data(), uint32_t(fitting * sizeof(uint16_t)));
    const auto rest = words.subspan(fitting);
    if (!rest.empty()) file.Write(rest.data(), uint32_t(rest.size_bytes()));
}

void Bitmap::ConvertPixelFormat(PixelFormat from, PixelFormat to) {
    if (!pixels || from == to) return;
    MakePixelsOwn();
    // The change count stays: galleries convert while they load.
    ConvertPixels({pixels, GetPixelCount()}, from, to);
}

void Bitmap::ApplyTint(TintManager& tint) {
    if (Is32Bit()) {
        uint32_t* const decoded = tint.GetParameters().neutral ? nullptr : GetPixels32();
        if (!decoded) return;
        tint.GetParameters().TintPixels(decoded, GetPixelCount());
    } else {
        if (!pixels) return;
        MakePixelsOwn();
        tint.TintPixels({pixels, GetPixelCount()});
    }
    MarkChanged();
}

bool Bitmap::IsTransparentAt(int32_t x, int32_t y) {
    if (x < 0 || y < 0 || x >= width || y >= height) return true;
    const size_t index = size_t(y) * size_t(width) + size_t(x);
    if (Is32Bit()) {
        const uint32_t* const decoded = GetPixels32();
        return !decoded || IsTransparent(decoded[index]);
    }
    return !pixels || pixels[index] == 0;
}

void Bitmap::Draw() {
    GetDisplayEngine().DrawBitmap(position, *this);
}

void Bitmap::DrawAlternate() {
    GetDisplayEngine().DrawBitmapUnclipped(position, *this);
}
