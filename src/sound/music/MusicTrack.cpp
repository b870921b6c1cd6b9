/*
 * Plays one track: Start sets the fade, the beat and the layers going, and Update then runs the
 * assignments that are due, counts the beat, works out the level and hands it all to the layers.
 * The state goes from FadingIn or Playing to FadingOut and Stopped, where Update does nothing
 * until the next Start. Fades and beats are kept as points in time, so all calls must use the same
 * clock.
 */
#include "sound/music/MusicTrack.h"

#include "sound/music/MusicLayer.h"
#include "sound/music/MusicParser.h"

MusicTrack::MusicTrack() = default;
MusicTrack::~MusicTrack() = default;

float* MusicTrack::FindVariable(std::string_view variableName, bool isToBeSet) {
    if (variableName == "Volume") return &volume;
    if (variableName == "BeatLength") return &beatLength;
    if (!isToBeSet) {
        if (variableName == "BarCount") return &barCount;
        if (variableName == "BarLength") return &barLength;
        if (variableName == "CurrentBeat") return &currentBeat;
    }
    return MusicUpdatable::FindVariable(variableName, isToBeSet);
}

bool MusicTrack::ReadItem(MusicParser& parser, std::string_view item) {
    if (item == "Volume") {
        // Start goes back to the second copy, since assignments may have changed the first.
        volume = initialVolume = parser.TakeNumberItem();
    } else if (item == "BeatLength") {
        beatLength = initialBeatLength = parser.TakeNumberItem();
    } else if (item == "BarLength") {
        barLength = parser.TakeNumberItem();
    } else if (item == "FadeIn") {
        fadeIn = parser.TakeNumberItem();
        // So short that it is not heard, but no jump.
        if (fadeIn == 0) fadeIn = 0.1f;
    } else if (item == "FadeOut") {
        fadeOut = parser.TakeNumberItem();
    } else {
        return parser.ReadCommonItem(*this, item);
    }
    return true;
}

MusicLayer* MusicTrack::FindLayer(std::string_view layerName) const {
    for (const auto& layer : layers)
        if (IsSameMusicName(layer->name, layerName)) return layer.get();
    return nullptr;
}

void MusicTrack::Start(double time) {
    volume = initialVolume;
    beatLength = initialBeatLength;
    // After the values of the file, so that the assignments win over them, and before nextBeat,
    // which needs the beat length that they may set.
    RunStartAssignments(time);
    state = fadeIn > 0 ? State::FadingIn : State::Playing;
    fadeLength = fadeIn;
    fadeEnd = time + fadeIn;
    beatCount = barCount = currentBeat = 0;
    nextBeat = time + beatLength;
    for (const auto& layer : layers) layer->Start({.time = time});
}

void MusicTrack::Update(float moreVolume, double time) {
    if (state == State::Stopped) return;
    RunUpdateAssignments(time);
    CountBeat(time);

    double level = moreVolume * volume;
    if (state == State::FadingOut) {
        if (time >= fadeEnd) {
            Stop();
            return;
        }
        // With 1 second left of 4, a quarter of the level. Both fades begin only with a length
        // above 0, so the division holds.
        level *= (fadeEnd - time) / fadeLength;
    } else if (state == State::FadingIn) {
        if (time >= fadeEnd)
            state = State::Playing;
        else
            level *= 1 - (fadeEnd - time) / fadeLength;
    }
    for (const auto& layer : layers) layer->Update({float(level), time, beatLength, beatCount});
}

// One an update at most: after a pause the beat catches up.
void MusicTrack::CountBeat(double time) {
    // Counts a beat up to one musicUpdateSpan early. Without a positive beat length there is no
    // beat.
    if (!(beatLength > 0 && time + musicUpdateSpan > nextBeat)) return;
    nextBeat += beatLength;
    ++beatCount;
    if (!(barLength > 0)) return;
    // With a bar length of 4, currentBeat goes 1, 2, 3, 0, and the 0 begins the next bar.
    if (++currentBeat >= barLength) {
        currentBeat = 0;
        ++barCount;
    }
}

void MusicTrack::FadeOutWithin(float seconds, double time) {
    if (state == State::FadingOut || state == State::Stopped) return;
    if (!(seconds > 0)) {
        Stop();
        return;
    }
    // From the volume that it has reached.
    const double reached = state == State::FadingIn ? 1 - (fadeEnd - time) / fadeLength : 1;
    // Halfway through fading in, with 4 seconds given, the end is 2 seconds away and the level
    // begins at 2 / 4, just where it was.
    fadeEnd = time + seconds * reached;
    fadeLength = seconds;
    state = State::FadingOut;
}

void MusicTrack::Stop() {
    for (const auto& layer : layers) layer->Stop();
    state = State::Stopped;
}
