/*
 * Makes the engine's music file from one .music script and the sounds of the .tune files beside
 * it. The script is parsed for the waves it names, each is looked up among the sounds read from
 * the tunes, and the bytes found are packed together with the script. A second script, a parse
 * error or a wave without a sound throws a SourceError, while doubled names and unused tunes only
 * bring hints. Lines are found by counting line feeds up to a token, so the token's text must
 * point into the very string that is counted.
 */
#include <algorithm>
#include <iterator>
#include <set>

#include "common/FileNames.h"
#include "sound/music/MusicFile.h"
#include "sound/music/MusicLexer.h"
#include "sound/music/MusicParser.h"
#include "sound/music/MusicScore.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"
#include "tools/makegame/Tunes.h"

namespace fs = std::filesystem;

namespace {

// The second one of a name would go on with what the first one said, or never be heard.
void CheckNames(const fs::path& file, const std::string& script) {
    MusicLexer lexer(script);
    // Of tracks and effects; below them, of the layers of one track.
    std::vector<std::set<std::string>> names(1);
    // The last three tokens are kept: at the name in Track ( Name the bracket is in before and the
    // word in first.
    MusicToken token = lexer.Read(), before, first;
    for (; token.kind != MusicToken::Kind::End; first = before, before = token, token = lexer.Read()) {
        if (token.Is("{")) names.emplace_back();
        if (token.Is("}")) names.pop_back();
        // Within braces, where names holds more than one set, Effect is not counted. The prefix
        // keeps an effect apart from a track of the same name, and lower case makes "Drum" and
        // "drum" one.
        const bool isEffect = first.Is("Effect") && names.size() == 1;
        const bool isNamed = isEffect || first.Is("Track") || first.Is("LoopLayer") || first.Is("AleotoricLayer");
        if (isNamed && before.Is("(") &&
            !names.back().insert((isEffect ? "Effect " : "") + ToLower(std::string(token.text))).second)
            PrintHint(file, 1 + int(std::count(script.data(), token.text.data(), '\n')),
                      "\"" + std::string(token.text) + "\" is there already");
    }
}

// The names of the waves, in the order in which the file must hold them.
std::vector<std::string> FindWaves(const fs::path& file, const std::string& script) {
    MusicScore score;
    try {
        MusicParser(script, score).Parse();
    } catch (const MusicParser::Error& error) {
        throw SourceError(file, error.line, error.problem);
    }
    // After the parser, so that a script it refuses ends with its error before any hint.
    CheckNames(file, script);
    return score.waves;
}

void ReportIdleTunes(const std::set<fs::path>& tunes) {
    for (const fs::path& file : tunes)
        PrintHint(file, 0, "the music has none of its sounds, and scripts can only play those of \"sounds\"");
}

int FindLineOfWave(const std::string& script, const std::string& wave) {
    MusicLexer lexer(script);
    MusicToken token = lexer.Read(), before, first;
    for (; token.kind != MusicToken::Kind::End; first = before, before = token, token = lexer.Read())
        if (first.text == "Wave" && token.text == wave) break;
    return 1 + int(std::count(script.data(), token.text.data(), '\n'));
}

}  // namespace

void MakeMusic(const fs::path& folder, MadeFolder& made) {
    const std::vector<fs::path> scripts = ListSources(folder, ".music");
    std::vector<fs::path> sources = ListSources(folder, ".tune");
    // A copy, because sources goes on to take the script and the folders.
    const std::vector<fs::path> tunes = sources;
    std::set<fs::path> idleTunes(tunes.begin(), tunes.end());
    if (scripts.empty()) return ReportIdleTunes(idleTunes);
    if (scripts.size() > 1) throw SourceError(scripts[1], "the game has its music already");
    // The name under which the engine looks for it.
    const std::string name = "Sounds/music.mng";
    sources.push_back(scripts[0]);
    std::ranges::copy(ListFolders(folder), std::back_inserter(sources));
    if (!made.Needs(name, sources)) return;

    std::vector<MadeSound> sounds;
    std::vector<fs::path> filesOfSounds;
    // Gives the first match or end(). It holds the list by reference and so sees sounds added
    // later.
    const auto findSound = [&sounds](const std::string& fileName) {
        return std::ranges::find_if(sounds,
                                    [&](const MadeSound& sound) { return IsSameMusicName(sound.fileName, fileName); });
    };
    // When a sound is there already, erase gives 1 for the file the first time and 0 after that.
    // This limits the hint to one a file, and the file is not called idle below. The sound is
    // added all the same, since sounds and filesOfSounds must keep the same indices.
    for (const fs::path& file : tunes)
        for (MadeSound& sound : ReadTunes(file)) {
            // The first one is heard. Once for each file: it may be a copy.
            if (findSound(sound.fileName) != sounds.end() && idleTunes.erase(file) > 0)
                PrintHint(file, sound.line, "the music has " + sound.fileName + " already");
            sounds.push_back(std::move(sound));
            filesOfSounds.push_back(file);
        }
    // Parsing, line counts and the written file all use this one text.
    const std::string script = MusicFile::WithFullLineEnds(ReadText(scripts[0]));
    std::vector<std::string> waves;
    for (const std::string& wave : FindWaves(scripts[0], script)) {
        const auto sound = findSound(wave + ".wav");
        if (sound == sounds.end())
            throw SourceError(scripts[0], FindLineOfWave(script, wave),
                              "no file beside it has the sound \"" + wave + "\"");
        waves.push_back(sound->bytes);
        // One used sound is enough: a tune with three sounds, of which the script names one, is
        // not idle.
        idleTunes.erase(filesOfSounds[size_t(sound - sounds.begin())]);
    }
    ReportIdleTunes(idleTunes);
    made.Write(name, MusicFile::Make(script, waves));
}
