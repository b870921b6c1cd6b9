#pragma once

#include <atomic>
#include <vector>

#include "common/MemoryMappedFile.h"
#include "display/galleries/Gallery.h"
#include "display/images/CompressedBitmap.h"
#include "platform/Threads.h"

// What a gallery shares with all who show its images. Of the two lists, at most one holds any.
struct Gallery::Images {
    ~Images() { StopPreloading(); }

    // Makes empty ones.
    void Make(Kind kind, uint32_t count);
    // Decodes the bitmaps ahead of use, in a thread. They must not be replaced meanwhile.
    void StartPreloading();
    void StopPreloading();

    MemoryMappedFile file;  // that pixels may lie in
    std::vector<Bitmap> bitmaps;
    std::vector<CompressedBitmap> compressedBitmaps;
    PixelMemory memory;  // of the parts of a picture

  private:
    platform::Thread preloadThread;
    std::atomic<bool> stopPreload = false;
};

// Tells the user that the file's images are not compressed as they have to be here.
void ReportOldFormat(const std::string& name);
