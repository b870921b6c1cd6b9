#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "persistence/PersistentObject.h"

class MusicTrack;

// The layered music: the tracks of one music file, the one that plays and the one that fades out. Requests are served
// by the next update.
class MusicManager : public PersistentObject {
  public:
    MusicManager();
    ~MusicManager() override;

    const char* GetClassName() const override { return "MusicManager"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // The tracks of the music sound manager's open file.
    bool LoadScrambled();
    // Several times a second, whatever the speed of the world.
    void Update();
    // For another world: no track, but the music stays on or off.
    void Reset();

    void Start() { pendingCommand = Command::Start; }
    void Stop() { pendingCommand = Command::Stop; }
    // A track of the default file, or of another one: "file\track". "Silence" is none.
    void RequestTrack(const std::string& name) {
        requestKind = Request::Play;
        requestedTrack = name;
    }
    // Empty for none.
    const std::string& GetCurrentTrackName() const;

    // All from 0 to 1. The music glides to the mood and the threat.
    void SetVolume(float newVolume) { volume = newVolume; }
    float GetVolume() const { return volume; }
    void SetMood(float newMood) { targetMood = newMood; }
    void SetThreat(float newThreat) { targetThreat = newThreat; }

  private:
    enum class Command { None, Start, Stop };
    enum class Request { None, Play, Restore };

    void ServeCommand();
    void ServeRequest();
    void ChooseTrack(const std::string& request);
    void SwitchFile(const std::string& request);
    void Advance();

    bool playing = false;
    Command pendingCommand = Command::None;
    Request requestKind = Request::None;
    std::string requestedTrack;
    std::string pendingRequest;  // for a track of another file, until the one that plays has faded out
    std::string musicFileName;
    float volume = 1;
    float mood = 0;
    float targetMood = 0;
    float threat = 0;
    float targetThreat = 0;
    std::vector<std::unique_ptr<MusicTrack>> tracks;
    MusicTrack* currentTrack = nullptr;
    MusicTrack* fadingTrack = nullptr;
    float clock = 0;         // in seconds of music
    uint64_t lastTicks = 0;  // at the last update, in milliseconds; 0 before the first one
};

// Null when there is no layered music.
inline std::unique_ptr<MusicManager> theMusicManager;
