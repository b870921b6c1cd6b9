#include "sound/music/MusicFile.h"

#include <algorithm>
#include <array>

#include "common/ConfigFile.h"
#include "common/File.h"

// After a number that nobody reads come the place and the length of the script, then those of each wave. Of the waves,
// the 16 bytes are left out that all wave files begin with.

namespace {

constexpr size_t waveBeginning = 16;

// Keeps the script from being read by accident. Done twice, it changes nothing.
void Scramble(std::string& script) {
    uint8_t key = 0x4D;
    for (char& character : script) {
        character = char(uint8_t(character) ^ key);
        key = uint8_t(key + 0x35);
    }
}

int32_t ReadNumber(const uint8_t* bytes) {
    return int32_t(bytes[0] | uint32_t(bytes[1]) << 8 | uint32_t(bytes[2]) << 16 | uint32_t(bytes[3]) << 24);
}

void AddNumber(std::string& bytes, size_t number) {
    for (int i = 0; i < 4; ++i) bytes += char(number >> (8 * i));
}

}  // namespace

std::string MusicFile::ReadScript(const std::string& path) {
    File file(path);
    // Of a file that is too short for them, the numbers are 0.
    std::array<uint8_t, 12> header = {};
    file.Read(header.data(), uint32_t(header.size()));
    const int32_t offset = ReadNumber(&header[4]);
    const int32_t length = ReadNumber(&header[8]);
    if (offset < 0 || uint32_t(offset) > file.GetLength() || length < 0)
        throw Damaged("the script lies outside the file");
    file.Seek(uint32_t(offset));
    std::string script(std::min(uint32_t(length), file.GetLength() - uint32_t(offset)), '\0');
    script.resize(file.Read(script.data(), uint32_t(script.size())));
    Scramble(script);
    script.resize(std::min(script.find('\0'), script.size()));
    return script;
}

std::string MusicFile::WithFullLineEnds(std::string_view script) {
    std::string text;
    for (const char character : script) {
        if (character == '\n' && !text.ends_with('\r')) text += '\r';
        text += character;
    }
    return text;
}

std::string MusicFile::Make(std::string_view script, const std::vector<std::string>& waves) {
    std::string scrambled = WithFullLineEnds(script);
    Scramble(scrambled);
    std::string bytes;
    AddNumber(bytes, waves.size());
    size_t offset = 12 + 8 * waves.size();
    AddNumber(bytes, offset);
    AddNumber(bytes, scrambled.size());
    offset += scrambled.size();
    for (const std::string& wave : waves) {
        AddNumber(bytes, offset);
        AddNumber(bytes, wave.size() - waveBeginning);
        offset += wave.size() - waveBeginning;
    }
    bytes += scrambled;
    for (const std::string& wave : waves) bytes.append(wave, waveBeginning);
    return bytes;
}

std::string GetDefaultMusicFile() {
    std::string file = "music.mng";
    UserConfig().GetString("Default Munge", file);
    return file;
}
