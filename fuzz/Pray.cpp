/*
 * Gives two fuzz targets their seeds and runs: one has PrayManager read the input as a package,
 * the other has PRAYBuilder compile it as source text. Each run writes its input into a temporary
 * folder that the whole process shares, works on it there and empties the folder at the end, so
 * that the next run does not meet its files.
 */
#include <filesystem>

#include "common/Catalogue.h"
#include "common/pray/PrayBuilder.h"
#include "common/pray/PrayFile.h"
#include "common/pray/PrayManager.h"
#include "fuzz/Fuzzer.h"
#include "platform/Files.h"

namespace {

// The folder is made at the first call and its name is kept for all later ones. mkdtemp writes
// over the six X in place, which is why it gets a buffer that can change.
const std::string& GetFolder() {
    static const std::string folder = [] {
        std::string name = (std::filesystem::temp_directory_path() / "fuzz-pray.XXXXXX").string();
        return std::string(mkdtemp(name.data()));
    }();
    return folder;
}

void Clear() {
    for (const auto& entry : std::filesystem::directory_iterator(GetFolder())) std::filesystem::remove(entry.path());
}

std::vector<std::string> MakePackages() {
    const std::string path = GetFolder() + "/seed.agents";
    StringIntGroup tags;
    tags.SetInteger("Agent Type", 0);
    tags.SetString("Script 1", "inst new: simp 1 2 3 \"dot\" 1 0 1");
    PrayManager packages;
    packages.AddChunkToFile("agent", "AGNT", path, tags.Write());
    packages.AddChunkToFile("picture", "FILE", path, std::string(300, 'x'));
    // Has to be read before Clear deletes it.
    const std::string compressed = *platform::ReadWholeFile(path);
    const auto plainHeader = PrayChunkHeader{"AGNT", "plain", 28, 28, 0}.Encode();
    // The length is given because the text holds zero bytes, at which a plain C string would end.
    // Both 28s in the header match it.
    const std::string plainTags("\1\0\0\0\1\0\0\0a\1\0\0\0\1\0\0\0\1\0\0\0b\2\0\0\0xy", 28);
    Clear();
    return {compressed, "PRAY" + std::string(plainHeader.data(), plainHeader.size()) + plainTags};
}

void ReadPackage(const std::string& input) {
    platform::WriteWholeFile(GetFolder() + "/input.agents", input, platform::Flush::Later);
    PrayManager packages;
    packages.resourceDirectories = {GetFolder()};
    packages.SetFileExtensions({"agents"});
    packages.Refresh();
    for (const char* const type : {"AGNT", "FILE"}) {
        for (const std::string_view name : packages.GetChunkNamesOfType(type)) {
            // Caught for each name, so that tags which cannot be read do not keep the others from
            // their turn.
            try {
                StringIntGroup::Read(packages.GetTags(name).Write());
            } catch (const PrayException&) {
            }
        }
    }
    Clear();
}

std::vector<std::string> MakeSources() {
    return {
        "\"en\" (- comment -) group AGNT \"a\" \"number\" 5 \"text\" \"x\" \"file\" @ \"source\" # end\n"
        "inline FILE \"b\" \"source\""};
}

void Compile(const std::string& input) {
    platform::WriteWholeFile(GetFolder() + "/source", input, platform::Flush::Later);
    PRAYBuilder(GetFolder() + "/source", GetFolder() + "/made", GetFolder());
    Clear();
}

const FuzzTarget packageTarget("pray", MakePackages, ReadPackage, 100);
const FuzzTarget sourceTarget("praysource", MakeSources, Compile);

}  // namespace
