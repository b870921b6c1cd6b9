#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "agents/kinds/CompoundAgent.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/faculties/Faculty.h"

class CreatureMonitor;
class ExpressiveFaculty;

// An agent that lives: it has a genome, a brain, a chemistry and the other faculties. How its body looks and moves is
// up to the classes below.
class Creature : public CompoundAgent, public CreatureFacultyInterface {
  public:
    static constexpr int32_t DriveCount = 20;

    // For an archive to fill: without faculties.
    Creature();
    // Takes the genome out of the other agent's slot. Sex 0 is chosen at random. Throws when the genome cannot be read.
    // CompleteConstruction follows, once the object has its final class.
    Creature(int32_t family, const AgentHandle& geneAgent, int32_t geneSlot, int32_t sex, int32_t variant);
    ~Creature() override;

    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void MakeGarbage() override;
    void Update() override;
    void HandlePickup(const Message& message) override;
    void Speak(const std::string& text) override;
    AgentHandle GetAttention() const override { return GetItAgent(); }
    std::optional<MusicInfluence> GetMusicInfluence() const override;

    // Attaches the faculties and lets the genome shape them. What went wrong is left in constructionError.
    virtual void CompleteConstruction();
    // An observer of all faculties; it is closed when nobody has read it for a minute.
    void OpenMonitor();
    void CloseMonitor();
    static int32_t GetLiveCreatureCount() { return liveCreatureCount; }

    // --- For its faculties ---

    void SetItAgent(const AgentHandle& agent) override;
    AgentHandle GetItAgent() const override;
    void SetItIgnored(bool isIgnored) override { itIgnored = isIgnored; }
    bool IsItIgnored() const override { return itIgnored; }
    float GetDriveLevel(uint32_t drive) const override { return drive < drives.size() ? drives[drive] : -1; }
    std::string GetMoniker() const override;
    std::string GetShortMoniker() const override;
    const std::string& GetMotherMoniker() const override { return motherMoniker; }
    const std::string& GetFatherMoniker() const override { return fatherMoniker; }
    float* GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) override;
    float* GetInvalidLocusAddress() override { return &invalidLocus; }
    bool ReadFromGenome() override;
    Brain& GetBrain() const override;
    Biochemistry& GetBiochemistry() const override;
    LifeFaculty& GetLifeFaculty() const override;
    LinguisticFaculty& GetLinguisticFaculty() const override;
    SensoryFaculty& GetSensoryFaculty() const override;
    MotorFaculty& GetMotorFaculty() const override;
    ReproductiveFaculty& GetReproductiveFaculty() const override;
    MusicFaculty& GetMusicFaculty() const override;
    Faculty& GetFaculty(int32_t id) const { return *faculties[size_t(id)]; }
    OwnPoint GetSmellPoint() const override { return GetCentre(); }
    void StopAnimation() override {}
    void StopBeingLed() override {}
    bool PrepareForLifeStage(int32_t stage) override;
    void SetEyesOpen(int32_t) override {}
    void SetExpression(int32_t) override {}
    int32_t GetExpression() const override { return 0; }

    // --- The body, as far as it matters for any creature ---

    // Also true when there is no IT to reach, or when it does not matter.
    virtual bool CanReachIt();
    virtual bool IsTouchingIt();
    // One step towards IT, or along the smell of what the creature looks for, up or down. True while the script has to
    // wait.
    virtual bool Approach(bool up) = 0;
    virtual void MoveDownFoot(Vector2 place);
    virtual bool TestDownFoot(Vector2 place, bool force) const;
    virtual std::string GetFaceSpriteName() const = 0;
    // Builds the body of a creature that was copied, once the copy has a genome of its own.
    virtual void RebuildFromGenome() {}

    // The agents of a category have a new name. A creature whose noun for them is exactly the old one learns the new
    // one, perfectly; others, and those without a noun for the category, keep theirs.
    void LearnNewName(int32_t category, const std::string& oldName, const std::string& newName);

    // What goes wrong in a creature is told once, for it would come again in every tick. The creature lives on.
    void ReportError(const std::exception& error, const char* source);

    std::string motherMoniker;
    std::string fatherMoniker;
    bool tracked = false;  // the main camera follows it
    mutable AgentHandle itAgent;
    bool itIgnored = false;
    Vector2 itFootPoint;  // its own, as of the last update of the faculties; without IT, where the creature goes
    std::array<float, DriveCount> drives{};
    std::unique_ptr<CreatureMonitor> monitor;

  protected:
    // Halves of the saved form, and of the end: the skeletal creature has a record of its own in place of that of
    // compound agents.
    void WriteIdentity(QuillarksArchive& archive) const;
    void ReadIdentity(QuillarksArchive& archive);
    void WriteFaculties(QuillarksArchive& archive) const;
    void ReadFaculties(QuillarksArchive& archive);
    // Before the end. The faculties themselves stay as long as the object does: one of them may be at work.
    void ForgetOthers();
    // On the creature's own tick of each four.
    void UpdateFaculties();
    // The room property that leads to what the creature attends to; -1 for none.
    int32_t GetSoughtSmell() const;
    // Takes the creature's own smell out of its room with -1, and puts it back with 1: it must not follow itself.
    void ChangeOwnSmell(float factor) const;
    // The creature's own answer to the pointer that wants to pick it up.
    virtual void HandleCreaturePickup(const Message& /*message*/) {}

    std::array<std::unique_ptr<Faculty>, Faculty::Count> faculties;
    float constantLocus = 1;
    std::array<float, 32> floatingLoci{};
    float bodyLocus = 1;
    float roomLocus = 0;  // how strongly the room smells of its kind
    float invalidLocus = 0;
    uint32_t updatePhase = 0;
    bool hasReportedError = false;

  private:
    void AttachMonitor(CreatureMonitor* newMonitor);
    // Memories of other creatures are kept by name in a saved world, and find them again.
    void RelinkRememberedAgents();
    void LearnPointerName();

    static inline int32_t liveCreatureCount = 0;
    static inline uint32_t nextUpdatePhase = 0;
};
