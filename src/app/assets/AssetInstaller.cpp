#include "app/assets/AssetInstaller.h"

#include <strings.h>

#include <algorithm>
#include <cstring>
#include <iostream>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "agents/manager/AgentManager.h"
#include "app/App.h"
#include "app/assets/NeededTexts.h"
#include "app/assets/PendingUpdates.h"
#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/LocalisedFiles.h"
#include "common/pray/PrayManager.h"
#include "creature/AgentCategories.h"
#include "creature/body/BodyPartFiles.h"
#include "creature/genome/Moniker.h"
#include "creature/histories/CreatureHistories.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/RemoteCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/MadeImages.h"
#include "display/galleries/SafeImageConvert.h"
#include "display/galleries/SharedGallery.h"
#include "display/galleries/TintedGalleryCache.h"
#include "display/images/Bitmap.h"
#include "display/images/SpriteFileReader.h"
#include "persistence/FilePath.h"
#include "platform/Files.h"
#include "platform/KnownFiles.h"
#include "world/World.h"

namespace {

// --- What has to be done after files have changed, at once or at the end of a batch ---

int32_t batchDepth = 0;
// In the batch:
size_t languageTrials = 0;
int64_t trialLoad = 0;
bool shadersChanged = false;
bool bodyFilesChanged = false;
std::vector<FilePath> replacedBodyFiles;

void TakeUpChanges() {
    if (batchDepth > 0) return;
    // A breed comes in dozens of files: each creature grows a new body once.
    if (!replacedBodyFiles.empty()) GetAgentManager().RebuildCreatureBodies(std::exchange(replacedBodyFiles, {}));
    if (std::exchange(bodyFilesChanged, false)) ClearBodyPartFileCaches();
    if (std::exchange(shadersChanged, false)) GetDisplayEngine().ReloadShaders();
}

// --- Files ---

// Beside a picture lies a small file that tells how it is cut.
std::string MakeHeaderName(const std::string& picture) {
    return StripExtension(picture) + ".hed";
}

void Report(const std::string& message) {
    std::cerr << message << std::endl;
    FlightRecorder::Log(FlightRecorder::Error, "%s", message);
}

// Gone with the object.
class TemporaryFile {
  public:
    TemporaryFile(const std::string& target, const std::string& bytes)
        : path(MakePendingTempPath(target, "." + FileExtension(target))),
          isWritten(platform::WriteWholeFile(path, bytes, platform::Flush::Later)) {}
    ~TemporaryFile() { platform::DeleteFile(path); }
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    const std::string path;
    const bool isWritten;
};

// Writes files, and can put back what was there before.
class Replacement {
  public:
    bool Write(const FileContent& file) {
        std::optional<std::string> old;
        if (platform::Exists(file.path)) {
            old = platform::ReadWholeFile(file.path);
            if (!old) return false;
        }
        if (!platform::WriteWholeFile(file.path, *file.bytes, platform::Flush::Later)) return false;
        replaced.push_back({file.path, std::move(old)});
        return true;
    }

    bool RollBack() {
        bool isRestored = true;
        for (const auto& [path, old] : replaced)
            isRestored &=
                old ? platform::WriteWholeFile(path, *old, platform::Flush::Later) : platform::DeleteFile(path);
        replaced.clear();
        return isRestored;
    }

  private:
    struct OldFile {
        std::string path;
        std::optional<std::string> bytes;  // nothing when there was none
    };
    std::vector<OldFile> replaced;
};

// --- Images ---

bool HoldsImages(int32_t directoryKind) {
    return directoryKind == ImagesDirectory || directoryKind == OverlayDataDirectory ||
           directoryKind == BackgroundsDirectory;
}

// In the pixel format of the display engine: the gallery that loads the file would change it to that anyway.
PrayChunkPtr ConvertImages(PrayChunkPtr bytes, const std::string& target) {
    const std::string extension = ToLower(FileExtension(target));
    uint32_t flags = 0;
    if ((extension != "s16" && extension != "c16" && extension != "blk") || bytes->size() < sizeof flags) return bytes;
    std::memcpy(&flags, bytes->data(), sizeof flags);
    if (flags & SpriteHasPngData || GetSpriteFormat(flags) == GetDisplayEngine().GetPixelFormat()) return bytes;
    const TemporaryFile copy(target, *bytes);
    if (!copy.isWritten || !SafeImageConvert(copy.path)) return bytes;
    auto converted = platform::ReadWholeFile(copy.path);
    return converted ? std::make_shared<const std::string>(std::move(*converted)) : bytes;
}

// The gallery whose images are those of the file.
Gallery* FindLiveGallery(const std::string& target, int32_t directoryKind) {
    const std::string wanted = NormaliseImagePath(target, true);
    const bool isPicture = ToLower(FileExtension(target)) == "bmp";
    for (const auto& [key, gallery] : GetSharedGalleries()) {
        if (NormaliseImagePath(gallery->name, true) != wanted) continue;
        const bool isBackground = gallery->kind == Gallery::BackgroundTiles;
        if (!isPicture || isBackground == (directoryKind == BackgroundsDirectory)) return gallery.get();
    }
    return nullptr;
}

// What sort of images the file holds; nothing when any of them is damaged.
std::optional<Gallery::Kind> CheckImages(const std::string& path, int32_t directoryKind) {
    try {
        const Gallery images({.name = path, .bmpAsBackground = directoryKind == BackgroundsDirectory});
        bool areSound = images.HasImages();
        // These are read only when they are drawn.
        if (images.kind == Gallery::CompressedImages) areSound = Gallery().InitBitmaps(path);
        if (images.kind == Gallery::BackgroundTiles)
            for (Bitmap& tile : images.GetBitmaps()) areSound &= !tile.Is32Bit() || tile.GetPixels32();
        return areSound ? std::optional(images.kind) : std::nullopt;
    } catch (const BasicException&) {
        return {};
    }
}

// False when the gallery still has its old images.
bool ReloadGallery(Gallery& gallery) {
    if (gallery.kind == Gallery::BackgroundTiles) {
        const bool isReloaded = gallery.Reload();
        GetMainCamera().BackgroundReloaded(gallery);
        for (RemoteCamera* const camera : GetMainCamera().GetRemoteCameras()) camera->BackgroundReloaded(gallery);
        return isReloaded;
    }
    GetAgentManager().GalleryReleasing(gallery);
    const bool isReloaded = gallery.Reload();
    GetAgentManager().RefreshAgentGalleries(gallery);
    return isReloaded;
}

// --- Installation ---

bool IsInAlbum(const std::string& image) {
    return std::ranges::any_of(theWorld->GetHistories().GetShownPhotos(), [&](const std::string& photo) {
        return strcasecmp(photo.c_str(), StripExtension(image).c_str()) == 0;
    });
}

bool MayReplace(const std::string& name, const std::string& present) {
    // The game has the image in another form.
    const std::string extension = ToLower(FileExtension(name));
    const std::string presentExtension = ToLower(FileExtension(present));
    if (!extension.empty() && !presentExtension.empty() && extension != presentExtension) return false;
    // A creature that was exported lives nowhere else, and is older than the one that its package brought.
    if (extension == "creature" || extension == "lxcreature") return false;
    // Creatures live by theirs, and would change as they age. The genomes that eggs hatch from have other names, or
    // shorter ones, such as "001-red".
    constexpr size_t shortestMoniker = 32;
    if (extension == "gen" && IsMoniker(name) && StripExtension(name).size() >= shortestMoniker) return false;
    // Nobody can take a photograph again. The package means another picture of that name.
    if (IsMadeImage(present) && IsInAlbum(name)) return false;
    int32_t isWanted = 1;
    UserConfig().GetInteger("ReplaceUpdatedAssets", isWanted);
    return isWanted != 0;
}

bool HasContent(const std::string& path, const std::string& bytes) {
    const auto info = platform::GetFileInfo(path);
    return info && info->size == int64_t(bytes.size()) && platform::ReadWholeFile(path) == bytes;
}

// A damaged file leaves the texts as they were.
bool ReloadTexts() {
    try {
        return GetApp().RefreshCatalogue();
    } catch (const BasicException& error) {
        Report(error.what());
        return false;
    }
}

// The paths of all files with texts of the game, in whatever language.
std::vector<std::string> ListCatalogues() {
    std::vector<std::string> directories = {DirectoryManager::GetUserDirectory(CatalogueDirectory)};
    if (directories.front().empty()) directories.clear();
    for (int32_t i = 0; i < DirectoryManager::GetDirectoryCount(CatalogueDirectory); ++i)
        directories.push_back(DirectoryManager::GetDirectory(CatalogueDirectory, i, false));
    std::vector<std::string> paths;
    for (const std::string& directory : directories) {
        std::vector<std::string> names;
        ListFilesInDirectory(directory, names, "*.catalogue");
        for (const std::string& name : names) paths.push_back(directory + name);
    }
    return paths;
}

// The player may choose another language at any time. These are all that the files tell apart.
std::set<std::string> ListLanguages(const std::vector<std::string>& files) {
    std::set<std::string> languages = {""};
    for (const std::string& file : files) {
        const std::string language = GetLanguageOfFile(file);
        if (IsLanguageCode(language)) languages.insert({language, language.substr(0, language.find('-'))});
    }
    return languages;
}

// Nothing for a language in which the game cannot start.
std::optional<Catalogue> ReadTexts(const std::string& language) {
    try {
        Catalogue texts = App::ReadGameTexts(language);
        if (AgentCategories().Read(texts)) return texts;
    } catch (const BasicException& error) {
        FlightRecorder::Log(FlightRecorder::Trouble, "%s", error.what());
    }
    return {};
}

// One file, and its header when it is a picture: both or none.
class Installation {
  public:
    Installation(const std::string& name, const FilePath& file, const std::string& package)
        : directoryKind(file.GetCategory()),
          present(file.GetFullPath()),
          target(file.GetPathForUpdate()),
          isReplacing(platform::Exists(present)) {
        const PrayChunkPtr bytes = GetPrayManager().GetChunk(name, package);
        files.push_back({target, HoldsImages(directoryKind) ? ConvertImages(bytes, target) : bytes});
        isCurrent = HasContent(present, *files.front().bytes);
        if (directoryKind == ImagesDirectory && ToLower(FileExtension(name)) == "bmp") AddHeader(name, package);
    }

    bool Run() {
        if (isCurrent) {
            DropPendingUpdates(files);
            return true;
        }
        Gallery* live = nullptr;
        if (isReplacing && HoldsImages(directoryKind)) {
            const TemporaryFile copy(target, *files.front().bytes);
            const auto kind = copy.isWritten ? CheckImages(copy.path, directoryKind) : std::nullopt;
            // Neither now nor at the next start may the game lose a good file for it.
            if (copy.isWritten && !kind && CheckImages(present, directoryKind)) {
                Report("Not installed: the package has only a damaged " + target);
                return false;
            }
            live = FindLiveGallery(present, directoryKind);
            if (live && kind != live->kind) live = nullptr;
            // Else the old images would be shown with the new file beneath them.
            if (!live && IsImageFileInUse(present) && DeferAssetUpdate(files)) return true;
        }
        if (directoryKind == CatalogueDirectory && !ReadTextsBefore()) return false;
        if (!WriteFiles()) return isReplacing;
        if (directoryKind == CatalogueDirectory && !TakeUpTexts()) return false;
        if (live && !(SetGalleryFile(*live, target) && ReloadGallery(*live))) {
            SetGalleryFile(*live, present);
            const bool isRestored = replacement.RollBack();
            Report("Live gallery reload failed for " + target +
                   (isRestored ? " - rolled back, deferring to next startup" : " - rollback failed"));
            return DeferAssetUpdate(files);
        }
        DropPendingUpdates(files);
        TellUsers();
        return true;
    }

  private:
    void AddHeader(const std::string& name, const std::string& package) {
        std::string headerName = MakeHeaderName(name);
        ToLowerInPlace(headerName);
        const std::string presentHeader = MakeHeaderName(present);
        const std::string header = MakeHeaderName(target);
        // One that is there before its picture is the author's.
        if (GetPrayManager().CheckChunk(headerName) != PrayManager::Missing &&
            (isReplacing || !platform::Exists(presentHeader))) {
            files.push_back({header, GetPrayManager().GetChunk(headerName, package)});
            isCurrent &= HasContent(presentHeader, *files.back().bytes);
        } else if (header != presentHeader) {
            // It has to lie beside the new picture too.
            if (auto bytes = platform::ReadWholeFile(presentHeader))
                files.push_back({header, std::make_shared<const std::string>(std::move(*bytes))});
        }
    }

    bool WriteFiles() {
        // The header first: the picture is cut by it.
        const auto failed =
            std::find_if(files.rbegin(), files.rend(), [&](const auto& file) { return !replacement.Write(file); });
        if (failed == files.rend()) return true;
        Report((failed->path == target ? "Failed to write " : "Failed to commit header for ") + target);
        replacement.RollBack();
        if (isReplacing && (HoldsImages(directoryKind) || directoryKind == BodyDataDirectory)) DeferAssetUpdate(files);
        return false;
    }

    // In each language in which the game would read the file. A package may bring hundreds, and texts that are read in
    // all of them: no sound one comes near these limits.
    bool ReadTextsBefore() {
        constexpr size_t mostTrials = 500;
        constexpr int64_t mostTrialLoad = 2'500'000'000, loadOfLanguage = 200'000;
        std::vector<std::string> catalogues = ListCatalogues();
        catalogues.push_back(target);
        const std::set<std::string> languages = ListLanguages(catalogues);
        trialLoad += int64_t(languages.size()) * loadOfLanguage;
        for (auto& [language, others] : App::ListTextsBeside(target, languages)) {
            std::erase(others, target);
            const int64_t load = Catalogue::GetLoad(*files.front().bytes) + Catalogue::GetLoad(others);
            if (load > Catalogue::MostLoad) {
                Report("Not installed: the game would have too many texts with " + target);
                return false;
            }
            trialLoad += load;
            if (batchDepth > 0 && (++languageTrials > mostTrials || trialLoad > mostTrialLoad)) {
                Report("Not installed: the package has texts in too many languages for " + target);
                return false;
            }
            textsBefore[language] = ReadTexts(language);
        }
        return true;
    }

    // The program would only notice at its next start that a text is missing, and could not start any more. And as soon
    // as it goes by a new rule for packages, those that break it are set aside.
    bool TakeUpTexts() {
        const Catalogue before = theCatalogue;
        std::string lost = FindLostTextsOfLanguages();
        const bool isReloaded = lost.empty() && ReloadTexts();
        if (isReloaded) lost = FindLostTexts(before, theCatalogue);
        if (isReloaded && lost.empty()) return true;
        replacement.RollBack();
        if (!lost.empty()) Report("Not installed: with " + target + " the game would lose texts of \"" + lost + "\"");
        if (isReloaded) ReloadTexts();
        return false;
    }

    // Also in those that the player has not chosen.
    std::string FindLostTextsOfLanguages() const {
        for (const auto& [language, before] : textsBefore) {
            if (!before) continue;
            const std::optional<Catalogue> now = ReadTexts(language);
            const std::string lost = now ? FindLostTexts(*before, *now) : "Agent Categories";
            if (!lost.empty()) return lost + "\" in the language \"" + language;
        }
        return {};
    }

    void TellUsers() const {
        bodyFilesChanged = true;
        shadersChanged |= directoryKind == ShadersDirectory;
        if (isReplacing && (directoryKind == ImagesDirectory || directoryKind == BodyDataDirectory))
            replacedBodyFiles.emplace_back(target.substr(target.find_last_of("/\\") + 1), directoryKind);
        TakeUpChanges();
        if (isReplacing && directoryKind == OverlayDataDirectory) GetAgentManager().ReapplyCreatureOverlays(target);
        if (directoryKind == ImagesDirectory) RebuildTintedGalleries(target);
    }

    const int32_t directoryKind;
    const std::string present;
    const std::string target;
    const bool isReplacing;
    bool isCurrent;
    std::vector<FileContent> files;  // the header last
    Replacement replacement;
    std::map<std::string, std::optional<Catalogue>> textsBefore;  // by language, when the file holds texts
};

}  // namespace

DependencyBatch::DependencyBatch() {
    if (batchDepth++ > 0) return;
    languageTrials = 0;
    trialLoad = 0;
}

DependencyBatch::~DependencyBatch() {
    --batchDepth;
    TakeUpChanges();
}

bool InstallDependencyFile(std::string name, int32_t directoryKind, bool install, const std::string& parentFile) {
    if (directoryKind < 0) return false;
    SanitiseFileName(name);
    if (name.empty()) return false;
    GetPrayManager().UpdatePackageOf(name);
    const bool isPacked = GetPrayManager().CheckChunk(name) != PrayManager::Missing;
    const FilePath file = FilePath(name, directoryKind).InLowerCase();
    const std::string present = file.GetFullPath();
    const bool exists = platform::Exists(present);
    if (!install || !isPacked) return isPacked || exists;
    if (exists && !MayReplace(name, present)) return true;
    return Installation(name, file, parentFile).Run();
}
