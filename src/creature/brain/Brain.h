#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "creature/faculties/Faculty.h"

class BrainComponent;
class BrainMonitorSink;
class Instinct;
class Lobe;
class Tract;

// Lobes of neurons, joined by tracts of dendrites. Other faculties give their inputs to lobes by name, and read what
// the brain has made of them from the neurons that it has elected.
class Brain : public Faculty {
  public:
    static constexpr size_t MostInstincts = 255;

    // What the brain would do about a drive, found out while the creature dreams.
    struct StoredResponse {
        int32_t attention = -1;
        int32_t decision = -1;
        float strength = 0;
    };

    // The four characters of a lobe's name as genes hold them.
    static constexpr int32_t MakeToken(std::string_view name) {
        uint32_t token = 0;
        for (size_t i = 0; i < 4 && i < name.size(); ++i) token |= uint32_t(uint8_t(name[i])) << (8 * i);
        return int32_t(token);
    }

    Brain();
    ~Brain() override;

    const char* GetClassName() const override { return "Brain"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void ReadFromGenome(Genome& genome) override;
    void Update() override;
    float* GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) override;

    // Those of the creature, 256 of them, which its rules read in place. After it was made, and after it was read.
    void SetChemicals(float* concentrations);
    void SetMonitorSink(BrainMonitorSink* sink) { monitorSink = sink; }

    // One without neurons when there is no such lobe: nobody has to test for that.
    Lobe& GetLobe(int32_t token);
    Lobe& GetLobe(std::string_view name) { return GetLobe(MakeToken(name)); }
    // Nothing happens when there is no such neuron.
    void AddLobeInput(std::string_view lobe, int32_t neuron, float amount);
    // The neuron that stands for an action, -1 for none.
    static int32_t ActionScriptToNeuron(int32_t script);

    // While it dreams, each update replays an instinct, or finds out about a drive once there are none left.
    void SetDreaming(bool on);
    bool IsDreaming() const { return dreaming; }
    // Dropped when there are too many.
    void AddInstinct(std::unique_ptr<Instinct> instinct);

    const std::vector<Lobe*>& GetLobes() const { return lobes; }
    const std::vector<Tract*>& GetTracts() const { return tracts; }
    const std::vector<std::unique_ptr<Instinct>>& GetInstincts() const { return instincts; }
    const std::vector<StoredResponse>& GetStoredResponses() const { return storedResponses; }

  private:
    void RunComponents();
    void SetSignalChemical(int32_t chemical, float level);
    void ClearLobes();
    void ReplayInstinct();
    void TestDrive();

    std::vector<std::unique_ptr<BrainComponent>> components;  // all lobes and tracts, in the order of their updates
    std::vector<Lobe*> lobes;                                 // in the order in which they grew
    std::vector<Tract*> tracts;
    std::vector<std::unique_ptr<Instinct>> instincts;  // the last one is dreamt of first
    std::vector<StoredResponse> storedResponses;       // by drive
    bool dreaming = false;
    int32_t testedDrive = 0;
    float* chemicals = nullptr;
    int32_t dreamingChemical = 0;    // 1 while it dreams
    int32_t dreamStartChemical = 0;  // 1 for the one update that begins a dream
    BrainMonitorSink* monitorSink = nullptr;
};
