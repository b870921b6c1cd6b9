// From a file to images.

#include <algorithm>
#include <cstring>
#include <optional>

#include "common/ErrorReport.h"
#include "common/File.h"
#include "display/galleries/GalleryImages.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/BmpReader.h"
#include "display/images/SpriteFileReader.h"
#include "display/images/SpriteFileWriter.h"
#include "platform/Dialogs.h"
#include "platform/Files.h"

namespace {

constexpr int32_t tileSide = 128;

// How a picture is cut.
struct CellLayout {
    // Comes first because the struct is filled straight from the bytes of the description file:
    // order and size of its fields are the file's format.
    Size cell;
    uint32_t count = 0;  // 0 for as many as there are
};

// Beside the picture may lie a small file that tells it.
std::optional<CellLayout> ReadCellLayout(const std::string& pictureName) {
    // The dot is kept and only the ending changes, so "walls.bmp" leads to "walls.hed".
    const std::string description = pictureName.substr(0, pictureName.rfind('.') + 1) + "hed";
    const auto bytes = platform::ReadWholeFile(description);
    // A file that is too short counts as none at all. A longer one is accepted, and what follows
    // the layout is ignored.
    if (!bytes || bytes->size() < sizeof(CellLayout)) return {};
    CellLayout layout;
    std::memcpy(&layout, bytes->data(), sizeof layout);
    return layout;
}

// The way in which others have cut the same picture.
std::optional<CellLayout> FindSharedLayout(const std::string& pictureName) {
    const auto& galleries = GetSharedGalleries();
    const auto found = galleries.find(MakeGalleryKey(pictureName, false));
    // A picture that is still whole there, or has no plain images, tells nothing about cutting.
    if (found == galleries.end() || found->second->awaitingSplit || found->second->GetBitmaps().empty()) return {};
    const std::span<Bitmap> cells = found->second->GetBitmaps();
    return CellLayout{{cells[0].GetWidth(), cells[0].GetHeight()}, uint32_t(cells.size())};
}

// No gallery holds more images than the file of one could.
uint32_t CountCells(Size picture, Size cell) {
    // Keeps the divisions below from dividing by zero. The result 0 also tells callers that there
    // is nothing to cut.
    if (cell.width <= 0 || cell.height <= 0) return 0;
    // Only whole cells count: a picture of 100 x 50 with cells of 32 x 20 gives 3 * 2 = 6, and the
    // strips at the right and the bottom are dropped.
    const int64_t count = int64_t(picture.width / cell.width) * (picture.height / cell.height);
    return uint32_t(std::min<int64_t>(count, UINT16_MAX));
}

// Makes the bitmap a part of a picture. Beyond the edges of the picture it is transparent.
void CopyPart(const uint16_t* picture, Size size, Point corner, Size part, Bitmap& bitmap) {
    // The array starts out zeroed, and whatever the loop doesn't reach keeps that 0 as its
    // transparent pixels.
    auto pixels = std::make_unique<uint16_t[]>(size_t(part.width) * size_t(part.height));
    // Stops at the picture's right edge: a part 128 wide at x = 256 of a picture 300 wide gets 44
    // pixels in each row. The corner itself has to lie within the picture.
    const int32_t width = std::min(part.width, size.width - corner.x);
    const int32_t height = std::min(part.height, size.height - corner.y);
    for (int32_t y = 0; y < height; ++y)
        std::copy_n(&picture[size_t(corner.y + y) * size_t(size.width) + size_t(corner.x)], width,
                    &pixels[size_t(y) * size_t(part.width)]);
    bitmap.SetSize(part.width, part.height);
    bitmap.SetPixels(std::move(pixels));
}

struct FileStart {
    uint32_t flags = 0;
    uint16_t imageCount = 0;
};

// False when the file is too short. The position is then that of the first header.
bool ReadStart(MemoryMappedFile& file, FileStart& start) {
    // Read field by field, as the start takes 6 bytes in the file while the struct is padded to 8
    // in memory.
    return file.Read(&start.flags, sizeof start.flags) && file.Read(&start.imageCount, sizeof start.imageCount);
}

// A damaged file may claim any number of images. Beyond those whose headers have room, one is enough to end the reading
// with an error.
uint32_t LimitCount(uint32_t count, size_t fileSize) {
    // A file of 4000 bytes that claims 60000 images is given 4000 / 8 + 1 = 501.
    return uint32_t(std::min<size_t>(count, fileSize / 8 + 1));
}

}  // namespace

void ReportOldFormat(const std::string& name) {
    platform::Question question;
    question.title = "CompressedGallery::InitBitmaps";
    question.text = name +
                    "\n\nThis file is using the old compressed file format.\n"
                    "You need Orvek's sprite builder!";
    question.buttons = {"OK"};
    question.escapeButton = 0;
    AskInWindow(question);
}

bool Gallery::Load() {
    // Comes before the test of loadIntoMemory: a picture always goes this way, and there the flag
    // only decides whether the layout of a shared gallery is looked up.
    if (isBmp) return LoadPicture() && TakeMemoryOfPicture();
    if (loadIntoMemory) return LoadIntoMemory();
    // The file is opened in a new Images, so those the gallery has now stay in place until
    // LoadMapped hands over the new ones.
    const auto mapped = std::make_shared<Images>();
    mapped->file.Open(name);
    return LoadMapped(mapped);
}

// Counts the bitmaps that LoadPicture has just made, at two bytes a pixel, so it has to run after
// it. Loading also fails when the file's size cannot be found out.
bool Gallery::TakeMemoryOfPicture() {
    size_t pixelCount = 0;
    for (const Bitmap& bitmap : images->bitmaps) pixelCount += bitmap.GetPixelCount();
    const auto file = platform::GetFileInfo(name);
    return file && images->memory.Take(pixelCount * sizeof(uint16_t), size_t(file->size));
}

bool Gallery::LoadPicture() {
    Size size;
    const std::unique_ptr<uint16_t[]> picture = LoadBmpAsRgb565(name, size.width, size.height);
    if (!picture) return false;
    flags = SpriteHas565Pixels;
    if (kind == BackgroundTiles) {
        CutIntoTiles(picture.get(), size);
        return true;
    }
    // The first source that knows the layout wins: the file beside the picture, then a shared
    // gallery if this one is loaded into memory, then the gallery's own cellSize.
    std::optional<CellLayout> layout = ReadCellLayout(name);
    if (!layout && loadIntoMemory) layout = FindSharedLayout(name);
    if (!layout) layout = CellLayout{cellSize};
    // Reset only after the layout has taken its copy. CutIntoCells sets it again, so it stays 0
    // for a picture that remains whole.
    cellSize = {};
    const uint32_t cellCount = CountCells(size, layout->cell);
    // No usable cell size, or a cell larger than the picture: it is kept whole as one image, for
    // SplitIntoCells to cut later.
    if (cellCount == 0) {
        CopyPart(picture.get(), size, {}, size, MakeBitmaps(1)[0]);
        awaitingSplit = true;
        return true;
    }
    const uint32_t count = layout->count == 0 ? cellCount : std::min(layout->count, cellCount);
    // Must come before the subtraction, which would wrap around for a first image beyond the last
    // cell.
    if (firstImage >= count) return false;
    const uint32_t rest = count - firstImage;
    // With 20 cells, firstImage 15 and imageCount 10, only the 5 cells that are left are cut.
    CutIntoCells(picture.get(), size, layout->cell, firstImage, imageCount == 0 ? rest : std::min(imageCount, rest));
    return true;
}

void Gallery::CutIntoTiles(const uint16_t* picture, Size size) {
    // Rounded up, so that a remainder gets a tile too: a width of 300 gives (300 + 127) / 128 = 3
    // tiles.
    tilesAcross = (size.width + tileSide - 1) / tileSide;
    tilesDown = (size.height + tileSide - 1) / tileSide;
    const std::span<Bitmap> tiles = MakeBitmaps(uint32_t(tilesAcross * tilesDown));
    for (int32_t tile = 0; tile < int32_t(tiles.size()); ++tile) {
        // Tiles run down each column before the next one begins. With tilesDown 4, tile 6 is in
        // column 6 / 4 = 1 and row 6 % 4 = 2, so its corner is (128, 256).
        const Point corner = {tile / tilesDown * tileSide, tile % tilesDown * tileSide};
        CopyPart(picture, size, corner, {tileSide, tileSide}, tiles[size_t(tile)]);
    }
}

void Gallery::CutIntoCells(const uint16_t* picture, Size size, Size cell, uint32_t firstCell, uint32_t count) {
    // Callers have made sure through CountCells that at least one cell fits; otherwise this could
    // be 0, and the divisions below would fail.
    const uint32_t across = uint32_t(size.width / cell.width);
    for (Bitmap& bitmap : MakeBitmaps(count)) {
        // Unlike tiles, cells run row by row: with 3 across, cell 7 is in column 1 of row 2.
        const Point corner = {int32_t(firstCell % across) * cell.width, int32_t(firstCell / across) * cell.height};
        CopyPart(picture, size, corner, cell, bitmap);
        ++firstCell;
    }
    cellSize = cell;
}

bool Gallery::SplitIntoCells(Size cell) {
    if (!awaitingSplit || GetBitmaps().size() != 1) return false;
    // Holds on to the old images, since CutIntoCells puts new ones in their place while it still
    // reads the pixels of this picture.
    const auto whole = images;
    const Bitmap& picture = whole->bitmaps[0];
    const Size size = {picture.GetWidth(), picture.GetHeight()};
    const uint32_t count = CountCells(size, cell);
    if (count == 0) return false;
    CutIntoCells(picture.GetPixels(), size, cell, 0, count);
    // What was taken for the picture at loading passes to the cells, instead of going away with
    // the old images.
    images->memory.Swap(whole->memory);
    awaitingSplit = false;
    return true;
}

bool Gallery::LoadIntoMemory() {
    // Nobody changes the tiles of a background.
    if (kind == BackgroundTiles) return false;
    File file(name);
    std::vector<uint8_t> bytes(file.GetLength());
    // Cut to what was really read, so that the reader doesn't take the unfilled rest for data.
    bytes.resize(file.Read(bytes.data(), uint32_t(bytes.size())));

    SpriteFileReader reader(bytes);
    flags = reader.GetFlags();
    const uint32_t available = LimitCount(reader.GetImageCount(), bytes.size());
    if (firstImage >= available) return false;
    const uint32_t rest = available - firstImage;
    // A clone may have more images than its file has now: these stay empty.
    uint32_t count = std::min<uint32_t>(imageCount, UINT16_MAX);
    // A count of 0 asks for all that are left. With 12 left and 20 wanted, a PNG file gives 12
    // images, any other 20 of which the last 8 stay empty.
    if (count == 0 || (flags & SpriteHasPngData && count > rest)) count = rest;

    const std::span<Bitmap> bitmaps = MakeBitmaps(count);
    if (flags & SpriteHasPngData) {
        if (!reader.ReadPngImages(firstImage, bitmaps)) return false;
    } else if (flags & SpriteHasRuns || kind == CompressedImages) {
        reader.ReadCompressedImages(firstImage, bitmaps);
        // The runs have been unpacked into plain bitmaps, so the flag no longer fits them.
        flags &= ~SpriteHasRuns;
    } else {
        reader.ReadPlainImages(firstImage, bitmaps);
    }
    // Only now, because the choice of reader above still depends on the former kind.
    kind = PlainImages;
    ConvertPixelFormat();
    return true;
}

// Fills the new Images apart from the gallery and hands them over only once all are attached. The
// flags, the kind and the tile counts are written earlier, so they change even when it then
// returns false.
bool Gallery::LoadMapped(std::shared_ptr<Images> mapped) {
    MemoryMappedFile& file = mapped->file;
    const bool isBackground = kind == BackgroundTiles;
    FileStart start;
    if (!ReadStart(file, start)) return false;
    flags = start.flags;
    if (isBackground) {
        // The width in tiles stands where other files have their number of images.
        uint16_t size[2];
        if (!file.Read(size, sizeof size)) return false;
        tilesAcross = start.imageCount;
        tilesDown = size[0];
        // A background starts with flags, width, height and number of tiles. ReadStart took the
        // width for the number, which is put right here before it is used.
        start.imageCount = size[1];
    } else {
        // PNG data outweighs the runs: a file with both flags holds plain images.
        kind = (flags & (SpriteHasPngData | SpriteHasRuns)) == SpriteHasRuns ? CompressedImages : PlainImages;
    }
    mapped->Make(kind, LimitCount(start.imageCount, file.GetSize()));
    if (flags & SpriteHasPngData) {
        const auto attach = isBackground ? AttachPngImages : AttachPngSprites;
        if (mapped->bitmaps.empty() || !attach(file, mapped->bitmaps)) return false;
    } else if (kind == CompressedImages) {
        AttachCompressedImages(file, mapped->compressedBitmaps);
    } else {
        AttachPlainImages(file, mapped->bitmaps);
    }
    SetImages(std::move(mapped));
    ConvertPixelFormat();
    // Last of all, because the thread works on the bitmaps, which must have their final place by
    // then.
    if (isBackground && flags & SpriteHasPngData) images->StartPreloading();
    return true;
}

bool Gallery::InitBitmaps(const std::string& fileName) {
    if (fileName == name) return HasImages();
    Unload();
    // Set before the checks, so that another call with the same bad file ends at the first line
    // and the user sees the message only once.
    name = fileName;
    flags = 0;
    MemoryMappedFile file;
    file.Open(name);
    FileStart start;
    ReadStart(file, start);
    if (!(start.flags & SpriteHasRuns)) {
        ReportOldFormat(name);
        return false;
    }
    if (start.imageCount == 0) {
        ShowCatalogueError("gallery_error", 1, "CompressedGallery::CompressedGallery", name);
        return false;
    }
    // The mapping is local and ends with this method, so the pixels have to be copied. These
    // Images have no open file, and RestoreImages returns false for them.
    const auto copies = std::make_shared<Images>();
    copies->Make(CompressedImages, LimitCount(start.imageCount, file.GetSize()));
    CopyCompressedImages(file, copies->compressedBitmaps);
    flags = start.flags;
    kind = CompressedImages;
    SetImages(copies);
    ConvertPixelFormat();
    return true;
}

bool Gallery::LoadPng32Mapped(const std::string& fileName) {
    // A file that failed before is tried again, unlike in InitBitmaps: the name is taken over only
    // after success.
    if (fileName == name && HasImages()) return true;
    Unload();
    const auto mapped = std::make_shared<Images>();
    FileStart start;
    try {
        mapped->file.Open(fileName);
        if (!ReadStart(mapped->file, start) || !(start.flags & SpriteHasPngData)) return false;
        mapped->Make(PlainImages, LimitCount(start.imageCount, mapped->file.GetSize()));
        if (mapped->bitmaps.empty() || !AttachPngSprites(mapped->file, mapped->bitmaps)) return false;
    } catch (const BasicException&) {
        return false;
    }
    name = fileName;
    flags = start.flags;
    kind = PlainImages;
    SetImages(mapped);
    return true;
}

bool Gallery::RestoreImages(uint32_t first, uint32_t last) {
    // As first <= last < imageCount holds from here on, the loops and the length last - first + 1
    // cannot wrap around.
    if (!images || !images->file.IsOpen() || first > last || last >= imageCount) return false;
    MemoryMappedFile& file = images->file;
    // Earlier reading has left the position somewhere else in the file.
    file.Seek(0);
    FileStart start;
    ReadStart(file, start);
    if (start.flags & SpriteHasPngData) {
        for (uint32_t image = first; image <= last; ++image)
            images->bitmaps[image].SetEncodedPixels(GetPngData(file, images->bitmaps, image));
        return true;
    }
    if (kind != CompressedImages) return false;
    const std::span<CompressedBitmap> bitmaps = images->compressedBitmaps;
    // Headers differ in length from image to image, so the way to the first one wanted has to be
    // added up.
    for (uint32_t image = 0; image < first; ++image) file.Seek(file.GetPosition() + GetHeaderSize(bitmaps[image]));
    CopyCompressedImages(file, bitmaps.subspan(first, last - first + 1));
    // The fresh pixels are in the file's format, start.flags, while the other images are already
    // in that of the gallery's flags. Only the restored ones may be converted.
    for (uint32_t image = first; image <= last; ++image)
        bitmaps[image].ConvertPixelFormat(GetSpriteFormat(start.flags), GetSpriteFormat(flags));
    return true;
}
