/*
 * Exports the language's word tables to two files for tools outside the engine: a complete archive
 * and a short text list of selected words. Both savers walk the tables in number order and build
 * the whole content in memory before writing it out in one call. WriteSyntaxFiles runs them one
 * after the other and reports a failure of either.
 */
#include "script/language/SyntaxFile.h"

#include <sstream>

#include "common/Characters.h"
#include "common/ErrorReport.h"
#include "persistence/DirectoryManager.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "script/language/ZELKDescription.h"

namespace {

// How the companion file tells the kinds of words apart, by table.
constexpr std::string_view companionLetters = "CVVVSV";

// The numbers of the tables and the layout below belong to this version of the file.
constexpr int32_t syntaxFileVersion = 6;

}  // namespace

// The order of the writes is the file's layout: version number, version text, category names,
// script names, then the tables. Each count stands before the items it counts, so a reader knows
// how many to take. Moving, adding or dropping a write changes the format and needs a new
// syntaxFileVersion.
bool SaveSyntaxFile(const ZELKDescription& language, const std::string& path) {
    std::ostringstream file;
    QuillarksArchive archive(file, QuillarksArchive::CompatibleVersion);
    archive.Write(syntaxFileVersion);
    archive.Write(language.versionText);
    archive.Write(language.categoryNames);
    archive.Write(language.scriptNames);
    archive.WriteCount(language.GetTables().size());
    for (const ZELKDescription::Table& table : language.GetTables()) {
        archive.WriteCount(table.size());
        for (const CommandDescription& word : table) {
            archive.Write(word.id);
            archive.WriteString(word.name);
            archive.WriteString(word.parameterTypes);
            archive.Write(word.blockCode);
            archive.Write(word.subTableIndex);
            archive.WriteString(word.parameterNames);
            archive.Write(word.category);
            archive.WriteString(word.helpText);
            archive.Write(word.tableIndex);
        }
    }
    // Closed before the text is taken from the stream, so that whatever closing still writes gets
    // into the file.
    archive.Close();
    return platform::WriteWholeFile(path, file.str(), platform::Flush::Later);
}

bool SaveLXOnlyCommands(const ZELKDescription& language, const std::string& path) {
    std::string file =
        "# LX companion data for zelk.syntax.  Record format: see\n"
        "# ZELKDescription::SaveLXOnlyCommands in the engine source.\n"
        "version 3\n";
    for (const ZELKDescription::Table& table : language.GetTables())
        for (const CommandDescription& word : table) {
            // Tables of sub-commands are walked like the others, so a sub-command is listed by its
            // own mark, not by that of its parent.
            if (!word.lxOnly) continue;
            // The six letters are indexed without a check, so the kind has to be 0 to 5. Kind 0
            // gives C, kind 4 gives S and the rest give V: a marked word of kind 0 with the full
            // name ABCD becomes the line "cmd C abcd".
            file.append("cmd ") += companionLetters[size_t(word.GetKind())];
            file += ' ';
            for (const char letter : word.GetFullName()) file += ToLower(letter);
            file += '\n';
        }
    // These two lines do not come from the tables. They are written even when no word is marked.
    file +=
        "syn listliteral\n"
        "syn longsoundname\n";
    return platform::WriteWholeFile(path, file, platform::Flush::Later);
}

void WriteSyntaxFiles(const ZELKDescription& language) {
    // The file names are appended as they are, so the directory has to end with its separator.
    const std::string directory = DirectoryManager::GetMainDirectory(MainDirectory, true);
    const auto report = [](const std::string& path) { ShowCatalogueError("app_error", 1, "App::Init", path); };
    // The two files are independent: when this one fails, it is reported and the other is still
    // tried.
    if (const std::string path = directory + "zelk.syntax"; !SaveSyntaxFile(language, path)) report(path);
    if (const std::string path = directory + "zelk.lx"; !SaveLXOnlyCommands(language, path)) report(path);
}
