/*
 * Script words play sounds from the target agent, set how far and how loudly it is heard, and set
 * the volumes of effects, MIDI and music. Names pass CheckSoundFile before anything is played, and
 * PlayFrom then asks the agent for its volume and pan. Volumes of scripts run from
 * SoundManager::Silence up to 0, and GetLevel and GetVolumeOfLevel translate between them and the
 * levels from 0 to 1 that the music manager uses. The dialect decides how the operands of VOLM are
 * read.
 */
#include "script/commands/sound/SoundCommands.h"

#include <algorithm>
#include <cmath>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Dialect.h"
#include "common/Numbers.h"
#include "persistence/FilePath.h"
#include "script/commands/Handlers.h"
#include "sound/MidiPlayer.h"
#include "sound/music/MusicManager.h"
#include "sound/SoundManager.h"
#include "world/World.h"

// Without a sound manager there is nothing to hear, which is no error: but the names of sounds must be right all the
// same.

void CheckSoundFile(const std::string& name) {
    // Separators are refused before the path is built, so that a name cannot lead out of the
    // directory or into one below it.
    if (name.find_first_of("/\\") != std::string::npos || !FilePath(name, SoundsDirectory).InLowerCase().Exists())
        ThrowRunError(RunError::NoSound, name);
}

namespace {

// Gives back the name without its extension, as the players take it.
std::string FetchSoundName(ZELKMachine& machine) {
    std::string name = machine.FetchString();
    CheckSoundFile(name + ".wav");
    return name;
}

// --- Sounds from where the target is ---

void PlayFrom(const Agent& agent, const std::string& name, int32_t delay) {
    // Both are filled by GetSoundPlacement, and are used only when it returns true. Otherwise the
    // sound is dropped without an error.
    int32_t volume, pan;
    if (theSoundManager && agent.GetSoundPlacement(volume, pan)) theSoundManager->PlaySound(name, delay, volume, pan);
}
void Command_SNDE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    PlayFrom(*target, FetchSoundName(machine), 0);
}
void Command_SNDQ(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const std::string name = machine.FetchString();
    const int32_t delay = machine.FetchInteger();
    // Checked only after the delay is read, so FetchSoundName does not fit here.
    CheckSoundFile(name + ".wav");
    PlayFrom(*target, name, delay);
}

void Command_SNDC(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->PlayControlledSound(FetchSoundName(machine), false);
}
void Command_SNDL(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->PlayControlledSound(FetchSoundName(machine), true);
}
void Command_STPC(ZELKMachine& machine) {
    GetTarget(machine)->StopControlledSound(false);
}
void Command_FADE(ZELKMachine& machine) {
    GetTarget(machine)->StopControlledSound(true);
}
// One that waits to come within hearing is not over.
bool IsControlledSoundOver(const Agent& agent) {
    // A name without a handle is a sound that still waits, so the answer is no. With a handle, the
    // sound is over once its channel has stopped. Without a sound manager it counts as over, or
    // SNDW would block the script for good.
    return agent.soundName.empty() || !theSoundManager ||
           (agent.soundHandle != noSound && !theSoundManager->IsChannelPlaying(agent.soundHandle));
}
void Command_SNDW(ZELKMachine& machine) {
    if (IsControlledSoundOver(*GetTarget(machine)))
        machine.Unblock();
    else
        machine.Block();
}

// --- What the target's sounds are like ---

void Command_VOLU(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->soundAttenuation = std::clamp(machine.FetchInteger(), SoundManager::Silence, 0);
}
int32_t IntegerRV_VOLU(ZELKMachine& machine) {
    return GetTarget(machine)->soundAttenuation;
}

void Command_SNDR(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const float range = machine.FetchFloat();
    // Written so that a value that is not a number becomes 0 as well, since it fails the
    // comparison.
    target->soundRangeMultiple = range > 0 ? range : 0;
}
float FloatRV_SNDR(ZELKMachine& machine) {
    return GetTarget(machine)->soundRangeMultiple;
}

void Command_THRT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->threat = std::clamp(machine.FetchInteger(), 0, 255);
    // The manager's set must follow the field: an agent belongs to it while its threat is above 0,
    // and leaves it at 0.
    GetAgentManager().UpdateThreatSet(target->uniqueId, target->threat > 0);
}
int32_t IntegerRV_THRT(ZELKMachine& machine) {
    return GetTarget(machine)->threat;
}

// --- Volumes of all sounds ---

enum Channel : int32_t { EffectsChannel, MidiChannel, MusicChannel };

// Of a volume in hundredths of a decibel, from 0 to 1.
float GetLevel(int32_t volume) {
    // Silence gives 0, a volume of 0 gives 1, and half of Silence gives 0.5.
    return float(volume - SoundManager::Silence) / float(-SoundManager::Silence);
}
// The reverse of GetLevel. A level beyond the range is cut to it first, so the result stays
// between Silence and 0.
int32_t GetVolumeOfLevel(float level) {
    return SoundManager::Silence + RoundToInteger(float(-SoundManager::Silence) * std::clamp(level, 0.0f, 1.0f));
}

void SetMidiVolume(int32_t volume) {
    const float level = GetLevel(volume);
    // The player's percentage grows with the square of the level: 0.5 becomes 25. A level of 0.05
    // would round to 0, and is raised to 1 below. IntegerRV_VOLM takes the root to come back.
    const int32_t percent = RoundToInteger(100 * level * level);
    // However quiet, it is not mute.
    theMidiPlayer.SetVolume(volume > SoundManager::Silence ? std::max(percent, 1) : 0);
}

// One dialect counts the MIDI volume from 0 to 100, and says for which of the two the command is.
void SetVolumeByModule(int32_t volume, int32_t module) {
    enum Module : int32_t { Midi, Effects };
    // Module 0 sets MIDI and 1 sets the effects. Any other number passes both tests and sets both.
    if (module != Effects) {
        GameVariables& variables = GetWorld().gameVariables;
        // Kept even without a sound manager, since IntegerRV_VOLM answers from this variable.
        variables.Get("engine_volume").SetInteger(volume);
        variables.Get("engine_mute").SetInteger(volume == 0);
        if (theSoundManager) {
            // At 0 the player is muted and its coarse volume stays as it was.
            if (volume != 0) theMidiPlayer.SetCoarseVolume(volume);
            theMidiPlayer.SetMidiMuted(volume == 0);
        }
    }
    if (module != Midi && theSoundManager) theSoundManager->SetVolume(std::clamp(volume, SoundManager::Silence, 0));
}

void Command_VOLM(ZELKMachine& machine) {
    const int32_t first = machine.FetchInteger();
    const int32_t second = machine.FetchInteger();
    // Here the volume comes first and the module second. In the other dialects the channel comes
    // first.
    if (theDialect == Dialect::Mossbrook) {
        SetVolumeByModule(first, second);
        return;
    }
    const int32_t volume = std::clamp(second, SoundManager::Silence, 0);
    // Without a music manager, the music channel falls through to the MIDI volume. IntegerRV_VOLM
    // makes the same choice, so that a script reads what it has set.
    if (first == MusicChannel && theMusicManager)
        theMusicManager->SetVolume(GetLevel(volume));
    else if (first == EffectsChannel && theSoundManager)
        theSoundManager->SetVolume(volume);
    else if ((first == MidiChannel || first == MusicChannel) && theSoundManager)
        SetMidiVolume(volume);
}

int32_t IntegerRV_VOLM(ZELKMachine& machine) {
    const int32_t channel = machine.FetchInteger();
    if (theDialect == Dialect::Mossbrook) {
        if (channel == 1) return theSoundManager ? theSoundManager->GetVolume() : 0;
        const ZELKVar* const volume = GetWorld().gameVariables.Find("engine_volume");
        return volume && volume->IsInteger() ? volume->GetInteger() : 0;
    }
    if (channel == MusicChannel && theMusicManager) return GetVolumeOfLevel(theMusicManager->GetVolume());
    if (!theSoundManager) return 0;
    if (channel == EffectsChannel) return std::clamp(theSoundManager->GetVolume(), SoundManager::Silence, 0);
    if (channel == MidiChannel || channel == MusicChannel)
        return GetVolumeOfLevel(std::sqrt(float(theMidiPlayer.GetVolume()) / 100));
    return 0;
}

const RegisterHandlers registration = {
    {"SNDE", Command_SNDE},   {"SNDQ", Command_SNDQ}, {"SNDC", Command_SNDC},   {"SNDL", Command_SNDL},
    {"STPC", Command_STPC},   {"FADE", Command_FADE}, {"SNDW", Command_SNDW},   {"VOLU", Command_VOLU},
    {"VOLU", IntegerRV_VOLU}, {"SNDR", Command_SNDR}, {"SNDR", FloatRV_SNDR},   {"THRT", Command_THRT},
    {"THRT", IntegerRV_THRT}, {"VOLM", Command_VOLM}, {"VOLM", IntegerRV_VOLM},
};

}  // namespace
