/*
 * Runs short rules of the brain and compares what they leave in the state variables with worked
 * results. Run packs the steps into a gene file, reads the rule from it and binds it to the arrays
 * of the fixture; Get adds a step that brings the accumulator out. The arrays keep their contents
 * between runs, so within a test later results can rest on earlier ones.
 */
#include "creature/brain/SVRule.h"

#include <gtest/gtest.h>
#include <cmath>

#include <sstream>

#include "common/Random.h"
#include "creature/genome/Genome.h"
#include "persistence/QuillarksArchive.h"
#include "tests/common/RandomDraws.h"
#include "tests/creature/GenomeText.h"
#include "tests/Support.h"

namespace {

// A step as three numbers of a gene: what it does, with what kind of operand, and which.
struct Step {
    int opcode;
    int type = 0;
    int index = 0;
};

// The position of a name is the byte that goes into the gene, from Accumulator as 0 to WholeNumber
// as 15, so the order must not change.
enum Operand {
    Accumulator,
    Input,
    Dendrite,
    Own,
    Spare,
    Random,
    FirstChemical,
    Chemical,
    SecondChemical,
    Zero,
    One,
    Value,
    NegativeValue,
    TenfoldValue,
    TenthOfValue,
    WholeNumber
};

class BrainRuleTest : public testing::Test {
  protected:
    bool Run(const std::vector<Step>& steps, float accumulator = 0) {
        std::string genes;
        for (const Step& step : steps) genes += {char(step.opcode), char(step.type), char(step.index)};
        // A rule has 16 entries of three bytes. The unused ones become zeros, and opcode 0 ends
        // the rule.
        genes.resize(48);
        const std::string path = folder.Write("rule.gen", MakeGenomeFile(std::vector<TestGene>{{0, 1, 0, genes}}));
        Genome genome(path, 1, 0, 1, "rule");
        EXPECT_TRUE(genome.FindGene(BrainGene, 1, BrainGeneSubtypeCount));
        rule.ReadFromGenome(genome);
        rule.SetChemicals(chemicals.data());
        SVRule::Binding binding;
        binding.input = &input;
        binding.dendrite = &dendrite;
        binding.neuron = &neuron;
        binding.spare = &spare;
        // The ids are added to the index of a chemical: 10 becomes 13 for the first and 15 for the
        // second.
        binding.firstId = 3;
        binding.secondId = 5;
        binding.learning = &learning;
        binding.accumulator = accumulator;
        return rule.Run(binding);
    }
    // What the steps leave in the accumulator.
    float Get(std::vector<Step> steps, float accumulator = 0) {
        // Opcode 2 stores the accumulator in neuron[7]. A rule that ends before this step makes
        // Get return what was there before.
        steps.push_back({2, Own, 7});
        Run(steps, accumulator);
        return neuron[7];
    }

    TestFolder folder;
    SVRule rule;
    std::array<float, 256> chemicals{};
    StateVariables input{}, dendrite{}, neuron{}, spare{};
    LearningSettings learning;
};

TEST_F(BrainRuleTest, OperandsReachTheirPlaces) {
    input[2] = 0.1f;
    dendrite[3] = 0.2f;
    neuron[4] = 0.3f;
    spare[5] = 0.4f;
    chemicals[13] = 0.5f;
    chemicals[10] = 0.6f;
    chemicals[15] = 0.7f;
    const struct {
        Operand type;
        int index;
        float value;
    } cases[] = {{Input, 2, 0.1f},
                 {Dendrite, 3, 0.2f},
                 {Own, 4, 0.3f},
                 {Spare, 13, 0.4f},
                 {FirstChemical, 10, 0.5f},
                 {Chemical, 10, 0.6f},
                 {SecondChemical, 10, 0.7f},
                 {Zero, 1, 0},
                 {One, 1, 1},
                 {Value, 124, 0.5f},
                 {NegativeValue, 124, -0.5f},
                 {TenthOfValue, 124, 0.05f}};
    // Opcode 3 loads the operand into the accumulator. Index 13 wraps round to spare[5], and a
    // value byte is divided by 248, so 124 gives 0.5 and a tenth of it 0.05.
    for (const auto& [type, index, value] : cases) EXPECT_FLOAT_EQ(Get({{3, type, index}}), value) << type;
    // Gene bytes beyond the last opcode and the last kind count from the start again.
    neuron[7] = 0.25f;
    // Kind 20 is 4 past the sixteen kinds and so means Spare; neuron[7] must stay as it is.
    Run({{69, 20, 9}});
    EXPECT_EQ(neuron[7], 0.25f);
}

TEST_F(BrainRuleTest, Calculates) {
    const struct {
        std::vector<Step> steps;
        float start;
        float result;
    } cases[] = {
        {{{16, Value, 62}}, 0.5f, 0.75f},    {{{17, Value, 62}}, 0.5f, 0.25f}, {{{18, One}}, 0.25f, 0.75f},
        {{{19, Value, 62}}, 0.5f, 0.125f},   {{{20, Zero}}, 0.5f, 0.5f},       {{{21, Value, 62}}, 0.5f, 0.5f},
        {{{22, Value, 62}}, 0.5f, 0.25f},    {{{23, Value, 62}}, 0.5f, 0.5f},  {{{24, Value, 62}, {25, One}}, 0, 0.25f},
        {{{28, One}}, 0.25f, 0.75f},         {{{3, TenfoldValue, 248}}, 0, 1},  // a state never leaves -1 to 1
        {{{33, NegativeValue, 248}}, 0, -1},
    };
    // Opcode 20 divides, and by zero it leaves the 0.5 alone. Opcode 24 sets a rate of 62 / 248 =
    // 0.25, with which 25 moves the accumulator from 0 towards 1.
    for (const auto& test : cases) EXPECT_FLOAT_EQ(Get(test.steps, test.start), test.result) << test.steps[0].opcode;
}

TEST_F(BrainRuleTest, SkipsJumpsAndStops) {
    // The next step runs only if the condition holds.
    EXPECT_EQ(Get({{6, Zero}, {3, One}}, 0.5f), 1);
    EXPECT_EQ(Get({{7, Zero}, {3, One}}, 0.5f), 0.5f);
    // Nobody knows how a number and no number compare: most conditions let the next step run.
    EXPECT_EQ(Get({{6, Zero}, {3, One}}, std::nanf("")), 1);
    // Opcode 4 is different: it skips the load of 1, so the accumulator is still no number.
    EXPECT_TRUE(std::isnan(Get({{4, Zero}, {3, One}}, std::nanf(""))));
    // Entries count from 1. A jump goes forward only.
    EXPECT_EQ(Get({{52, WholeNumber, 3}, {3, One}, {16, Value, 62}}, 0.5f), 0.75f);
    // Entry 1 lies behind, so the jump is ignored and the next step adds 0.25.
    EXPECT_EQ(Get({{52, WholeNumber, 1}, {16, Value, 62}}, 0.5f), 0.75f);
    neuron[0] = -2147483648.0f;  // the smallest number that names an entry
    EXPECT_EQ(Get({{52, Own, 0}, {16, Value, 62}}, 0.5f), 0.75f);
    neuron[7] = 0.1f;
    // There is no entry 17, so the rule ends before it can store anything.
    Run({{52, WholeNumber, 17}, {2, Own, 7}}, 0.5f);
    EXPECT_EQ(neuron[7], 0.1f);
    Run({{54, Zero}, {2, Own, 7}}, 0.5f);
    EXPECT_EQ(neuron[7], 0.1f);
}

TEST_F(BrainRuleTest, ElectsTheWinnerAndLearns) {
    neuron[0] = spare[0] = 0.5f;
    spare[2] = 0.4f;
    // A tie is enough to win: 0.5 against 0.5 clears the output of the former winner and copies
    // the neuron's own state to its output.
    EXPECT_TRUE(Run({{42}}));
    EXPECT_EQ(spare[2], 0);
    EXPECT_EQ(neuron[2], 0.5f);
    neuron[0] = 0.4f;
    EXPECT_FALSE(Run({{42}}));

    dendrite[1] = 1;
    // Both weights move from their values before the step: 0 goes half the way to 1, and 1 goes a
    // quarter of the way to 0. Taking the new 0.5 for the second would give 0.875.
    Run({{43, Value, 124}, {44, Value, 62}});
    EXPECT_EQ(dendrite[0], 0.5f);
    EXPECT_EQ(dendrite[1], 0.75f);
    Run({{59, WholeNumber, 204}, {57, Value, 62}, {58, Value, 124}});
    EXPECT_TRUE(learning.reward.supported);
    EXPECT_EQ(learning.reward.chemical, 204);
    EXPECT_EQ(learning.reward.threshold, 0.25f);
    // Setting up the reward must not switch on the punishment.
    EXPECT_FALSE(learning.punishment.supported);
}

TEST_F(BrainRuleTest, DrawsOneNumberForEachRandomOperand) {
    SeedRandom(1);
    Run({{0, Random}, {3, Random}});
    // Opcode 0 ends the rule before its operand is looked at, so nothing is drawn.
    EXPECT_EQ(CountDrawsSince(1), 0);
    SeedRandom(1);
    Run({{3, Random}, {16, Random}, {2, Random}});
    // Loading and adding draw one number each; storing into a random operand draws none.
    EXPECT_EQ(CountDrawsSince(1), 2);
}

TEST_F(BrainRuleTest, RefusesStoredStepsThatDoNotExist) {
    Run({{3, One}, {2, Own, 7}});
    const auto copy = [](const std::string& change) {
        std::stringstream stream;
        QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
        const SVRule empty;
        empty.Write(writer);
        writer.WriteString(change);
        writer.Close();
        QuillarksArchive reader(stream);
        SVRule read;
        return read.Read(reader);
    };
    EXPECT_TRUE(copy(""));
    std::stringstream stream;
    {
        QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
        // Sixteen is one past the last kind of operand. A gene byte would wrap round, but a stored
        // number is refused.
        for (const int32_t number : {3, 16, 0, 0}) writer.Write(number);
        writer.Close();
    }
    QuillarksArchive reader(stream);
    SVRule damaged;
    EXPECT_THROW(damaged.Read(reader), QuillarksArchive::Exception);
}

}  // namespace
