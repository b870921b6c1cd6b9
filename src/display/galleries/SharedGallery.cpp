/*
 * Finds, loads and counts galleries for their users through one set of registries. A request is
 * first turned into the best file that is there, then into a key. A gallery under that key or a
 * creature body of that name is handed out again; otherwise the file is converted, loaded and
 * entered. Shares come back through ReleaseGallery, which destroys a private gallery at once and a
 * shared one with its last user. The maps shared and keys mirror each other, so a change to one
 * needs the same change in the other.
 */
#include "display/galleries/SharedGallery.h"

#include <algorithm>
#include <unordered_map>

#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/SafeImageConvert.h"
#include "display/galleries/TintedGalleryCache.h"
#include "platform/Files.h"
#include "platform/KnownFiles.h"

namespace {

constexpr char creatureGalleryExtension[] = ".creaturegallery";

struct Registries {
    std::map<std::string, std::unique_ptr<Gallery>> shared;
    std::unordered_map<const Gallery*, std::string> keys;                // of the shared ones
    std::unordered_map<const Gallery*, std::unique_ptr<Gallery>> owned;  // by one user each
    // Pointers without ownership: a body has to be taken out here before it is destroyed.
    std::map<std::string, Gallery*> creatures;                           // by name in lower case
    std::string creatureDirectory;
};

// Never destroyed: static objects may still give galleries back while the program ends.
Registries& GetRegistries() {
    static auto& registries = *new Registries;
    return registries;
}

constexpr char errorSource[] = "SharedGallery::DoCreateGallery";

// The best form of the file that is there.
std::string ChooseFile(const std::string& name) {
    if (name.empty()) ThrowErrorMessage("display_engine", 7, errorSource);
    const size_t dot = name.rfind('.');
    if (dot == std::string::npos) ThrowErrorMessage("display_engine", 2, errorSource, name);
    const std::string stem = name.substr(0, dot + 1);
    const std::string extension = ToLower(name.substr(dot + 1));
    const auto tryForm = [&](const char* form) { return platform::Exists(stem + form); };
    // For norn.s16 this tries norn.s32 and then norn.c16. A .c16 can only give way to a .s32.
    if ((extension == "s16" || extension == "c16") && tryForm("s32")) return stem + "s32";
    if (extension == "s16" && tryForm("c16")) return stem + "c16";
    // A missing file without a .bmp beside it keeps its name, so that the caller can still match
    // it with a creature or report it.
    return !platform::Exists(name) && tryForm("bmp") ? stem + "bmp" : name;
}

std::unique_ptr<Gallery> LoadGallery(const GallerySource& source) {
    if (!platform::Exists(source.name)) ThrowErrorMessage("display_engine", 2, errorSource, source.name);
    // Where the file cannot be converted, the gallery converts its images itself.
    SafeImageConvert(source.name);
    return std::make_unique<Gallery>(source);
}

}  // namespace

// As a background, sky.bmp gets \1bg behind its name, so one picture can be held both in tiles and
// in its usual cut. Other files have the same key either way.
std::string MakeGalleryKey(const std::string& name, bool asBackground) {
    return asBackground && ToLower(FileExtension(name)) == "bmp" ? name + "\1bg" : name;
}

std::unique_ptr<Gallery> SharedGallery::DoCreateGallery(GallerySource source) {
    source.name = ChooseFile(source.name);
    return LoadGallery(source);
}

GalleryShare AcquireGallery(const std::string& name, bool asBackground) {
    Registries& registries = GetRegistries();
    // The file is chosen before the key is made: requests for norn.s16 and norn.s32 then meet in
    // one gallery when the .s32 exists.
    const std::string file = ChooseFile(name);
    const std::string key = MakeGalleryKey(file, asBackground);
    if (const auto found = registries.shared.find(key); found != registries.shared.end()) {
        ++found->second->useCount;
        return GalleryShare(found->second.get());
    }
    // Bodies are looked up before anything is loaded, as LoadGallery throws for a name that is no
    // file.
    if (const auto found = registries.creatures.find(ToLower(file)); found != registries.creatures.end()) {
        ++found->second->useCount;
        return GalleryShare(found->second);
    }
    std::unique_ptr<Gallery> gallery = LoadGallery({.name = file, .bmpAsBackground = asBackground});
    if (!gallery->HasImages()) return nullptr;
    // Entered while the local pointer still owns the gallery; the next line moves it away.
    registries.keys[gallery.get()] = key;
    return GalleryShare((registries.shared[key] = std::move(gallery)).get());
}

GalleryShare CreatePrivateGallery(const std::string& name, uint32_t firstImage, uint32_t imageCount, Size cellSize) {
    std::unique_ptr<Gallery> gallery = SharedGallery::DoCreateGallery(
        {.name = name, .firstImage = firstImage, .imageCount = imageCount, .intoMemory = true, .cellSize = cellSize});
    return gallery->HasImages() ? RegisterAnonymousGallery(std::move(gallery)) : nullptr;
}

GalleryShare RegisterAnonymousGallery(std::unique_ptr<Gallery> gallery) {
    // Taken before the move, which leaves the parameter empty. The use count plays no part for
    // these, since the first release erases the entry.
    Gallery* const known = gallery.get();
    GetRegistries().owned[known] = std::move(gallery);
    return GalleryShare(known);
}

// The gallery may be gone already, when all were destroyed: it is only looked up.
void ReleaseGallery(Gallery* gallery) {
    Registries& registries = GetRegistries();
    if (registries.owned.erase(gallery) > 0) return;
    const auto key = registries.keys.find(gallery);
    if (key == registries.keys.end() || --gallery->useCount > 0) return;
    // The key string lives in keys, so the entry in shared has to go first.
    registries.shared.erase(key->second);
    registries.keys.erase(key);
}

std::string NormaliseImagePath(const std::string& path, bool withDirectory) {
    std::string normal = ToLower(path);
    std::ranges::replace(normal, '\\', '/');
    // Without a slash, npos + 1 is 0 and the whole name stays. Images\Norn.S16 becomes norn.s16
    // here.
    return withDirectory ? normal : normal.substr(normal.rfind('/') + 1);
}

// A dot counts only behind the last slash, so v1.2/norn stays whole. Backslashes are not seen as
// separators: normalise the path first.
std::string StripExtension(const std::string& path) {
    const size_t dot = path.rfind('.');
    const size_t slash = path.rfind('/');
    return dot != std::string::npos && (slash == std::string::npos || dot > slash) ? path.substr(0, dot) : path;
}

bool IsImageFileInUse(const std::string& path) {
    // The form of the question decides how both sides are compared: norn.c16 matches a/Norn.s16,
    // but b/norn.c16 does not.
    const bool withDirectory = path.find_first_of("/\\") != std::string::npos;
    const auto normalise = [&](const std::string& name) {
        return StripExtension(NormaliseImagePath(name, withDirectory));
    };
    const std::string wanted = normalise(path);
    return std::ranges::any_of(GetSharedGalleries(),
                               [&](const auto& entry) { return normalise(entry.second->name) == wanted; });
}

const std::map<std::string, std::unique_ptr<Gallery>>& GetSharedGalleries() {
    return GetRegistries().shared;
}

bool SetGalleryFile(Gallery& gallery, const std::string& name) {
    Registries& registries = GetRegistries();
    const std::string key = MakeGalleryKey(name, gallery.kind == Gallery::BackgroundTiles);
    // Throws for a gallery that is not shared.
    std::string& oldKey = registries.keys.at(&gallery);
    if (key != oldKey && registries.shared.contains(key)) return false;
    // Moving the node of the map leaves the gallery at its address, so shares already given out
    // stay valid.
    auto entry = registries.shared.extract(oldKey);
    entry.key() = key;
    registries.shared.insert(std::move(entry));
    oldKey = key;
    gallery.name = name;
    return true;
}

void AddCreatureGallery(Gallery& gallery, const std::string& name) {
    // Takes away an earlier name of this body. An entry found below therefore belongs to another
    // gallery.
    RemoveCreatureGallery(gallery);
    Gallery*& known = GetRegistries().creatures[ToLower(name)];
    // A new body for the same stage of life. Whoever still shows the old one has to notice that this is another
    // gallery.
    if (known) known->name.clear();
    known = &gallery;
}

void RemoveCreatureGallery(Gallery& gallery) {
    std::erase_if(GetRegistries().creatures, [&](const auto& entry) { return entry.second == &gallery; });
}

const std::string& GetCreatureGalleryDirectory() {
    return GetRegistries().creatureDirectory;
}

void SetCreatureGalleryDirectory(const std::string& directory) {
    GetRegistries().creatureDirectory = directory;
}

void DeleteCreatureGalleryFiles() {
    const std::string& directory = GetCreatureGalleryDirectory();
    if (directory.empty()) return;
    const auto files = platform::ListDirectory(directory, "*");
    if (!files) return;
    // Directory and name are joined without a separator, so the directory has to end with one.
    for (const platform::DirectoryEntry& file : *files)
        if (!file.isDirectory && file.name.ends_with(creatureGalleryExtension))
            platform::DeleteFile(directory + file.name);
}

void DestroyAllGalleries() {
    // Tinted copies give their shares back through the registries, so they go first. Shares held
    // elsewhere find no entry later, and their release does nothing.
    ClearTintedGalleries();
    Registries& registries = GetRegistries();
    registries.creatures.clear();
    registries.owned.clear();
    registries.keys.clear();
    registries.shared.clear();
}
