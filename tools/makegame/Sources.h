#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

class MadeFolder;

// Makes all that has changed; gives the number of files written. Throws SourceError at the first mistake.
size_t MakeGame(const std::filesystem::path& source, const std::filesystem::path& target);

// What lies in the folders of sources and is none, and sources that lie elsewhere: the author would wait for them in
// vain.
std::vector<std::filesystem::path> FindIdleFiles(const std::filesystem::path& source);

// One function for each kind of source. Each takes the folder of its sources; one that is not there holds nothing.
// They throw SourceError.

// machine.cfg, user.cfg and, if there is one, server.cfg, as they stand.
void MakeSettings(const std::filesystem::path& game, MadeFolder& made);
// Also fills theCatalogue: scripts and genomes are checked against it.
void MakeCatalogues(const std::filesystem::path& catalogue, MadeFolder& made);
void MakeScripts(const std::filesystem::path& scripts, MadeFolder& made);
// Drawings (see Drawing.h) become sprite files and backgrounds.
void MakePictures(const std::filesystem::path& drawings, const std::string& target, MadeFolder& made);
void MakePicture(const std::filesystem::path& drawing, const std::string& target, MadeFolder& made);
// Letters, drawn as text (see Fonts.cpp), become sprite files.
void MakeFonts(const std::filesystem::path& fonts, MadeFolder& made);
// The parts of creatures' bodies (see BodyDrawing.h), with the places where they are joined, and their clothes.
void MakeBodies(const std::filesystem::path& bodies, MadeFolder& made);
void MakeBody(const std::filesystem::path& drawing, MadeFolder& made);
// Shaders, written in GLSL, become packs (*.lxshad).
void MakeShaders(const std::filesystem::path& shaders, MadeFolder& made);
// Sounds (see Tunes.h) become wave files and MIDI files.
void MakeSounds(const std::filesystem::path& sounds, MadeFolder& made);
// The layered music: a script (*.music), and the sounds that it names in the files beside it.
void MakeMusic(const std::filesystem::path& music, MadeFolder& made);
// Agents that come into the game later. Beside the source of a package lie the sources of what it names: scripts,
// pictures, letters, sounds, genes, bodies, shaders and texts.
constexpr const char* packageSources[] = {".pray", ".zlk",    ".catalogue", ".pic", ".font",
                                          ".tune", ".genome", ".frag",      ".glsl"};
void MakePackages(const std::filesystem::path& packages, MadeFolder& made);
// Genes, one a line (see Genomes.md), become genetics files.
void MakeGenomes(const std::filesystem::path& genomes, MadeFolder& made);
// Says which texts theCatalogue lacks for the creatures of these genomes, all at once.
void ReportMissingTexts(const std::filesystem::path& genomes);

// Tells the author what players would miss, though the game is made. Line 0 is none.
void PrintHint(const std::filesystem::path& file, int line, const std::string& text);
// What follows the first "-" of a name is a language, and of the files that differ only there the game reads one.
void CompareLanguages(const std::vector<std::filesystem::path>& files);

// Some editors put it in front of every text.
constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
// The whole content of a file behind that mark.
std::string ReadSource(const std::filesystem::path& file);
// The same for a text that the game gets to read: in its own letters, of 8 bits, if the author has written UTF-8.
std::string ReadText(const std::filesystem::path& file);
// Scripts and catalogues are also read as the game reads them, so that a mistake is found here.
std::string ReadScripts(const std::filesystem::path& file);
std::string ReadCatalogue(const std::filesystem::path& file);
// All files with the extension in the folder and below it, in order of their names.
std::vector<std::filesystem::path> ListSources(const std::filesystem::path& folder, const std::string& extension);
// The folder and all folders in it. They change when a source is taken out.
std::vector<std::filesystem::path> ListFolders(const std::filesystem::path& folder);
