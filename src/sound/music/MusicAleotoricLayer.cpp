/*
 * Plays randomly chosen voices at moments set by time or by beats. ReadItem collects the voices;
 * each Update then lets the base class work, checks whether a moment is due, draws a voice that
 * fits, runs its assignments and plays its wave, plainly or through an effect. nextVoiceTime and
 * nextSynchBeat carry the schedule from one update to the next, and Start resets them.
 */
#include "sound/music/MusicAleotoricLayer.h"

#include <algorithm>

#include "common/Random.h"
#include "sound/music/MusicEffect.h"
#include "sound/music/MusicParser.h"

float* MusicAleotoricLayer::FindVariable(std::string_view variableName, bool isToBeSet) {
    return variableName == "Interval" ? &interval : MusicLayer::FindVariable(variableName, isToBeSet);
}

// --- Reading ---

bool MusicAleotoricLayer::ReadItem(MusicParser& parser, std::string_view item) {
    if (item == "Interval") {
        interval = initialInterval = parser.TakeNumberItem();
    } else if (item == "BeatSynch") {
        beatSynch = parser.TakeNumberItem();
    } else if (item == "Effect") {
        effect = &parser.TakeEffectItem();
    } else if (item == "Voice") {
        // Adding a voice can move the others, which would leave this pointer dangling. The
        // candidates get the same capacity as the voices, enough for ChooseVoice even if all of
        // them fit.
        lastVoice = nullptr;
        voices.push_back(ReadVoice(parser));
        candidates.reserve(voices.capacity());
    } else {
        return MusicLayer::ReadItem(parser, item);
    }
    return true;
}

MusicAleotoricLayer::Voice MusicAleotoricLayer::ReadVoice(MusicParser& parser) {
    Voice voice;
    parser.ReadItems([&](std::string_view item) {
        if (item == "Update") {
            voice.updateAssignments = parser.TakeAssignments();
        } else if (item == "Effect") {
            voice.effect = &parser.TakeEffectItem();
        } else if (item == "Wave") {
            voice.wave = parser.TakeWaveItem();
        } else if (item == "Interval" || item == "Volume") {
            parser.Expect("(");
            (item == "Volume" ? voice.volume : voice.interval) = parser.TakeExpression();
            parser.Expect(")");
        } else if (item == "Condition") {
            parser.Expect("(");
            Condition condition;
            condition.expression = parser.TakeExpression();
            parser.Expect(",");
            condition.low = parser.TakeNumber();
            parser.Expect(",");
            condition.high = parser.TakeNumber();
            parser.Expect(")");
            voice.conditions.push_back(condition);
        } else {
            return false;
        }
        return true;
    });
    return voice;
}

// --- Playing ---

void MusicAleotoricLayer::Start(const MusicMoment& moment) {
    // Assignments can change interval through FindVariable, so a new start restores it.
    // MusicLayer::Start runs the start assignments and comes last, so that they can override this
    // value.
    interval = initialInterval;
    nextVoiceTime = moment.time;
    nextSynchBeat = 0;
    MusicLayer::Start(moment);
}

bool MusicAleotoricLayer::IsDue(const MusicMoment& moment) const {
    // What falls due before the next update is played now, slightly early instead of late. With a
    // beatSynch of 4, the moments come at beats 0, 4, 8 and so on; a negative one gives none.
    if (beatSynch == 0) return moment.time + musicUpdateSpan >= nextVoiceTime;
    return beatSynch > 0 && moment.beatCount >= nextSynchBeat;
}

const MusicAleotoricLayer::Voice* MusicAleotoricLayer::ChooseVoice() {
    candidates.clear();
    for (const Voice& voice : voices) {
        // Both bounds are included, and a voice without conditions fits at any time.
        const bool fits = std::ranges::all_of(voice.conditions, [](const Condition& condition) {
            const float value = condition.expression.Evaluate();
            return value >= condition.low && value <= condition.high;
        });
        if (fits) candidates.push_back(&voice);
    }
    if (candidates.empty()) return nullptr;
    const Voice* chosen;
    // Candidates are distinct, so with two or more another voice turns up sooner or later. A lone
    // one may repeat.
    do {
        chosen = candidates[size_t(RandomInteger(0, int32_t(candidates.size()) - 1))];
    } while (chosen == lastVoice && candidates.size() > 1);
    return chosen;
}

void MusicAleotoricLayer::Update(const MusicMoment& moment) {
    MusicLayer::Update(moment);
    if (!IsDue(moment)) return;
    // The beat moves on even if no voice fits. Adding to the planned beat, not to beatCount, keeps
    // the moments on the grid.
    nextSynchBeat += beatSynch;
    const Voice* const voice = ChooseVoice();
    if (!voice) {
        // With no voice to give a gap, the conditions are tried again one update span later.
        nextVoiceTime += musicUpdateSpan;
        return;
    }
    RunAssignments(voice->updateAssignments);
    // Evaluated after the assignments, so the gap sees what they have just set.
    const float gap = voice->interval ? voice->interval->Evaluate() : interval;
    // It changes no level, but the random numbers that it may draw are missing elsewhere.
    if (voice->volume) voice->volume->Evaluate();
    if (voice->wave >= 0) {
        if (const MusicEffect* const used = voice->effect ? voice->effect : effect)
            PlayWithEffect(voice->wave, *used, moment);
        else
            Play(voice->wave, 1, 0, moment.volume);
    }
    // A rest counts as well, so it is not repeated while another voice fits.
    lastVoice = voice;
    // Counted from the planned time, so the timing of updates adds no drift: 10 and a gap of 0.5
    // give 10.5. The minimum keeps a zero or negative gap from holding the schedule in place.
    nextVoiceTime += std::max(musicUpdateSpan, double(gap));
}

void MusicAleotoricLayer::PlayWithEffect(int32_t wave, const MusicEffect& used, const MusicMoment& moment) {
    if (!theMusicSoundManager) return;
    double time = moment.time;
    // Delays add up: with 0.5 and 0.25 the second stage sounds 0.5 seconds after the first and the
    // third 0.75. The base class starts these later ones in its own updates.
    for (const MusicEffectStage& stage : used.stages) {
        const MusicEffectStage::Values drawn = stage.Draw(moment.beatLength);
        if (&stage == &used.stages.front())
            Play(wave, drawn.volume, drawn.pan, moment.volume);
        else
            PlayLater(wave, drawn.volume, drawn.pan, time);
        time += drawn.delay;
    }
}
