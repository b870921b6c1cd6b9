/*
 * Plays one track at a time and changes between tracks by fading. Callers only leave wishes
 * behind; Update carries out the command first, then the request, and then moves the clock and the
 * tracks on. A track that gives way moves from currentTrack to fadingTrack, and what follows it
 * waits as currentTrack or, when it lies in another file, as pendingRequest. The score owns the
 * tracks, so both pointers must be dropped before it is cleared.
 */
#include "sound/music/MusicManager.h"

#include <cmath>
#include <iostream>
#include <utility>

#include "common/ErrorReport.h"
#include "common/File.h"
#include "persistence/FilePath.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "platform/TextEncoding.h"
#include "sound/music/MusicFile.h"
#include "sound/music/MusicParser.h"
#include "sound/music/MusicTrack.h"
#include "sound/SoundManager.h"

namespace {

const RegisterPersistent<MusicManager> registration("MusicManager");

// Stands for no track in saved data as well as in requests: another spelling would no longer match
// what has been saved.
constexpr const char* silence = "Silence";

struct TrackAddress {
    std::string file;
    std::string track;
};

// Splits at the last backslash: "a\b\c" is the track "c" in the file "a\b".
TrackAddress FindTrackAddress(const std::string& request) {
    const size_t end = request.rfind('\\');
    if (end == std::string::npos) return {GetDefaultMusicFile(), request};
    return {request.substr(0, end), request.substr(end + 1)};
}

// Lands on the target when it is within a step: 0.98 on the way to 1 by steps of 0.05 becomes 1,
// not 1.03.
void Glide(float& value, float target, float step) {
    value = std::abs(target - value) <= step ? target : value < target ? value + step : value - step;
}

}  // namespace

MusicManager::MusicManager() : musicFileName(GetDefaultMusicFile()) {}
MusicManager::~MusicManager() = default;

bool MusicManager::Write(QuillarksArchive& archive) const {
    archive.Write(int32_t(1));
    archive.Write(currentTrack ? currentTrack->name : std::string(silence));
    archive.Write(volume);
    archive.Write(targetMood);
    archive.Write(targetThreat);
    return true;
}

// The order is that of Write. The track is only noted as a request, which the next update looks
// up; Restore makes the old one fade quickly.
bool MusicManager::Read(QuillarksArchive& archive) {
    if (archive.Get<int32_t>() != 1) return false;
    archive.Read(requestedTrack);
    requestKind = Request::Restore;
    archive.Read(volume);
    archive.Read(targetMood);
    archive.Read(targetThreat);
    return true;
}

bool MusicManager::LoadScrambled() {
    // The parser adds to the score, so what the last file left must go first.
    ForgetTracks();
    try {
        const FilePath file = FilePath(musicFileName, SoundsDirectory).InLowerCase();
        const std::string script = MusicFile::ReadScript(file.GetFullPath());
        MusicParser(script, score).Parse();
    } catch (const File::FileException& problem) {
        ShowExceptionError(problem, "MusicManager::LoadScrambled");
        return false;
    } catch (const BasicException& problem) {
        std::cerr << "Damaged music file " << musicFileName << ": " << problem.what() << std::endl;
        return false;
    }
    score.Begin();
    return true;
}

void MusicManager::Reset() {
    // A command that has not been served is settled here, because the next line drops it: Start
    // leaves the music on, Stop leaves it off.
    playing = pendingCommand == Command::Start || (playing && pendingCommand != Command::Stop);
    pendingCommand = Command::None;
    requestKind = Request::None;
    requestedTrack.clear();
    pendingRequest.clear();
    StopTracks();
    currentTrack = nullptr;
    clock = 0;
    score.SetNextUpdate(0);
    score.mood = targetMood = 0;
    score.threat = targetThreat = 0;
}

const std::string& MusicManager::GetCurrentTrackName() const {
    static const std::string none;
    return currentTrack ? currentTrack->name : none;
}

void MusicManager::Update(uint64_t now) {
    ServeCommand();
    ServeRequest();
    if (playing) Advance(now);
}

// --- Commands and requests ---

void MusicManager::ServeCommand() {
    const Command command = std::exchange(pendingCommand, Command::None);
    if (command == Command::Stop && playing) {
        playing = false;
        // Keeps currentTrack, so that a later Start plays it from its beginning.
        StopTracks();
    } else if (command == Command::Start && !playing) {
        playing = true;
        clock = 0;
        score.SetNextUpdate(0);
        StartTrack(currentTrack);
    }
}

void MusicManager::ServeRequest() {
    if (requestKind == Request::None) return;
    if (requestedTrack != silence)
        ChooseTrack(requestedTrack);
    else if (playing)
        FallSilent();
    // Not earlier: FadeCurrentTrack looks at it to choose between the quick and the usual fade.
    requestKind = Request::None;
}

void MusicManager::FallSilent() {
    pendingRequest.clear();
    // A track that waits has not been heard yet.
    if (fadingTrack)
        currentTrack = nullptr;
    else
        FadeCurrentTrack();
}

void MusicManager::ChooseTrack(const std::string& request) {
    const TrackAddress address = FindTrackAddress(request);
    if (address.file != musicFileName) {
        pendingRequest = request;
        if (playing && !fadingTrack) FadeCurrentTrack();
        return;
    }
    MusicTrack* const track = FindTrack(address.track);
    // While the music plays, an unknown name changes nothing: the track goes on, and a request
    // that waits for another file stays.
    if (track || !playing) pendingRequest.clear();
    if (!playing)
        currentTrack = track;
    else if (track && track != currentTrack)
        ChooseInThisFile(*track);
}

// With A playing, B waits as currentTrack until A has faded. If A is asked for again meanwhile, it
// starts anew at once and B is dropped; C would just take the place of B. With nothing playing,
// the track starts at once.
void MusicManager::ChooseInThisFile(MusicTrack& track) {
    if (!fadingTrack && currentTrack) {
        FadeCurrentTrack();
        currentTrack = &track;
    } else if (!fadingTrack || fadingTrack == &track) {
        fadingTrack = nullptr;
        StartTrack(&track);
    } else {
        currentTrack = &track;
    }
}

// --- Tracks ---

void MusicManager::StartTrack(MusicTrack* track) {
    currentTrack = track;
    if (track) track->Start(clock);
}

void MusicManager::FadeCurrentTrack() {
    // Overwrites fadingTrack, so the callers make sure that there is none.
    fadingTrack = std::exchange(currentTrack, nullptr);
    if (!fadingTrack) return;
    if (requestKind == Request::Restore)
        fadingTrack->FadeOutQuickly(clock);
    else
        fadingTrack->FadeOut(clock);
}

void MusicManager::StopTracks() {
    if (currentTrack) currentTrack->Stop();
    if (fadingTrack) fadingTrack->Stop();
    fadingTrack = nullptr;
}

void MusicManager::ForgetTracks() {
    StopTracks();
    currentTrack = nullptr;
    score.Clear();
}

// A file that is not there is silent. It stays the current one, so that it is not looked for again and again.
void MusicManager::SwitchFile(const std::string& request) {
    const TrackAddress address = FindTrackAddress(request);
    // The request may be pendingRequest itself, so the address has to be taken before this.
    pendingRequest.clear();
    // LoadScrambled does this too, but is not reached when SetMNGFile throws; the old tracks would
    // then pass for those of the new file.
    ForgetTracks();
    musicFileName = address.file;
    try {
        if (theMusicSoundManager) theMusicSoundManager->SetMNGFile(musicFileName);
        LoadScrambled();
    } catch (const SoundManager::SoundException& problem) {
        std::cerr << problem.what() << ": " << musicFileName << std::endl;
    }
    StartTrack(FindTrack(address.track));
}

// Mostly a script has mistyped what is missing. Each is asked for again and again.
MusicTrack* MusicManager::FindTrack(const std::string& name) {
    MusicTrack* const track = score.FindTrack(name);
    constexpr const char* noMusic = "none";  // where a script has taken the music away
    const bool isWanted = !name.empty() && name != silence && name != noMusic;
    // Without any, the file itself has been reported.
    if (!track && isWanted && score.HasTracks() && missingTracks.insert(musicFileName + "\\" + name).second)
        std::cerr << "There is no music track \"" << platform::EnsureUtf8(name) << "\" in " << musicFileName
                  << std::endl;
    return track;
}

// --- Time ---

void MusicManager::Advance(uint64_t now) {
    // From 4900 to 5000 the step is 0.1 seconds. More than 0.2 counts as a pause and moves the
    // clock by musicUpdateSpan only; so does a time that runs backwards, since the unsigned
    // difference becomes huge.
    const double step = lastUpdate == 0 ? 0 : double(now - lastUpdate) / 1000;
    lastUpdate = now;
    // After a pause the music goes on where it was.
    clock += step > 0.2 ? musicUpdateSpan : step;
    score.Update(clock);
    // By update, not by second: from 0 to 1 the mood takes about 20 updates, the threat about 10.
    Glide(score.mood, targetMood, 0.05f);
    Glide(score.threat, targetThreat, 0.1f);
    UpdateTracks();
}

// While one track fades, the waiting one is not updated. The update that ends the fade starts it,
// or switches the file when a request waits.
void MusicManager::UpdateTracks() {
    if (fadingTrack) {
        fadingTrack->Update(volume, clock);
        if (!fadingTrack->IsStopped()) return;
        fadingTrack = nullptr;
        if (pendingRequest.empty()) {
            StartTrack(currentTrack);
            return;
        }
    }
    if (!pendingRequest.empty())
        SwitchFile(pendingRequest);
    else if (currentTrack)
        currentTrack->Update(volume, clock);
}
