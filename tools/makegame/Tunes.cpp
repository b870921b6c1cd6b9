#include <algorithm>
#include <cmath>
#include <cstring>
#include <sstream>
#include <vector>

#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sine.h"
#include "tools/makegame/Sources.h"

// Sounds as text:
//
//     sound plop                                the name of the file
//       sine 440 to 880 over 80 ms loud 60 fade 40
//       noise over 30 ms loud 20                at the same time, unless it says "from 50"
//
// "triangle" is the third kind of tone. Loudness is in percent; the fade is at the end, in milliseconds.

namespace fs = std::filesystem;

namespace {

constexpr int samplesPerSecond = 22050;
constexpr int attackMs = 4;  // without one it clicks

struct Tone {
    std::string kind;
    double firstPitch = 0;
    double lastPitch = 0;
    int startMs = 0;
    int lengthMs = 0;
    double loudness = 0.5;
    int fadeMs = 10;
};

Tone ReadTone(const std::string& kind, std::istringstream& words) {
    Tone tone{.kind = kind};
    if (kind != "noise") words >> tone.firstPitch;
    tone.lastPitch = tone.firstPitch;
    for (std::string word; words >> word;) {
        if (word == "ms") continue;
        double number = 0;
        if (!(words >> number)) throw std::invalid_argument("\"" + word + "\" needs a number");
        if (word == "to")
            tone.lastPitch = number;
        else if (word == "from")
            tone.startMs = int(number);
        else if (word == "over")
            tone.lengthMs = int(number);
        else if (word == "loud")
            tone.loudness = number / 100;
        else if (word == "fade")
            tone.fadeMs = int(number);
        else
            throw std::invalid_argument("\"" + word + "\" says nothing about a tone");
    }
    if (tone.lengthMs <= 0) throw std::invalid_argument("a tone needs a length");
    return tone;
}

void AddTone(std::vector<double>& samples, const Tone& tone) {
    const auto count = [](int ms) { return size_t(ms) * samplesPerSecond / 1000; };
    const size_t start = count(tone.startMs), length = count(tone.lengthMs);
    const double attack = double(count(attackMs)), fade = double(count(std::max(tone.fadeMs, 1)));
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
        const double envelope = std::min({1.0, double(i) / attack, double(length - i) / fade});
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

}  // namespace

void MakeSounds(const fs::path& sounds, MadeFolder& made) {
    for (const fs::path& file : ListSources(sounds, ".tune")) {
        std::istringstream lines(ReadSource(file));
        std::vector<double> samples;
        std::string name;
        const auto finish = [&] {
            if (!name.empty() && made.Needs(name, {file})) made.Write(name, MakeWave(samples));
            samples.clear();
        };
        int number = 0;
        for (std::string line; std::getline(lines, line);) {
            ++number;
            std::istringstream words(line.substr(0, line.find('#')));
            std::string word;
            if (!(words >> word)) continue;
            if (word == "sound") {
                finish();
                words >> name;
                name = "Sounds/" + name + ".wav";
            } else if (!name.empty() && (word == "sine" || word == "triangle" || word == "noise")) {
                try {
                    AddTone(samples, ReadTone(word, words));
                } catch (const std::invalid_argument& error) {
                    throw SourceError(file, number, error.what());
                }
            } else {
                throw SourceError(file, number, "\"" + word + "\" is no sound");
            }
        }
        finish();
    }
}
