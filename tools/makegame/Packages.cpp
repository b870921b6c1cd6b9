#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <regex>

#include "common/pray/PrayBuilder.h"
#include "platform/Process.h"
#include "tools/makegame/BodyDrawing.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

namespace fs = std::filesystem;

namespace {

// What the packages are made of, as the engine reads it. Gone with the object: it is no part of the game.
class Parts {
  public:
    explicit Parts(const fs::path& sources) : Parts() {
        MadeFolder made(folder, platform::GetProgramPath());
        for (const fs::path& file : ListSources(sources, ".pic"))
            IsBodyDrawing(file) ? MakeBody(file, made) : MakePicture(file, "Images", made);
        MakeFonts(sources, made);
        MakeSounds(sources, made);
        MakeGenomes(sources, made);
        MakeShaders(sources, made);
        for (const fs::path& file : ListSources(sources, ".zlk"))
            made.Write(file.filename().string(), ReadScripts(file));
        for (const fs::path& file : ListSources(sources, ".catalogue"))
            made.Write(file.filename().string(), ReadCatalogue(file));
        for (const fs::path& file : ListSources(sources, ".pray")) made.Write(file.filename().string(), ReadText(file));
        made.PutInPlace();
        // Packages name files without their folders.
        const std::vector<fs::path> all(fs::recursive_directory_iterator(folder), {});
        for (const fs::path& file : all)
            if (fs::is_regular_file(file)) fs::rename(file, folder / file.filename());
    }
    ~Parts() {
        std::error_code ignored;
        fs::remove_all(folder, ignored);
    }
    Parts(const Parts&) = delete;
    Parts& operator=(const Parts&) = delete;

    const fs::path& GetFolder() const { return folder; }

  private:
    // The folder goes also when something is wrong with what comes into it.
    Parts() : folder(MakeTemporaryFolder()) {}

    static std::string MakeTemporaryFolder() {
        std::string name = (fs::temp_directory_path() / "makegame.XXXXXX").string();
        if (!mkdtemp(name.data())) throw SourceError(name, "cannot be made");
        return name;
    }

    fs::path folder;
};

std::string CompilePackage(const fs::path& source, const fs::path& parts) {
    const std::string package = (parts / source.stem()).string() + ".agents";
    const PRAYBuilder builder((parts / source.filename()).string(), package, parts.string());
    // It counts lines in its own way.
    static const std::regex place(" ?(Error )?on line [0-9]+\\.? ?|\n");
    if (!builder.succeeded) throw SourceError(source, builder.line, std::regex_replace(builder.problem, place, " "));
    return ReadSource(package);
}

}  // namespace

void MakePackages(const fs::path& folder, MadeFolder& made) {
    std::vector<fs::path> sources;
    for (const char* const extension : packageSources)
        std::ranges::copy(ListSources(folder, extension), std::back_inserter(sources));
    std::vector<fs::path> changed;
    for (const fs::path& source : ListSources(folder, ".pray"))
        if (made.Needs("My Agents/" + source.stem().string() + ".agents", sources)) changed.push_back(source);
    if (changed.empty()) return;
    const Parts parts(folder);
    for (const fs::path& source : changed)
        made.Write("My Agents/" + source.stem().string() + ".agents", CompilePackage(source, parts.GetFolder()));
}
