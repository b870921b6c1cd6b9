#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <memory>
#include <sstream>

#include "common/Catalogue.h"
#include "common/Random.h"
#include "creature/AgentCategories.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/brain/Tract.h"
#include "creature/genome/Genome.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Process.h"

namespace {

enum Drive { Hungry = 1, Hot = 5, Tired = 6, Sleepy = 7, Lonely = 8, Afraid = 10, Bored = 11, Angry = 12, Loving = 13 };
enum Category { Meadling = 1, Berry = 2, SmallAnimal = 5, Toy = 6, Machine = 9, Water = 11 };
enum Action { Push = 1, Flee = 5, Rest = 9, Eat = 12, Hit = 13 };
constexpr int32_t rewardChemical = 210;
constexpr int32_t blameChemical = 211;

// The brain that the genes of the sample game make, on the day on which the creature hatches.
class MeadlingMind : public testing::Test {
  protected:
    MeadlingMind() {
        const auto game = std::filesystem::path(platform::GetProgramPath()).parent_path() / "games/meadow";
        theCatalogue.Clear();
        theCatalogue.AddDir((game / "Catalogue").string(), "en");
        theAgentCategories.Read(theCatalogue);
        SeedRandom(7777);
        Genome genome((game / "Genetics/meadling.gen").string(), Genome::Male, 0, 0, "meadling");
        brain = std::make_unique<Brain>();
        brain->SetChemicals(chemicals.data());
        brain->ReadFromGenome(genome);
        // It learns its instincts while it dreams, and then finds out what it would do about each drive.
        brain->SetDreaming(true);
        for (int update = 0; update < 300 && brain->IsDreaming(); ++update) brain->Update();
    }

    // With a toy, a machine and a berry in sight.
    void Update(int32_t drive, int32_t times = 1) {
        for (; times > 0; --times) {
            brain->AddLobeInput("driv", drive, 0.8f);
            for (const int32_t category : {Toy, Machine, Berry}) brain->AddLobeInput("visn", category, 0.08f);
            brain->Update();
        }
    }
    // The user has it push the machine, and lets it feel what comes of it.
    void Teach(int32_t drive, float change, int32_t signal, float level) {
        brain->AddLobeInput("noun", Machine, 0.9f);
        brain->AddLobeInput("verb", Push, 0.9f);
        Update(Bored, 3);
        chemicals[size_t(signal)] = level;
        brain->AddLobeInput("resp", drive, change);
        Update(Bored);
        chemicals[size_t(signal)] = 0;
        Update(Bored, 12);
    }
    bool Does(int32_t action, int32_t category) {
        return brain->GetLobe("decn").GetSpareIndex() == action && brain->GetLobe("attn").GetSpareIndex() == category;
    }

    std::array<float, 256> chemicals{};
    std::unique_ptr<Brain> brain;
};

}  // namespace

TEST_F(MeadlingMind, KnowsWhatHelps) {
    ASSERT_FALSE(brain->IsDreaming());
    EXPECT_TRUE(brain->GetInstincts().empty());
    const struct {
        Drive drive;
        Action action;
        int32_t category;  // -1 for actions without a thing
    } cases[] = {{Hungry, Eat, Berry},     {Bored, Push, Toy}, {Afraid, Flee, SmallAnimal}, {Angry, Hit, Meadling},
                 {Loving, Push, Meadling}, {Sleepy, Rest, -1}, {Tired, Rest, -1},           {Hot, Push, Water}};
    for (const auto& [drive, action, category] : cases) {
        const Brain::StoredResponse& response = brain->GetStoredResponses().at(drive);
        EXPECT_EQ(response.decision, action) << drive;
        EXPECT_TRUE(category < 0 || response.attention == category) << drive;
    }
}

TEST_F(MeadlingMind, LearnsFromPraiseAndBlame) {
    Update(Bored, 20);
    EXPECT_TRUE(Does(Push, Toy));
    for (int lesson = 0; lesson < 5; ++lesson) Teach(Bored, -0.4f, rewardChemical, 0.15f);
    Update(Bored, 20);
    EXPECT_TRUE(Does(Push, Machine));
    for (int lesson = 0; lesson < 6; ++lesson) Teach(0, 0.25f, blameChemical, 0.45f);
    Update(Bored, 20);
    EXPECT_FALSE(Does(Push, Machine));
    // What it knows of other things stays.
    Update(Hungry, 20);
    EXPECT_TRUE(Does(Eat, Berry));
}

// From a stranger: what is no number would spread from rule to rule, and the creature would never decide anything
// again.
TEST_F(MeadlingMind, GetsOverWhatIsNoNumber) {
    const float none = std::nanf("");
    for (Lobe* const lobe : brain->GetLobes()) {
        for (Neuron& neuron : lobe->neurons) neuron.states.fill(none);
        std::ranges::fill(lobe->inputs, none);
    }
    for (Tract* const tract : brain->GetTracts()) tract->dendrites.front().weights.fill(none);
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    ASSERT_TRUE(brain->Write(writer));
    writer.Close();
    QuillarksArchive reader(stream);
    brain = std::make_unique<Brain>();
    ASSERT_TRUE(brain->Read(reader));
    brain->SetChemicals(chemicals.data());
    Update(Hungry, 20);
    EXPECT_TRUE(Does(Eat, Berry));
    Update(Bored, 20);
    EXPECT_TRUE(Does(Push, Toy));
}
