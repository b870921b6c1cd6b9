#include "display/galleries/MadeImages.h"

#include <optional>
#include <vector>

#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/pray/PrayManager.h"
#include "display/images/SpriteFileReader.h"
#include "persistence/FilePath.h"
#include "persistence/MissingFolders.h"
#include "platform/Files.h"
#include "platform/KnownFiles.h"

namespace {

// No package can bring a file whose name begins with a dot.
constexpr char listName[] = ".made-by-scripts.txt";

std::string GetListPath() {
    return DirectoryManager::GetMainDirectory(ImagesDirectory, true) + listName;
}

// One name on each line, the last one ended as well.
std::string ReadList() {
    return platform::ReadWholeFile(GetListPath()).value_or("");
}

void WriteList(const std::string& list) {
    if (!platform::WriteWholeFile(GetListPath(), list, platform::Flush::Later))
        FlightRecorder::Log(FlightRecorder::Error, "Could not write %s", GetListPath());
}

std::string GetName(const std::string& path) {
    std::string name = path.substr(path.find_last_of("/\\") + 1);
    ToLowerInPlace(name);
    return name;
}

bool Contains(const std::string& list, const std::string& name) {
    return ("\n" + list).find("\n" + name + "\n") != std::string::npos;
}

// A single image with nothing transparent on it.
bool MayBePhotograph(const std::string& path) {
    const std::string file = platform::ReadWholeFile(path).value_or("");
    const SpriteFileReader reader({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    if (reader.GetImageCount() != 1) return false;
    if (reader.GetFlags() & SpriteHasPngData) return true;
    constexpr size_t headerSize = 14;
    for (size_t pixel = headerSize; pixel + 1 < file.size(); pixel += 2)
        if (file[pixel] == 0 && file[pixel + 1] == 0) return false;
    return true;
}

}  // namespace

bool IsFreeForScripts(const std::string& name) {
    // Finds the other forms as well.
    const FilePath image(name + ".s16", ImagesDirectory);
    return !image.Exists() || IsMadeImage(image.GetFullPath());
}

std::string DescribeOwnImage(const std::string& name) {
    return "\"" + name + "\" is an image of the game itself";
}

bool IsMadeImage(const std::string& path) {
    return Contains(ReadList(), GetName(path));
}

void RememberMadeImage(const std::string& path) {
    const std::string list = ReadList();
    const std::string name = GetName(path);
    if (IsPlainName(name) && !Contains(list, name)) WriteList(list + name + "\n");
}

std::vector<FilePath> FindPhotographs(const std::string& name) {
    std::vector<FilePath> found;
    for (const char* const extension : {".s32", ".s16"}) {
        FilePath file(name + extension, ImagesDirectory);
        // That very file: another form of it is no photograph.
        if (platform::Exists(file.GetPathForNewFile())) found.push_back(std::move(file));
    }
    return found;
}

bool HasListOfMadeImages() {
    return platform::Exists(GetListPath());
}

void StartListOfMadeImages(bool hasBeenPlayed) {
    const std::string directory = DirectoryManager::GetMainDirectory(ImagesDirectory, true);
    std::vector<std::string> files;
    if (hasBeenPlayed)
        for (const char* const pattern : {"*.s16", "*.s32"}) ListFilesInDirectory(directory, files, pattern);
    // In a split installation the game's own images lie elsewhere. Games made with our tools bring a list of their
    // files.
    std::optional<std::string> ofGame = "";
    if (DirectoryManager::GetUserDirectory(ImagesDirectory).empty())
        ofGame = platform::ReadWholeFile(DirectoryManager::GetMainDirectory(MainDirectory) + "made-files.txt");
    if (ofGame) ToLowerInPlace(*ofGame);
    const auto isMade = [&](const std::string& file) {
        if (!ofGame) return MayBePhotograph(directory + file);
        return !Contains(*ofGame, "images/" + GetName(file)) &&
               GetPrayManager().CheckChunk(file) == PrayManager::Missing;
    };
    std::string list;
    // A game that lacks the folder may have older ones in its own.
    const std::string former = DirectoryManager::GetMainDirectory(ImagesDirectory) + listName;
    if (IsAmongSettings(former)) list = platform::ReadWholeFile(former).value_or("");
    for (const std::string& file : files)
        if (isMade(file)) list += GetName(file) + "\n";
    WriteList(list);
}
