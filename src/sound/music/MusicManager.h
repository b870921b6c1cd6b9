#pragma once

#include <cstdint>
#include <memory>
#include <set>
#include <string>

#include "persistence/PersistentObject.h"
#include "sound/music/MusicScore.h"

// The layered music: the tracks of one music file, the one that plays and the one that fades out. Requests are served
// by the next update; of several, the last one counts.
class MusicManager : public PersistentObject {
  public:
    MusicManager();
    ~MusicManager() override;

    const char* GetClassName() const override { return "MusicManager"; }
    // What plays, how loud and in which mood; the music itself stays in its file.
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // The tracks of the current file. False, after a message, when the file is missing or damaged: there may be tracks
    // all the same.
    bool LoadScrambled();
    // Several times a second, whatever the speed of the world. The time is in milliseconds, from any beginning.
    void Update(uint64_t now);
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
    void FallSilent();
    void ChooseTrack(const std::string& request);
    void ChooseInThisFile(MusicTrack& track);
    MusicTrack* FindTrack(const std::string& name);
    void StartTrack(MusicTrack* track);
    void FadeCurrentTrack();
    // Both at once.
    void StopTracks();
    void ForgetTracks();
    void SwitchFile(const std::string& request);
    void Advance(uint64_t now);
    void UpdateTracks();

    MusicScore score;
    MusicTrack* currentTrack = nullptr;  // plays, or waits until the other one has faded out
    MusicTrack* fadingTrack = nullptr;
    bool playing = false;
    Command pendingCommand = Command::None;
    Request requestKind = Request::None;
    std::string requestedTrack;
    std::set<std::string> missingTracks;  // reported already, each with its file
    std::string pendingRequest;           // for a track of another file, until the one that plays has faded out
    std::string musicFileName;
    float volume = 1;
    float targetMood = 0;
    float targetThreat = 0;
    double clock = 0;         // in seconds of music
    uint64_t lastUpdate = 0;  // 0 before the first one
};

// Null when there is no layered music.
inline std::unique_ptr<MusicManager> theMusicManager;
