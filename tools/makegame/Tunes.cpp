#include <algorithm>
#include <cmath>
#include <optional>
#include <sstream>
#include <vector>

#include "platform/MidiDevice.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/MidiSong.h"
#include "tools/makegame/Sine.h"
#include "tools/makegame/Sources.h"
#include "tools/makegame/Tunes.h"

namespace fs = std::filesystem;

namespace {

constexpr int samplesPerSecond = 22050;

struct Tone {
    std::string kind;
    double firstPitch = 0;
    double lastPitch = 0;
    int startMs = 0;
    int lengthMs = 0;
    double loudness = 0.5;
    int riseMs = 4;  // without one it clicks
    int fadeMs = 10;
};

// In milliseconds.
constexpr int longestSound = 600'000;

Tone ReadTone(const std::string& kind, std::istringstream& words) {
    Tone tone{.kind = kind};
    if (kind != "noise" && !(words >> tone.firstPitch))
        throw std::invalid_argument("a tone needs a pitch, as in \"" + kind + " 440 over 200 ms\"");
    tone.lastPitch = tone.firstPitch;
    for (std::string word; words >> word;) {
        if (word == "ms") continue;
        double number = 0;
        if (!(words >> number) || number < 0 || number > longestSound)
            throw std::invalid_argument("\"" + word + "\" needs a number from 0 to " + std::to_string(longestSound));
        if (word == "to")
            tone.lastPitch = number;
        else if (word == "from")
            tone.startMs = int(number);
        else if (word == "over")
            tone.lengthMs = int(number);
        else if (word == "loud")
            tone.loudness = number / 100;
        else if (word == "rise")
            tone.riseMs = int(number);
        else if (word == "fade")
            tone.fadeMs = int(number);
        else
            throw std::invalid_argument("\"" + word + "\" says nothing about a tone");
    }
    if (tone.lengthMs <= 0) throw std::invalid_argument("a tone needs a length, as in \"over 200 ms\"");
    return tone;
}

void AddTone(std::vector<double>& samples, const Tone& tone) {
    const auto count = [](int ms) { return size_t(ms) * samplesPerSecond / 1000; };
    const size_t start = count(tone.startMs), length = count(tone.lengthMs);
    const double rise = double(count(std::max(tone.riseMs, 1))), fade = double(count(std::max(tone.fadeMs, 1)));
    samples.resize(std::max(samples.size(), start + length));
    uint32_t noise = 1;
    double phase = 0;
    for (size_t i = 0; i < length; ++i) {
        phase += (tone.firstPitch + (tone.lastPitch - tone.firstPitch) * double(i) / double(length)) / samplesPerSecond;
        phase -= std::floor(phase);
        noise = noise * 1664525 + 1013904223;
        const double wave = tone.kind == "sine"    ? Sine(360 * phase - 180)
                            : tone.kind == "noise" ? double(noise >> 8) / double(1 << 23) - 1
                                                   : 4 * std::fabs(phase - 0.5) - 1;
        const double envelope = std::min({1.0, double(i) / rise, double(length - i) / fade});
        samples[start + i] += wave * envelope * tone.loudness;
    }
}

// 16-bit mono.
std::string MakeWave(const std::vector<double>& samples) {
    std::string bytes;
    const auto add = [&bytes](uint32_t value, int size) {
        for (int i = 0; i < size; ++i) bytes += char(value >> 8 * i);
    };
    const auto dataSize = uint32_t(samples.size() * 2);
    bytes += "RIFF";
    add(36 + dataSize, 4);
    bytes += "WAVEfmt ";
    add(16, 4);
    add(1, 2);
    add(1, 2);
    add(samplesPerSecond, 4);
    add(samplesPerSecond * 2, 4);
    add(2, 2);
    add(16, 2);
    bytes += "data";
    add(dataSize, 4);
    for (const double sample : samples) add(uint32_t(int(std::clamp(sample, -1.0, 1.0) * 32767)), 2);
    return bytes;
}

// What is beyond the length sounds again from the beginning.
void CloseLoop(std::vector<double>& samples, size_t length) {
    for (size_t i = length; i < samples.size(); ++i) samples[i % length] += samples[i];
    samples.resize(length);
}

// One sound or song, while its lines are read.
struct Tune {
    bool ReadLine(const std::string& word, std::istringstream& words) {
        if (isSong) return song.ReadLine(word, words);
        if (word != "sine" && word != "triangle" && word != "noise") return false;
        AddTone(samples, ReadTone(word, words));
        return true;
    }
    MadeSound Finish() {
        if (isSong) return {name + ".mid", song.MakeFile(), line, song.GetInstruments()};
        if (loopLength > 0) CloseLoop(samples, loopLength);
        return {name + ".wav", MakeWave(samples), line};
    }

    std::string name;
    int line = 0;
    bool isSong = false;
    std::vector<double> samples;
    size_t loopLength = 0;
    MidiSong song;
};

Tune BeginTune(const std::string& kind, std::istringstream& words) {
    Tune tune;
    tune.isSong = kind == "midi";
    std::string loop;
    int lengthMs = 0;
    if (!(words >> tune.name)) throw std::invalid_argument("a name is missing");
    if (words >> loop && (loop != "loop" || !(words >> lengthMs) || lengthMs <= 0 || lengthMs > longestSound))
        throw std::invalid_argument("only \"loop\" and its length in milliseconds can follow a name");
    tune.loopLength = size_t(lengthMs) * samplesPerSecond / 1000;
    return tune;
}

bool IsHeard(int instrument) {
    MidiSong song;
    std::istringstream number(std::to_string(instrument)), note("60");
    song.ReadLine("instrument", number);
    song.ReadLine("note", note);
    return platform::HasInstrumentsFor(song.MakeFile());
}

}  // namespace

std::vector<MadeSound> ReadTunes(const fs::path& file) {
    std::vector<MadeSound> sounds;
    std::optional<Tune> tune;
    std::istringstream lines(ReadSource(file));
    int number = 0;
    for (std::string line; std::getline(lines, line);) {
        ++number;
        std::istringstream words(line.substr(0, line.find('#')));
        std::string word;
        if (!(words >> word)) continue;
        try {
            if (word == "sound" || word == "midi") {
                if (tune) sounds.push_back(tune->Finish());
                tune = BeginTune(word, words);
                tune->line = number;
            } else if (!tune || !tune->ReadLine(word, words)) {
                throw std::invalid_argument("\"" + word + "\" is no sound, and no line of one");
            }
            words.clear();
            if (std::string surplus; words >> surplus) throw std::invalid_argument("\"" + surplus + "\" is too much");
        } catch (const std::invalid_argument& error) {
            throw SourceError(file, number, error.what());
        }
    }
    if (tune) sounds.push_back(tune->Finish());
    return sounds;
}

void MakeSounds(const fs::path& sounds, MadeFolder& made) {
    for (const fs::path& file : ListSources(sounds, ".tune"))
        for (const MadeSound& sound : ReadTunes(file)) {
            const std::string name = "Sounds/" + sound.fileName;
            if (!made.Needs(name, {file}, sound.line)) continue;
            made.Write(name, sound.bytes);
            for (const int instrument : sound.instruments)
                if (!IsHeard(instrument))
                    PrintHint(
                        file, sound.line,
                        "instrument " + std::to_string(instrument) + " is silent, the installed sounds do not have it");
        }
}
