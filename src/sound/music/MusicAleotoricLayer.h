#pragma once

#include <optional>

#include "sound/music/MusicLayer.h"

struct MusicEffect;

// Makes music out of chance: at each of its moments it plays one of those voices whose conditions hold, and not the
// same one twice in a row if it can help it.
class MusicAleotoricLayer : public MusicLayer {
  public:
    float* FindVariable(std::string_view variableName, bool isToBeSet) override;
    bool ReadItem(MusicParser& parser, std::string_view item) override;

    void Start(const MusicMoment& moment) override;
    void Update(const MusicMoment& moment) override;

  private:
    struct Condition {
        MusicExpression expression;
        float low;
        float high;
    };
    struct Voice {
        int32_t wave = -1;  // none: a rest
        const MusicEffect* effect = nullptr;
        std::optional<MusicExpression> interval;
        std::optional<MusicExpression> volume;
        std::vector<Condition> conditions;
        MusicAssignments updateAssignments;
    };

    static Voice ReadVoice(MusicParser& parser);
    bool IsDue(const MusicMoment& moment) const;
    // Null when no condition holds.
    const Voice* ChooseVoice();
    void PlayWithEffect(int32_t wave, const MusicEffect& effect, const MusicMoment& moment);

    std::vector<Voice> voices;
    std::vector<const Voice*> candidates;  // as many as there is room for: updates allocate nothing
    const Voice* lastVoice = nullptr;
    const MusicEffect* effect = nullptr;  // of all voices that have none

    float interval = 1;  // in seconds, after a voice that says nothing else
    float initialInterval = 1;
    double nextVoiceTime = 0;
    // Above 0, the moments follow the beats of the track instead: one in so many.
    float beatSynch = 0;
    float nextSynchBeat = 0;
};
