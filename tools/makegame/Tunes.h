#pragma once

#include <filesystem>
#include <set>
#include <string>
#include <vector>

struct MadeSound {
    std::string fileName;  // with its extension
    std::string bytes;
    int line;                        // where it begins in its source
    std::set<int> instruments = {};  // of a song
};

// Sounds as text:
//
//     sound plop                                the name of the file
//       sine 440 to 880 over 80 ms loud 60 fade 40
//       noise over 30 ms loud 20                at the same time, unless it says "from 50"
//
// "triangle" is the third kind of tone. Loudness is in percent; tones rise at the beginning and fade at the end, in
// milliseconds. "sound brook loop 4000" is made to be repeated: what is still heard after 4 seconds goes on at the
// beginning.
//
// "midi" begins a song instead: see MidiSong.h. Throws SourceError.
std::vector<MadeSound> ReadTunes(const std::filesystem::path& file);
