#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "sound/music/MusicUpdatable.h"

struct MusicEffect;
class MusicTrack;

// All that a music file describes. Its own variables are seen by every track, and outlive the file: another file that
// declares them too goes on with their values.
class MusicScore : public MusicUpdatable {
  public:
    MusicScore();
    ~MusicScore() override;

    float* FindVariable(std::string_view variableName, bool isToBeSet) override;
    // Null when there is none.
    MusicTrack* FindTrack(std::string_view trackName) const;
    bool HasTracks() const { return !tracks.empty(); }
    const MusicEffect* FindEffect(std::string_view effectName) const;
    // The files hold their waves in the order in which the script first names them.
    int32_t GetWaveNumber(std::string_view waveName);

    // At the end of loading.
    void Begin() { RunAssignments(startAssignments); }
    void Update(double time) { RunUpdateAssignments(time); }
    void SetNextUpdate(double time) { nextUpdate = time; }
    // For the next file.
    void Clear();

    std::vector<std::unique_ptr<MusicTrack>> tracks;
    std::vector<std::unique_ptr<MusicEffect>> effects;
    std::vector<std::string> waves;
    float mood = 0;
    float threat = 0;
};
