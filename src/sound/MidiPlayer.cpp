/*
 * Plays one track at a time on a MIDI device and keeps by name the positions where tracks were
 * left. Muting and interrupting both save the position and close the device but keep the current
 * name, so that resuming is just another request to play it. Update starts a finished track again,
 * which makes the music endless.
 */
#include "sound/MidiPlayer.h"

#include <algorithm>
#include <cmath>
#include <iostream>

#include "common/Dialect.h"
#include "common/UserSettings.h"
#include "persistence/FilePath.h"
#include "platform/TextEncoding.h"
#include "sound/SoundManager.h"

void MidiPlayer::PlayMidiFile(const std::string& name, bool resume) {
    if (name.empty() || muted || (playing && name == currentTrack)) return;
    const FilePath file = FilePath(name + ".mid", SoundsDirectory).InLowerCase();
    if (!file.Exists()) {
        if (failedTrack != name)
            std::cerr << "There is no music \"" << platform::EnsureUtf8(name) << ".mid\"" << std::endl;
        failedTrack = name;
        return;
    }

    // Until the output is back, it is only chosen.
    if (interrupted) {
        currentTrack = name;
        return;
    }
    // This comes before the stop, which clears the playing flag: without the flag no position is
    // saved. The name is still that of the old track here.
    SavePosition();
    StopMidi();
    const std::string path = file.GetFullPath();
    std::string problem;
    if (!device.Open(path, problem)) {
        if (failedTrack != name) std::cerr << "MCI \"open " << path << "\" failed: 1 " << problem << std::endl;
        failedTrack = name;
        return;
    }
    const auto left = positions.find(name);
    device.PlayFrom(resume && left != positions.end() ? std::trunc(left->second) : 0);
    playing = true;
    currentTrack = name;
    failedTrack.clear();
}

void MidiPlayer::StopMidi() {
    device.Close();
    playing = false;
}

void MidiPlayer::SavePosition() {
    if (playing) positions[currentTrack] = device.GetPosition();
}

void MidiPlayer::Resume() {
    // The request ignores the current name only while it plays, so after a stop the same name
    // starts again.
    PlayMidiFile(currentTrack, theDialect == Dialect::Standard && theUserSettings.myResumeSounds);
}

void MidiPlayer::SetMidiMuted(bool mute) {
    const bool mutes = mute || (theMusicSoundManager && theMusicSoundManager->IsMuted());
    if (mutes == muted) return;
    muted = mutes;
    if (muted) {
        SavePosition();
        StopMidi();
    } else {
        Resume();
    }
}

void MidiPlayer::Interrupt() {
    SavePosition();
    StopMidi();
    interrupted = true;
}

void MidiPlayer::Continue() {
    interrupted = false;
    Resume();
}

void MidiPlayer::SetVolume(int32_t percent) {
    volume = std::clamp(percent, 0, 100);
    // The device gets tenths of a percent: 89 becomes 890.
    device.SetVolume(volume * 10);
}

void MidiPlayer::Update() {
    if (playing && device.IsStopped()) device.PlayFrom(0);
}
