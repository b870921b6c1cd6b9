/*
 * Brings the 16-bit pixels of a sprite file on disk into the display engine's format. The start of
 * the file shows whether that is needed; then a private mapping is converted in memory and written
 * back over the file, with further attempts if that fails. A failure is logged, remembered for the
 * rest of the run and put on a list that TakeUnconvertedImages hands out. The lists and the flag
 * for waiting are plain statics, shared by all calls.
 */
#include "display/galleries/SafeImageConvert.h"

#include <cerrno>
#include <chrono>
#include <iostream>
#include <set>
#include <thread>
#include <unordered_set>
#include <utility>
#include <vector>

#include "common/Exceptions.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/MemoryMappedFile.h"
#include "display/engine/DisplayEngine.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/SpriteFileReader.h"
#include "platform/Files.h"
#include "platform/SystemInfo.h"

namespace {

constexpr int maxAttempts = 3;

bool NeedsConversion(const std::string& path, PixelFormat wanted) {
    const std::string extension = ToLower(FileExtension(path));
    if (extension != "s16" && extension != "c16" && extension != "blk") return false;
    platform::FileHandle file;
    uint32_t flags = 0;
    // A file that cannot be opened or read counts as needing nothing, so SafeImageConvert returns
    // true for it.
    if (!file.Open(path, platform::Access::Read, false) || file.Read(0, &flags, sizeof flags) <= 0) return false;
    // Nobody can show compressed files of the old kind: they are left as they are.
    if (extension == "c16" && !(flags & SpriteHasRuns)) return false;
    return !(flags & SpriteHasPngData) && GetSpriteFormat(flags) != wanted;
}

// Reads the headers of a sound file; throws for any other, which is better left alone.
template <typename Image>
std::vector<Image> ReadImages(MemoryMappedFile& file, uint32_t countOffset,
                              void (*attach)(MemoryMappedFile&, std::span<Image>)) {
    uint16_t count = 0;
    // The number stands at byte 4 in sprite files and at byte 8 in backgrounds, behind width and
    // height. The headers follow it, so attach goes on from where this read ends.
    file.Seek(countOffset);
    file.Read(&count, sizeof count);
    std::vector<Image> images(count);
    attach(file, images);
    return images;
}

void ConvertRuns(MemoryMappedFile& file, PixelFormat from, PixelFormat to) {
    // Holds the start of each run already done, as converting the same pixels twice would spoil
    // their colours.
    std::unordered_set<uint16_t*> converted;  // images may share rows
    for (const CompressedBitmap& image : ReadImages(file, 4, AttachCompressedImages))
        for (int32_t y = 0; y < image.GetHeight(); ++y)
            for (RunReader run = image.ReadRow(y); run.Next();)
                if (run.values && converted.insert(run.values).second)
                    ConvertPixels({run.values, size_t(run.length)}, from, to);
}

// In memory only. Every image keeps its place.
void Convert(MemoryMappedFile& file, bool isBackground, PixelFormat wanted) {
    uint32_t flags = 0;
    file.Read(&flags, sizeof flags);
    const PixelFormat format = GetSpriteFormat(flags);
    if (flags & SpriteHasRuns && !isBackground)
        ConvertRuns(file, format, wanted);
    else
        for (const Bitmap& image : ReadImages(file, isBackground ? 8 : 4, AttachPlainImages))
            ConvertPixels({image.GetPixels(), image.GetPixelCount()}, format, wanted);
    // Called only when the file's format differs from the wanted one, so flipping the bit is
    // enough to make the flags fit the new pixels.
    flags ^= SpriteHas565Pixels;
    file.Seek(0);
    file.Write(&flags, sizeof flags);
}

// A file that the user has protected stays as it is, though its directory would let it be replaced.
bool TryToReplace(const std::string& path, std::string_view bytes) {
    platform::FileHandle file;
    if (!file.Open(path, platform::Access::ReadWrite, false)) return false;
    return platform::WriteWholeFile(path, bytes, platform::Flush::Later);
}

// Another program may be at work on the file, so a failure is not final at once. Once waiting has not helped, it is
// left out: there may be thousands of protected files.
bool Replace(const std::string& path, std::string_view bytes) {
    // Kept between calls: after one file has failed for good, later ones still get all their
    // attempts, but without the pauses.
    static bool waits = true;
    for (int attempt = 1; attempt <= maxAttempts; ++attempt) {
        if (TryToReplace(path, bytes)) {
            if (attempt > 1)
                FlightRecorder::Log(FlightRecorder::Error,
                                    "SafeImageConvert: copy-back of '%s' succeeded on attempt %d", path, attempt);
            return true;
        }
        // No pause follows the last attempt, so a file costs at most two of them, 200 ms.
        if (attempt == maxAttempts) break;
        FlightRecorder::Log(FlightRecorder::Error,
                            "SafeImageConvert: copy-back of '%s' failed (attempt %d), retrying...", path, attempt);
        if (waits) std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    waits = false;
    return false;
}

std::vector<std::string>& GetUnconvertedImages() {
    static std::vector<std::string> images;
    return images;
}

std::string DescribeFailure(const std::string& path, int error) {
    return "Failed to copy converted '" + path + "' back to '" + path + "' (after " + std::to_string(maxAttempts) +
           " attempts):\n  System error (" + std::to_string(error) + "): " + platform::GetErrorText(error) + "\n";
}

}  // namespace

bool SafeImageConvert(const std::string& path) {
    static std::set<std::string> failed;
    const PixelFormat wanted = GetDisplayEngine().GetPixelFormat();
    if (!NeedsConversion(path, wanted)) return true;
    // Entered before the attempt and taken out only on success. A path that failed before ends
    // here, without another try or report; if its file fits by now, the line above has already
    // returned true.
    if (!failed.insert(path).second) return false;
    std::string report;
    try {
        MemoryMappedFile file;
        // Changes to a private mapping don't reach the disk, so the file stays as it was until
        // Replace writes it.
        file.OpenPrivate(path);
        Convert(file, ToLower(FileExtension(path)) == "blk", wanted);
        if (Replace(path, {reinterpret_cast<const char*>(file.GetData()), file.GetSize()})) {
            failed.erase(path);
            return true;
        }
        // errno is read at once, before other calls can change it.
        report = DescribeFailure(path, errno);
    } catch (const BasicException& error) {
        report = std::string("DisplayEngine::SafeImageConvert FileException ") + error.what();
    }
    std::cerr << report << "\n";
    FlightRecorder::Log(FlightRecorder::Error, "%s", report);
    GetUnconvertedImages().push_back(path);
    return false;
}

std::vector<std::string> TakeUnconvertedImages() {
    // Leaves the list empty, so the next call brings only files that failed since.
    return std::exchange(GetUnconvertedImages(), {});
}
