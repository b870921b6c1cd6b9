// Shaders, written in GLSL, become packs that the engine reads. The file Given.glsl of the meadow tells what they are
// given.

#include <spawn.h>
#include <sys/wait.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <sstream>

#include "display/gpu/ShaderCheck.h"
#include "platform/Files.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

namespace fs = std::filesystem;

namespace {

void Append(std::string& bytes, uint32_t number) {
    for (int32_t shift = 0; shift < 32; shift += 8) bytes += char(number >> shift & 255);
}

// By the compiler that also makes the engine's own shaders. It tells itself what is wrong, but for a mark that nobody
// sees, which may stand in what the source includes, too.
std::string Compile(const fs::path& source, const std::vector<fs::path>& sources) {
    std::string target = (fs::temp_directory_path() / "makegame.XXXXXX").string();
    const int file = mkstemp(target.data());
    if (file < 0) throw SourceError(target, "cannot be made");
    close(file);

    std::string arguments[] = {"glslangValidator", "-V", "--quiet", "-o", target, source.string()};
    char* pointers[std::size(arguments) + 1] = {};
    for (size_t i = 0; i < std::size(arguments); ++i) pointers[i] = arguments[i].data();
    pid_t compiler;
    int status = 1;
    if (posix_spawnp(&compiler, pointers[0], nullptr, nullptr, pointers, environ) == 0) waitpid(compiler, &status, 0);
    const std::string code = status == 0 ? ReadSource(target) : "";
    fs::remove(target);
    if (!code.empty()) return code;
    for (const fs::path& file : sources)
        if (platform::ReadWholeFile(file.string()).value_or("").starts_with(byteOrderMark))
            throw SourceError(file, 1, "a shader cannot begin with a byte order mark: save it as UTF-8 without one");
    throw SourceError(source, "cannot be compiled");
}

struct Wishes {
    uint32_t bleed = 0;  // how far it draws beyond the edges of an image, on each side
    bool readsScene = false;
};

Wishes ReadWishes(const fs::path& source) {
    Wishes wishes;
    std::istringstream lines(ReadSource(source));
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string word, wish;
        words >> word >> wish;
        // The pragmas are those of older games.
        if ((word == "#define" && wish == "LXSHAD_BLEED") || (word == "#pragma" && wish == "bleed"))
            words >> wishes.bleed;
        if ((word == "#define" && wish == "LXSHAD_SCENE") || (word == "#pragma" && wish == "scene"))
            wishes.readsScene = true;
    }
    return wishes;
}

std::string MakePack(const fs::path& source, const std::vector<fs::path>& sources) {
    const std::string code = Compile(source, sources);
    const auto [bleed, readsScene] = ReadWishes(source);
    // The game would refuse it as well.
    const std::string fault =
        FindShaderFault({reinterpret_cast<const uint8_t*>(code.data()), code.size()}, readsScene ? 2 : 1);
    if (!fault.empty()) throw SourceError(source, fault);
    std::string meta;
    for (int32_t side = 0; side < 4; ++side) Append(meta, bleed);
    Append(meta, readsScene);

    constexpr uint32_t tableEnd = 24 + 2 * 12;
    std::string pack = "LXSHADPK";
    for (const uint32_t number : {1, 1, 2, 0}) Append(pack, number);
    pack += "SPV ";
    Append(pack, tableEnd);
    Append(pack, uint32_t(code.size()));
    pack += "META";
    Append(pack, tableEnd + uint32_t(code.size()));
    Append(pack, uint32_t(meta.size()));
    return pack + code + meta;
}

}  // namespace

void MakeShaders(const fs::path& shaders, MadeFolder& made) {
    const std::vector<fs::path> shared = ListSources(shaders, ".glsl");
    for (const fs::path& source : ListSources(shaders, ".frag")) {
        std::vector<fs::path> sources = {source};
        std::ranges::copy(shared, std::back_inserter(sources));
        std::ranges::copy(ListFolders(shaders), std::back_inserter(sources));
        const std::string name = "Shaders/" + source.stem().string() + ".lxshad";
        if (made.Needs(name, sources)) made.Write(name, MakePack(source, sources));
    }
}
