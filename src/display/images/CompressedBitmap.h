#pragma once

#include <cstdint>
#include <vector>

#include "display/images/Bitmap.h"

// Walks the runs of one row of a compressed image, and never leaves its data or its width, whatever these say.
//
//     for (RunReader run = bitmap.ReadRow(y); run.Next();)
//         if (run.values) ...  // run.length colours from run.column on; the other runs are transparent
//
// A row is a sequence of 16-bit words. An odd one begins a run of word / 2 colours, which follow it; an even one stands
// for word / 2 transparent pixels; 0 ends the row, whatever is left of it being transparent.
class RunReader {
  public:
    RunReader(uint16_t* row, const uint16_t* end, int32_t width) : next(row), end(end), width(width) {}

    bool Next() {
        column += length;
        if (next >= end || column >= width || *next == 0) return false;
        const uint32_t word = *next++;
        length = int32_t(word >> 1);
        values = nullptr;
        if (word & 1) {
            values = next;
            if (length > end - next) length = int32_t(end - next);
            next += length;
        }
        if (length > width - column) length = width - column;
        return true;
    }

    int32_t column = 0;
    int32_t length = 0;
    uint16_t* values = nullptr;

  private:
    uint16_t* next;
    const uint16_t* end;
    int32_t width;
};

// An image of 16-bit pixels that stay in runs, in a mapped file or in a copy of its own.
class CompressedBitmap : public Bitmap {
  public:
    // A row without data reads as an empty one.
    RunReader ReadRow(int32_t row) const;

    // The header with its table of rows. Throws when a row would begin outside the file.
    void ReadHeader(MemoryMappedFile& file) override;
    void AttachPixels(MemoryMappedFile& file) override;
    // Copies the image at its data offset out of the file and checks every run. The file's position ends behind it.
    void CopyIntoMemory(MemoryMappedFile& file);
    // From plain pixels.
    void Compress(const uint16_t* plainPixels, int32_t newWidth, int32_t newHeight);

    // The image as files have it: its rows one after another, each closed by a 0, and one more 0. Uses the buffer when
    // the rows don't lie so.
    std::span<const uint16_t> GetImageWords(std::vector<uint16_t>& buffer) const;

    // Where rows 1 and up begin in the file, as its header has them.
    const std::vector<uint32_t>& GetRowOffsets() const { return rowOffsets; }
    // Sets all offsets for an image that is written at the given place. Gives the place behind it.
    uint32_t SetDataOffset(uint32_t offset);

    void ConvertPixelFormat(PixelFormat from, PixelFormat to) override;
    void ApplyTint(TintManager& tint) override;
    bool IsTransparentAt(int32_t x, int32_t y) override;
    bool ExportRgba(uint32_t* buffer, const ColourEffects& effects) override;

  protected:
    void MakePixelsOwn() override;

  private:
    // Throws when a row would begin outside the file.
    std::vector<uint16_t*> FindRows(std::span<uint16_t> file) const;
    void UseRowsOf(std::span<uint16_t> file);
    const uint16_t* GetRowEnd(size_t row) const;
    // The runs of a row without its closing 0.
    std::span<const uint16_t> GetRowWords(size_t row) const;
    void TakeImageWords(std::span<const uint16_t> words);

    std::vector<uint32_t> rowOffsets;  // of rows 1 and up
    std::vector<uint16_t*> rows;
    const uint16_t* dataEnd = nullptr;
};

// The data of a compressed image, checked run by run.
struct ImageRuns {
    const char* fault = nullptr;  // what the reader's exception says
    size_t size = 0;              // in bytes
};
ImageRuns CheckImageRuns(std::span<const uint8_t> data, int32_t width, int32_t height);
