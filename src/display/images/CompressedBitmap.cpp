/*
 * Keeps an image of 16-bit pixels as rows of runs, which lie either in a mapped file or in one
 * block of the image's own. The row starts and the end of the data describe both cases, so reading
 * works the same way for each. Of mapped data only the row starts are checked, which is why later
 * walks are bounded by a row's end. Words are checked, rebuilt or newly made before they become an
 * own block, and changes of colour are made only there. The header has to be read before pixels
 * are attached or copied.
 */
#include "display/images/CompressedBitmap.h"

#include <algorithm>
#include <cstring>

#include "common/MemoryMappedFile.h"
#include "display/images/TintManager.h"

namespace {

[[noreturn]] void ThrowFault(const char* text, int16_t place) {
    throw MemoryMappedFile::MemoryMappedFileException(text, place);
}

std::span<uint16_t> GetWords(MemoryMappedFile& file) {
    return {reinterpret_cast<uint16_t*>(file.GetData()), file.GetSize() / sizeof(uint16_t)};
}

// With the colours that follow it.
size_t GetRunSize(uint16_t word) {
    // The lowest bit tells colours from transparency: 7 is a run of 3 colours and takes 4 words,
    // while 6 is 3 transparent pixels in 1 word.
    return word & 1 ? 1 + (word >> 1) : 1;
}

// No row needs more words than a run and a colour for each pixel. Without this limit, empty runs could lead each row of
// a damaged image through the whole file.
size_t GetRowLimit(int32_t width) {
    return 2 * size_t(width) + 16;
}

}  // namespace

// Compares each step with what is left of the data before taking it. The size returned includes
// the closing zeros, so the caller can copy that much and go on behind it.
ImageRuns CheckImageRuns(std::span<const uint8_t> data, int32_t width, int32_t height) {
    size_t at = 0;
    const auto readWord = [&](uint16_t& word) {
        if (data.size() - at < sizeof word) return false;
        std::memcpy(&word, &data[at], sizeof word);
        at += sizeof word;
        return true;
    };
    uint16_t word;
    for (int32_t row = 0; row < height; ++row) {
        // In bytes from the start of this row: a width of 10 allows 36 words, which is 72 bytes.
        const size_t limit = at + GetRowLimit(width) * sizeof word;
        for (int32_t column = 0;;) {
            if (!readWord(word)) return {"Truncated C16 data"};
            if (word == 0) break;
            const int32_t length = word >> 1;
            if (length > width - column || at > limit) return {"C16 run exceeds row width"};
            column += length;
            if (word & 1) {
                const size_t size = size_t(length) * sizeof word;
                if (data.size() - at < size) return {"Truncated C16 pixels"};
                at += size;
            }
        }
    }
    if (!readWord(word)) return {"Truncated C16 data"};
    if (word != 0) return {"Missing C16 image terminator"};
    return {nullptr, at};
}

// A negative row turns into a huge number and so fails the same test as one past the end.
RunReader CompressedBitmap::ReadRow(int32_t row) const {
    if (size_t(row) >= rows.size()) return {nullptr, nullptr, 0};
    return {rows[size_t(row)], GetRowEnd(size_t(row)), width};
}

const uint16_t* CompressedBitmap::GetRowEnd(size_t row) const {
    const auto limit = ptrdiff_t(GetRowLimit(width));
    return dataEnd - rows[row] > limit ? rows[row] + limit : dataEnd;
}

std::span<const uint16_t> CompressedBitmap::GetRowWords(size_t row) const {
    // The walk stops before a run whose colours would reach past this end, so the result holds
    // whole runs only, as TakeImageWords needs them.
    const uint16_t* const end = GetRowEnd(row);
    const uint16_t* word = rows[row];
    while (word < end && *word != 0 && ptrdiff_t(GetRunSize(*word)) <= end - word) word += GetRunSize(*word);
    return {rows[row], word};
}

// The buffer must come empty, since rows are appended and all of it is returned. The result points
// into the buffer or into the image's own pixels and lasts no longer than these.
std::span<const uint16_t> CompressedBitmap::GetImageWords(std::vector<uint16_t>& buffer) const {
    if (ownedPixels) return {pixels, dataEnd};
    for (size_t row = 0; row < rows.size(); ++row) {
        const std::span<const uint16_t> words = GetRowWords(row);
        buffer.insert(buffer.end(), words.begin(), words.end());
        buffer.push_back(0);
    }
    buffer.push_back(0);
    return buffer;
}

// Each row must be closed by a 0 and the image by one more: the search for the rows has no other
// bound inside a row.
void CompressedBitmap::TakeImageWords(std::span<const uint16_t> words) {
    auto copy = std::make_unique_for_overwrite<uint16_t[]>(words.size());
    std::copy(words.begin(), words.end(), copy.get());
    SetPixels(std::move(copy));
    dataEnd = pixels + words.size();
    rows.clear();
    rows.reserve(size_t(height));
    // Each pass starts on the first word of a row and ends on its closing 0. The last word closes
    // the image and begins no row.
    for (uint16_t* word = pixels; word + 1 < dataEnd; ++word) {
        rows.push_back(word);
        while (*word != 0) word += GetRunSize(*word);
    }
}

std::vector<uint16_t*> CompressedBitmap::FindRows(std::span<uint16_t> file) const {
    std::vector<uint16_t*> found;
    found.reserve(rowOffsets.size() + 1);
    const auto addRow = [&](uint32_t offset) {
        if (offset % 2 != 0 || offset > INT32_MAX || offset / 2 >= file.size())
            ThrowFault("Invalid C16 scanline offset", 4);
        found.push_back(&file[offset / 2]);
    };
    addRow(dataOffset);
    std::for_each(rowOffsets.begin(), rowOffsets.end(), addRow);
    return found;
}

void CompressedBitmap::UseRowsOf(std::span<uint16_t> file) {
    // FindRows may throw, so it runs before anything is replaced. It gives at least row 0, which
    // pixels needs below. The rows now point into the mapping, which has to stay while they are in
    // use.
    rows = FindRows(file);
    dataEnd = file.data() + file.size();
    ownedPixels.reset();
    pixels = rows[0];
    MarkChanged();
}

void CompressedBitmap::ReadHeader(MemoryMappedFile& file) {
    uint16_t size[2];
    if (!file.Read(&dataOffset, sizeof dataOffset) || !file.Read(size, sizeof size))
        ThrowFault("Truncated C16 header", 5);
    // Row 0 begins at dataOffset and is not in the table. For a height of 0 this wraps, but
    // isPicture refuses that before the size is used.
    const size_t tableSize = (size_t(size[1]) - 1) * sizeof(uint32_t);
    // A larger picture could not be shown, but would take gigabytes to try.
    const bool isPicture = size[0] > 0 && size[0] <= maxPictureSide && size[1] > 0 && size[1] <= maxPictureSide;
    if (!isPicture || tableSize > file.GetSize() - file.GetPosition()) ThrowFault("Invalid C16 scanline table", 6);
    SetSize(size[0], size[1]);
    rowOffsets.resize(size[1] - 1u);
    file.Read(rowOffsets.data(), uint32_t(tableSize));
    if (ownedPixels)
        FindRows(GetWords(file));  // only for its checks: a copy stays in use until the image is copied anew
    else
        UseRowsOf(GetWords(file));
}

void CompressedBitmap::AttachPixels(MemoryMappedFile& file) {
    UseRowsOf(GetWords(file));
    file.Seek(dataOffset);
}

// The table of row offsets plays no part here: the rows are found anew by walking the words from
// dataOffset on.
void CompressedBitmap::CopyIntoMemory(MemoryMappedFile& file) {
    if (width < 1 || height < 1 || dataOffset > INT32_MAX || dataOffset > file.GetSize())
        ThrowFault("Invalid C16 image header", 7);
    const std::span<const uint8_t> data(file.GetData() + dataOffset, file.GetSize() - dataOffset);
    const ImageRuns runs = CheckImageRuns(data, width, height);
    if (runs.fault) ThrowFault(runs.fault, 8);
    TakeImageWords(GetWords(file).subspan(dataOffset / 2, runs.size / 2));
    file.Seek(uint32_t(dataOffset + runs.size));
}

void CompressedBitmap::Compress(const uint16_t* plainPixels, int32_t newWidth, int32_t newHeight) {
    SetSize(newWidth, newHeight);
    std::vector<uint16_t> words;
    for (int32_t y = 0; y < height; ++y) {
        const uint16_t* const end = plainPixels + width;
        while (plainPixels < end) {
            const bool isColour = *plainPixels != 0;
            const uint16_t* const runEnd =
                std::find_if(plainPixels, end, [&](uint16_t pixel) { return (pixel != 0) != isColour; });
            // Twice the length, plus 1 for colours: 3 colours give 7, 3 transparent pixels give 6.
            words.push_back(uint16_t((runEnd - plainPixels) << 1 | int(isColour)));
            if (isColour) words.insert(words.end(), plainPixels, runEnd);
            plainPixels = runEnd;
        }
        words.push_back(0);
    }
    words.push_back(0);
    TakeImageWords(words);
}

void CompressedBitmap::MakePixelsOwn() {
    std::vector<uint16_t> buffer;
    if (!ownedPixels) TakeImageWords(GetImageWords(buffer));
}

// Assumes the layout of GetImageWords. With rows of 3 and 5 words at offset 100, row 1 begins at
// 100 + 4 * 2 = 108 and ends at 120, and the image ends at 122.
uint32_t CompressedBitmap::SetDataOffset(uint32_t offset) {
    dataOffset = offset;
    rowOffsets.clear();
    for (size_t row = 0; row < rows.size(); ++row) {
        if (row > 0) rowOffsets.push_back(offset);
        offset += uint32_t((GetRowWords(row).size() + 1) * sizeof(uint16_t));
    }
    return offset + uint32_t(sizeof(uint16_t));
}

void CompressedBitmap::ConvertPixelFormat(PixelFormat from, PixelFormat to) {
    if (from == to || rows.empty()) return;
    // Otherwise the loop would write into the mapped file's memory. This replaces the rows, so it
    // must come before they are read.
    MakePixelsOwn();
    for (int32_t y = 0; y < height; ++y)
        for (RunReader run = ReadRow(y); run.Next();)
            if (run.values) ConvertPixels({run.values, size_t(run.length)}, from, to);
    MarkChanged();
}

void CompressedBitmap::ApplyTint(TintManager& tint) {
    if (rows.empty()) return;
    MakePixelsOwn();
    for (int32_t y = 0; y < height; ++y)
        for (RunReader run = ReadRow(y); run.Next();)
            if (run.values) tint.TintPixels({run.values, size_t(run.length)});
    MarkChanged();
}

bool CompressedBitmap::IsTransparentAt(int32_t x, int32_t y) {
    if (x < 0 || y < 0 || x >= width || y >= height) return true;
    // The first run that ends beyond x contains it. When the runs stop earlier, x lies in the
    // transparent rest of the row.
    for (RunReader run = ReadRow(y); run.Next();)
        if (x < run.column + run.length) return !run.values;
    return true;
}

// Transparent pixels are not written, so the buffer should come filled with zeros.
bool CompressedBitmap::ExportRgba(uint32_t* buffer, const ColourEffects& effects) {
    for (int32_t y = 0; y < height; ++y, buffer += width)
        for (RunReader run = ReadRow(y); run.Next();)
            if (run.values) ExpandOpaquePixels565(run.values, size_t(run.length), buffer + run.column);
    // The loop has moved buffer behind the last row, so this goes back to its start.
    effects.Apply(buffer - GetPixelCount(), GetPixelCount());
    return true;
}
