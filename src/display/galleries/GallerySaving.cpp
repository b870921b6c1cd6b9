/*
 * Writes a gallery back to a sprite file and tints a range of its images. The gallery's flags and
 * its two lists of images decide the format: PNG data becomes a 32-bit file, compressed images a
 * C16 file and the rest an S16 file, the last two in the pixel format that the flags name. Tinting
 * works on the shared images themselves, after taking them up from the mapped file again.
 */
#include "display/galleries/GallerySaving.h"

#include <algorithm>
#include <cerrno>
#include <vector>

#include "common/ErrorReport.h"
#include "common/File.h"
#include "display/galleries/GalleryImages.h"
#include "display/images/SpriteFileReader.h"
#include "display/images/SpriteFileWriter.h"
#include "platform/SystemInfo.h"

namespace {

// Nothing when any image has no pixels to give.
std::vector<RgbaImage> CollectRgbaImages(std::span<Bitmap> bitmaps) {
    std::vector<RgbaImage> images;
    for (Bitmap& bitmap : bitmaps) {
        const uint32_t* const pixels = bitmap.GetPixels32();
        // Gives up on the whole list, so that SaveGallery writes no file with images left out.
        if (!pixels) return {};
        images.push_back({pixels, bitmap.GetWidth(), bitmap.GetHeight()});
    }
    return images;
}

}  // namespace

void SaveGallery(const Gallery& gallery, const std::string& path) {
    if (!gallery.HasImages()) return;
    const PixelFormat format = GetSpriteFormat(gallery.flags);
    bool saved;
    if (gallery.flags & SpriteHasPngData) {
        const std::vector<RgbaImage> images = CollectRgbaImages(gallery.GetBitmaps());
        if (images.empty()) return;
        saved = WriteS32File(path, images);
    } else if (!gallery.GetCompressedBitmaps().empty()) {
        saved = WriteC16File(path, gallery.GetCompressedBitmaps(), format);
    } else {
        std::vector<PlainImage> images;
        for (const Bitmap& bitmap : gallery.GetBitmaps())
            images.push_back({bitmap.GetPixels(), bitmap.GetWidth(), bitmap.GetHeight()});
        saved = WriteS16File(path, images, format);
    }
    if (!saved)
        throw File::FileException(
            BuildErrorMessage("file_error", 4, "File::Create", path, platform::GetErrorText(errno)), 155);
}

bool TintOverlayImages(Gallery& gallery, uint32_t first, uint32_t last, TintManager& tint) {
    if (first >= gallery.imageCount || last < first) return false;
    if (!(gallery.flags & (SpriteHasRuns | SpriteHasPngData))) {
        ReportOldFormat(gallery.name);
        return false;
    }
    // With 10 images, a range of 8 to 12 becomes 8 to 9.
    last = std::min(last, gallery.imageCount - 1);
    // Goes first so that a new tint starts from the file's colours and doesn't add to the last
    // one.
    if (!gallery.RestoreImages(first, last)) return false;
    for (uint32_t image = first; image <= last; ++image) gallery.GetBitmap(image)->ApplyTint(tint);
    return true;
}
