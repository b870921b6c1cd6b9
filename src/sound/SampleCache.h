#pragma once

#include <cstdint>
#include <fstream>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "sound/SoundManager.h"

// The sounds in memory: wave files by their names, and the waves of the open music file by their numbers. Each is read
// when first asked for, and forgotten some seconds after its last channel has let go of it.
class SampleCache {
  public:
    // Null for a file that is missing or damaged.
    SoundSample* FindOrLoad(const std::string& name);
    SoundSample* FindOrLoadWave(uint32_t waveNumber);

    // In place of the present one. False, and none is open then, when there is no such file.
    bool OpenMusicFile(const std::string& name);
    // Empty for none.
    const std::string& GetMusicFileName() const { return musicFileName; }

    // Once an update.
    void ForgetIdle();
    // No channel may hold a sound.
    void Clear();

  private:
    std::unique_ptr<SoundSample> ReadWave(uint32_t waveNumber);

    std::map<std::string, std::unique_ptr<SoundSample>, std::less<>> effects;
    std::map<uint32_t, std::unique_ptr<SoundSample>> waves;
    std::set<std::string> damagedFiles;  // that have been reported

    std::ifstream musicFile;
    std::string musicFileName;
    int64_t musicFileSize = 0;
    std::set<uint32_t> damagedWaves;      // that have been reported
    std::set<uint32_t> wavesWithoutRoom;  // of these
};
