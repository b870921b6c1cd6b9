/*
 * Saves images of the world, the screen and single agents as files. SNAP and SN32 share
 * MakePhotograph, which reads and tests the operands, draws a rectangle of the world with a
 * temporary camera and hands the result to a function for the 16 or 32 bit format. SNAX and LOFT
 * look such files up again by the same cleaned name. SNAW, PRNT, BMPS and PNGS write to the
 * journal directory instead. Failures to write end in an exception, with errno set beforehand for
 * the report.
 */
#include <algorithm>
#include <cerrno>

#include "agents/Agent.h"
#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "display/cameras/CameraSprite.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/RemoteCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/galleries/MadeImages.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/SpriteFileWriter.h"
#include "persistence/FilePath.h"
#include "platform/Files.h"
#include "platform/KnownFiles.h"
#include "script/commands/files/FileErrors.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// Photographs are sprite files that scripts make of the world, for agents to show. Pictures go to the journal.
namespace {

// Within what can be reckoned with: the world ends long before.
int32_t FetchPlace(ZELKMachine& machine) {
    // MakePhotograph adds up to 65535 to these values. From 1073741824 that stays well below the
    // limit of int32_t, so the edges of the view can't overflow.
    constexpr int32_t farAway = 1 << 30;
    return std::clamp(machine.FetchInteger(), -farAway, farAway);
}

// --- Photographs ---

// Agents will ask for the image by the same name, with the blanks and dots around it.
std::string FetchImageName(ZELKMachine& machine) {
    // The brackets keep blanks and dots at either end from being the ends of the name while it is
    // cleaned, and substr takes them off again. An empty operand becomes "()" and comes back
    // empty, which the callers have to expect.
    std::string name = "(" + machine.FetchString() + ")";
    SanitiseFileName(name);
    return name.substr(1, name.size() - 2);
}

bool SaveS16(RenderTarget& picture, const std::string& path) {
    std::vector<uint16_t> pixels;
    Size size;
    if (!GetDisplayEngine().ReadRenderTarget16(picture, pixels, size)) return false;
    // The image only points into the pixels, so the vector has to live until the file is written.
    const PlainImage image = {pixels.data(), size.width, size.height};
    return WriteS16File(path, {&image, 1});
}

bool SaveS32(RenderTarget& picture, const std::string& path) {
    std::vector<uint32_t> pixels;
    Size size;
    if (!GetDisplayEngine().ReadRenderTarget32(picture, pixels, size)) return false;
    const RgbaImage image = {pixels.data(), size.width, size.height};
    return WriteS32File(path, {&image, 1});
}

[[noreturn]] void ThrowNoPhotograph(const char* source, const std::string& reason = "") {
    // The exception carries this number, and the reason, if there is one, goes on a line of its
    // own below the message.
    constexpr int32_t photograph = 0;
    const std::string message = BuildErrorMessage("display_engine", 17, source);
    throw Camera::CameraException(reason.empty() ? message : message + "\n" + reason, photograph);
}

// Of a rectangle of the world at its own size, by a camera that is there for nothing else.
void TakePhotograph(const Rect& view, const std::string& path, bool (*save)(RenderTarget&, const std::string&),
                    const char* source) {
    constexpr int32_t inFrontOfAll = 10000;
    RemoteCamera camera(view, view, "", inFrontOfAll);
    camera.Refresh();
    RenderTarget* const picture = camera.GetSprite().GetTarget();
    if (!picture) ThrowNoPhotograph(source);
    // Calls that succeed needn't clear errno. Without this reset an older error could be reported
    // as the cause of this failure.
    errno = 0;
    if (!save(*picture, path)) ThrowNoPhotograph(source, ReportUnwritten(path));
}

void MakePhotograph(ZELKMachine& machine, const char* extension, bool (*save)(RenderTarget&, const std::string&),
                    const char* source) {
    constexpr int32_t longestSide = 65535;  // that a sprite file can hold
    const std::string name = FetchImageName(machine);
    const int32_t x = FetchPlace(machine);
    const int32_t y = FetchPlace(machine);
    const int32_t width = machine.FetchInteger();
    const int32_t height = machine.FetchInteger();
    // It has to be read all the same, or it would be left in the script as the start of the next
    // command.
    machine.FetchInteger();  // a zoom that has no effect

    if (name.empty() || width <= 0 || height <= 0 || width > longestSide || height > longestSide)
        ThrowNoPhotograph(source);
    if (!IsFreeForScripts(name)) ThrowNoPhotograph(source, DescribeOwnImage(name));
    // The right and bottom edges are reckoned from the left and top ones, so odd sizes lose
    // nothing to the division: x 100 and width 5 give 98 to 103.
    const Rect view = {x - width / 2, y - height / 2, x - width / 2 + width, y - height / 2 + height};
    TakePhotograph(view, FilePath(name + extension, ImagesDirectory).GetPathForNewFile(), save, source);
    // Reached only when the file has been written, as TakePhotograph throws otherwise.
    GetWorld().RecordCreatedFile(FilePath(name + extension, ImagesDirectory));
}

void Command_SNAP(ZELKMachine& machine) {
    MakePhotograph(machine, ".s16", SaveS16, "DisplayHandlers::Command_SNAP");
}
void Command_SN32(ZELKMachine& machine) {
    MakePhotograph(machine, ".s32", SaveS32, "DisplayHandlers::Command_SN32");
}

// Is the name taken, by a sprite file in any form?
int32_t IntegerRV_SNAX(ZELKMachine& machine) {
    return FilePath(FetchImageName(machine) + ".s16", ImagesDirectory).Exists();
}

// The world puts a photograph away that nobody shows any more.
int32_t IntegerRV_LOFT(ZELKMachine& machine) {
    const std::string name = FetchImageName(machine);
    const std::vector<FilePath> files = FindPhotographs(name);
    // With no photograph of that name there is nothing to put away, but an image may still be in
    // use under the path it would have. The answer is then 1, else 0.
    if (files.empty()) return IsImageFileInUse(FilePath(name + ".s16", ImagesDirectory).GetFullPath());
    const std::string path = files.front().GetPathForNewFile();
    // Asked before the origin of the file: an image in use gives 1 without an error, even if
    // scripts didn't make it.
    if (IsImageFileInUse(World::FindImage(files.front()))) return 1;
    if (!IsMadeImage(path)) ThrowNoPhotograph("DisplayHandlers::IntegerRV_LOFT", DescribeOwnImage(name));
    GetWorld().MarkFileForAttic(files.front());
    return 0;
}

// --- Pictures ---

// The next frame, as it is on the screen.
void Command_SNAW(ZELKMachine& machine) {
    const std::string name = FetchFileName(machine);
    if (name.empty()) ThrowRunError(RunError::OutOfRange);
    const FilePath file(name + ".png", JournalDirectory);
    const std::string path = file.GetPathForNewFile();
    // The request has to come before Render, which draws the frame that is to be saved, and the
    // error can be asked for only after that.
    GetDisplayEngine().RequestScreenshot(path);
    GetMainCamera().Render(true, false);
    errno = GetDisplayEngine().GetScreenshotError();
    if (errno != 0) ThrowUnwritten(path);
    GetWorld().RecordCreatedFile(file);
}

std::string GetJournalPath(const std::string& name) {
    return DirectoryManager::GetMainDirectory(JournalDirectory, true) + name;
}

// Under the first number that is free.
void Command_PRNT(ZELKMachine& machine) {
    constexpr int32_t lastNumber = 9999;
    const auto target = GetTarget(machine);
    const int32_t pose = machine.FetchInteger();
    // Gaps are filled: with prints 1 and 3 there, the next one is number 2.
    for (int32_t number = 1; number <= lastNumber; ++number) {
        const std::string path = GetJournalPath("print " + std::to_string(number) + ".png");
        if (platform::Exists(path)) continue;
        errno = 0;
        if (!target->SaveImageAsPng(pose, path, machine.partNumber)) ThrowUnwritten(path);
        return;
    }
    ThrowRunError(RunError::Message, "The journal is full of prints");
}

// With the extension, unless it has that already.
std::string FetchPicturePath(ZELKMachine& machine, const std::string& extension) {
    std::string name = FetchFileName(machine);
    if (name.empty()) ThrowRunError(RunError::OutOfRange);
    std::string lowerCase = name;
    ToLowerInPlace(lowerCase);
    // Only the comparison ignores case, so the extension has to be passed in lower case. "Cat.PNG"
    // stays as it is and "Cat" becomes "Cat.png".
    return GetJournalPath(lowerCase.ends_with(extension) ? name : name + extension);
}

void Command_BMPS(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t pose = machine.FetchInteger();
    const std::string path = FetchPicturePath(machine, ".bmp");
    errno = 0;
    if (!target->SaveImageAsBitmap(pose, path, machine.partNumber)) ThrowUnwritten(path);
}
void Command_PNGS(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t pose = machine.FetchInteger();
    const std::string path = FetchPicturePath(machine, ".png");
    errno = 0;
    if (!target->SaveImageAsPng(pose, path, machine.partNumber)) ThrowUnwritten(path);
}

const RegisterHandlers registration = {
    {"SNAP", Command_SNAP}, {"SN32", Command_SN32}, {"SNAX", IntegerRV_SNAX}, {"LOFT", IntegerRV_LOFT},
    {"SNAW", Command_SNAW}, {"PRNT", Command_PRNT}, {"BMPS", Command_BMPS},   {"PNGS", Command_PNGS},
};

}  // namespace
