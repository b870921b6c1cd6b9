#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "persistence/PersistentObject.h"

// Turns text into short sounds, one for each letter by the letters around it.
class Voice : public PersistentObject {
  public:
    static constexpr int32_t SoundCount = 32;

    Voice() { delays.fill(1); }

    const char* GetClassName() const override { return "Voice"; }
    // In place, as part of its agent; the name is not stored.
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // From the tag of the catalogue; false when there is none, and nothing changes.
    bool Load(const std::string& tag);
    // The voice of creatures of a kind, or of the next one like it.
    bool FindCreatureVoice(int32_t genus, int32_t variant, int32_t sex, int32_t lifeStage);
    // Without regard to the variant; DefaultVoice when no other fits.
    bool SetCreatureVoice(int32_t genus, int32_t sex, int32_t lifeStage);
    bool IsLoaded() const { return !name.empty(); }
    const std::string& GetName() const { return name; }

    // Then NextSound gives the sounds until it answers false: the token of each, and when it starts.
    bool BeginSpeech(const std::string& newText);
    bool NextSound(uint32_t& token, int32_t& startTime);

  private:
    // Letters are numbers from 0 to 25, 26 is a gap.
    int32_t ChooseSound(int32_t before, int32_t here, int32_t after) const;

    // Which sounds may stand for a letter (a to z, then blank): by the letter before it, by itself, by the one after
    // it.
    std::array<std::array<uint32_t, 27>, 3> letterMasks{};
    std::array<uint32_t, SoundCount> sounds{};  // tokens; 0 is silence
    std::array<int32_t, SoundCount> delays;     // until the next sound, in updates of the sound manager
    std::string name;
    std::string text;
    int32_t position = 1;
    int32_t time = 0;
};
