#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string>

#include "common/Geometry.h"
#include "display/engine/RenderTarget.h"
#include "display/images/ColourEffects.h"
#include "display/images/PixelFormats.h"
#include "display/images/PixelMemory.h"

class MemoryMappedFile;
class QuillarksArchive;
class TintManager;

// One image of a gallery. Its pixels are either 16-bit ones, its own or lying in a mapped file, or 32-bit ones, which
// may stay PNG data in the mapped file until somebody asks for them.
//
// All of it belongs to the main thread, but for GetPixels32: a gallery decodes its images ahead of use in a thread.
class Bitmap {
  public:
    // What the display engine keeps with an image.
    struct EngineData {
        std::unique_ptr<BitmapTexture> texture;
        std::unique_ptr<BitmapTexture> texturesWithEffects;  // the first of a chain
        // Whether the dither filter converts the image: -1 until it has decided, and again after each change.
        int32_t ditherResult = -1;
    };

    Bitmap() = default;
    virtual ~Bitmap() = default;
    Bitmap(const Bitmap&) = delete;
    Bitmap& operator=(const Bitmap&) = delete;

    int32_t GetWidth() const { return width; }
    int32_t GetHeight() const { return height; }
    size_t GetPixelCount() const { return size_t(width) * size_t(height); }
    void SetSize(int32_t newWidth, int32_t newHeight);

    bool Is32Bit() const { return is32Bit; }
    // The 16-bit pixels, row by row from the top; null when there are none. Those of a mapped file are read-only.
    uint16_t* GetPixels() const { return pixels; }
    // The 32-bit pixels, decoded on first use; null for a 16-bit image, for damaged data, and while there is no room
    // for them. Any thread may call.
    uint32_t* GetPixels32();

    // Grows with every change of the pixels: the display engine then makes the texture anew. Whoever writes into the
    // pixels calls MarkChanged.
    int32_t GetChangeCount() const { return changeCount; }
    void MarkChanged() {
        ++changeCount;
        engineData.ditherResult = -1;
    }

    // For the loaders. Whoever unpacks pixels first asks whether there is room.
    bool TakeMemory(size_t pixelBytes, size_t storedBytes) { return memory.Take(pixelBytes, storedBytes); }
    // Each replaces what was there.
    void SetPixels(std::unique_ptr<uint16_t[]> newPixels);
    void SetPixels32(std::unique_ptr<uint32_t[]> newPixels, int32_t newWidth, int32_t newHeight);
    void SetEncodedPixels(std::span<const uint8_t> png);

    // The header of an image in a sprite file: data offset, width and height.
    virtual void ReadHeader(MemoryMappedFile& file);
    // The pixels stay in the file, from its position on, which moves past them. Throws when the file is too short.
    virtual void AttachPixels(MemoryMappedFile& file);
    // From a world archive of an old version; false when the version is older still.
    bool Read(QuillarksArchive& archive);

    // Both first copy pixels that are not the image's own: those of a mapped file are read-only.
    virtual void ConvertPixelFormat(PixelFormat from, PixelFormat to);
    virtual void ApplyTint(TintManager& tint);

    // True outside the image as well.
    virtual bool IsTransparentAt(int32_t x, int32_t y);

    // The image as 32-bit pixels, with the effects. The buffer holds width x height zeros.
    virtual bool ExportRgba(uint32_t* buffer, const ColourEffects& effects);
    bool SaveAsBmp(const std::string& path, const ColourEffects& effects = {});
    bool SaveAsPng(const std::string& path, const ColourEffects& effects = {});

    std::string name;         // of the gallery's file
    uint32_t dataOffset = 0;  // of the image's data in its file
    Point position;           // on the loading screen
    bool drawnInto = false;   // text or lines are drawn into the pixels: no filters for its edges
    EngineData engineData;

  protected:
    virtual void MakePixelsOwn();

    int32_t width = 0;
    int32_t height = 0;
    uint16_t* pixels = nullptr;
    std::unique_ptr<uint16_t[]> ownedPixels;  // what pixels points to, unless that lies elsewhere

  private:
    bool CanBePicture() const;
    void Replace(std::unique_ptr<uint16_t[]> newPixels, std::unique_ptr<uint32_t[]> newPixels32,
                 std::span<const uint8_t> png);

    int32_t changeCount = 0;

    // The lock guards these.
    std::mutex pixelLock;
    std::unique_ptr<uint32_t[]> pixels32;
    PixelMemory memory;
    std::span<const uint8_t> encodedData;  // PNG data in the mapped file
    bool decodeTried = false;
    bool is32Bit = false;
};
