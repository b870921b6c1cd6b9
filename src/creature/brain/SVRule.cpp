/*
 * Runs the small programs by which lobes and tracts work. Entries come from genes, an archive or
 * SetValue, and Decode turns them into steps with their constants worked out, which Run then
 * follows. Run moves values between an accumulator and the records of its binding, changes those
 * records in place, and returns whether the neuron was marked. Any change to the entries must be
 * followed by Decode, or Run goes on with the old steps.
 */
#include "creature/brain/SVRule.h"

#include <cmath>

#include "common/Numbers.h"
#include "common/Random.h"
#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<SVRule> registration("SVRule");

constexpr int32_t opcodeCount = 69;
// Types 9 to 15 each need a constant in DecodeEntry, so this number and that table belong
// together.
constexpr int32_t operandTypeCount = 16;

// The kinds of operands from 0 to 8 are those of the genes; all later ones are constants.
enum Source : uint8_t {
    Accumulator = 0,
    FromInput = 1,
    FromDendrite = 2,
    FromNeuron = 3,
    FromSpare = 4,
    RandomDraw = 5,
    ChemicalByFirstId = 6,
    Chemical = 7,
    ChemicalBySecondId = 8,
    // Decoded steps know no later kind: DecodeEntry turns all types from 9 on into this one.
    Constant = 9,
};

// Names only for opcodes that are tested outside the switch in Run.
enum Opcode : uint8_t { End = 0, Pause = 30, Mark = 31, TestWinner = 42 };

// Those that write to their operand. They must be the same as the cases in Run that assign through
// place.
constexpr bool IsStore(int32_t opcode) {
    return opcode == 1 || opcode == 2 || opcode == 34 || opcode == 35 || opcode == 45;
}

// The others look at no operand, so decoding gives them an empty one.
constexpr bool HasOperand(int32_t opcode) {
    return opcode != End && opcode != Pause && opcode != Mark && opcode != TestWinner;
}

// Operands that are one of the eight states of a record, so their index must stay below 8.
constexpr bool IsRecord(int32_t operandType) {
    return operandType >= FromInput && operandType <= FromSpare;
}

// No number stays none.
float Clamp(float value, float low, float high) {
    return value > high ? high : value < low ? low : value;
}

float ClampState(float value) {
    return Clamp(value, -1, 1);
}

size_t ToStateIndex(float value) {
    // Keeps the lowest three bits, so every value hits one of eight states: 9 gives 1, and -1
    // gives 7.
    return uint32_t(RoundToInteger(value)) & 7;
}

uint8_t ToChemical(float value) {
    // The fraction is dropped and the number wraps at 256, so 200.9 gives 200 and 256 gives 0.
    return uint8_t(TruncateToInteger(value));
}

// Where a run goes on after a jump. Entries count from 1, and only later ones can be reached.
int32_t FindJumpTarget(float operand, int32_t present) {
    const float target = std::nearbyint(operand);
    // Written with a negation so that no number ends the run too, as does a target above the last
    // entry.
    if (!(target <= float(SVRule::EntryCount))) return SVRule::EntryCount;
    // Below this the conversion to an integer would be undefined. Otherwise the result is an index
    // from 0: operand 5 at index 1 gives 4, the fifth entry, while operand 1 at index 4 gives 5,
    // simply the next one.
    return target < -2147483648.0f ? SVRule::EntryCount : std::max(int32_t(target), present + 2) - 1;
}

}  // namespace

void ReinforcementDetails::Write(QuillarksArchive& archive) const {
    archive.Write(supported);
    archive.Write(threshold);
    archive.Write(rate);
    archive.Write(chemical);
}

void ReinforcementDetails::Read(QuillarksArchive& archive) {
    archive.Read(supported);
    archive.Read(threshold);
    archive.Read(rate);
    archive.Read(chemical);
}

bool SVRule::Write(QuillarksArchive& archive) const {
    // The steps are not saved, since Read works them out again.
    for (const Entry& entry : entries) archive.Write(entry);
    return true;
}

bool SVRule::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    for (Entry& entry : entries) {
        archive.Read(entry);
        // Run and DecodeEntry use these numbers as indices without a test of their own. Negative
        // ones become huge as unsigned and fail as well.
        archive.CheckRange(uint32_t(entry.opcode) < opcodeCount && uint32_t(entry.operandType) < operandTypeCount &&
                           uint32_t(entry.operandIndex) < (IsRecord(entry.operandType) ? 8u : 256u));
    }
    Decode();
    return true;
}

void SVRule::ReadFromGenome(Genome& genome) {
    for (Entry& entry : entries) {
        // Genes may mutate to anything, so values are folded into range rather than refused:
        // operand type 18 becomes 2, and index 13 of a record becomes 5.
        entry.opcode = genome.ReadCodon(opcodeCount);
        entry.operandType = genome.ReadByte() % operandTypeCount;
        entry.operandIndex = genome.ReadByte();
        if (IsRecord(entry.operandType)) entry.operandIndex %= 8;
        // Index 124 gives 0.5, and all from 248 to 255 give 1.
        entry.value = std::min(1.0f, float(entry.operandIndex) / 248.0f);
    }
    Decode();
}

// The number must be from 0 to 15. It shows only in entries of types 11 to 15, because the other
// operands do not depend on the value.
void SVRule::SetValue(int32_t number, float value) {
    entries[size_t(number)].value = value;
    Decode();
}

void SVRule::Decode() {
    stepCount = 0;
    for (int32_t i = 0; i < EntryCount; ++i) {
        const Step step = DecodeEntry(entries[size_t(i)]);
        // With effects at 0 and 2 and nothing but ends after them, three steps remain. An end
        // between effective steps is kept, and Run stops there.
        steps[size_t(i)] = step;
        // What stands behind the last step with an effect need not run.
        if (step.opcode != End && step.opcode != Pause) stepCount = i + 1;
    }
}

SVRule::Step SVRule::DecodeEntry(const Entry& entry) {
    const bool isRecord = IsRecord(entry.operandType);
    if (!HasOperand(entry.opcode)) return {uint8_t(entry.opcode), Constant, 0, 0};
    // A store needs a state to write to. Without one it becomes a pause rather than vanishing, so
    // that skips and jumps still count the entries right.
    if (IsStore(entry.opcode) && !isRecord) return {Pause, Constant, 0, 0};
    if (entry.operandType < Constant)
        return {uint8_t(entry.opcode), uint8_t(entry.operandType), uint8_t(entry.operandIndex), 0};
    // In the order of types 9 to 15. For index 124 the value is 0.5, and they are 0, 1, 0.5, -0.5,
    // 5, 0.05 and 124; the last gives whole numbers, as jumps and chemicals need them.
    const float constants[] = {
        0, 1, entry.value, -entry.value, entry.value * 10, entry.value / 10, std::nearbyint(entry.value * 248)};
    return {uint8_t(entry.opcode), Constant, 0, constants[entry.operandType - Constant]};
}

// Comparisons are written so that the next step runs when one side is no number.
bool SVRule::Run(const Binding& binding) const {
    float a = binding.accumulator;
    // Starts at 0 in each run, so blending does nothing until opcode 24 or 37 has set a rate.
    float tendRate = 0;
    bool isMarked = false;
    // These are the caller's records, so what was written stays, even when the run ends early.
    StateVariables& neuron = *binding.neuron;
    StateVariables& spare = *binding.spare;
    // May be null, and then the opcodes for learning have no effect.
    LearningSettings* const learning = binding.learning;

    for (int32_t i = 0; i < stepCount; ++i) {
        const Step& step = steps[size_t(i)];
        // A copy, so that operands without a place of their own can be filled in without touching
        // the step.
        float constant = step.constant;
        float* place = &constant;  // a store goes there
        switch (step.source) {
            case Accumulator:
                constant = a;
                break;
            case FromInput:
                place = &(*binding.input)[step.index];
                break;
            case FromDendrite:
                place = &(*binding.dendrite)[step.index];
                break;
            case FromNeuron:
                place = &neuron[step.index];
                break;
            case FromSpare:
                place = &spare[step.index];
                break;
            case RandomDraw:
                constant = RandomFloat(0, 1);
                break;
            case ChemicalByFirstId:
                // Wraps within the 256 chemicals: index 250 with number 10 reads chemical 4.
                constant = chemicals[(step.index + uint32_t(binding.firstId)) & 255];
                break;
            case Chemical:
                constant = chemicals[step.index];
                break;
            case ChemicalBySecondId:
                constant = chemicals[(step.index + uint32_t(binding.secondId)) & 255];
                break;
            default:
                break;
        }
        // Read before any store, so opcodes 34 and 35 work with the old value of the place they
        // write to.
        const float o = *place;

        switch (step.opcode) {
            case End:
                return isMarked;
            case 1:
                *place = 0;
                break;
            case 2:
                *place = ClampState(a);
                break;
            case 3:
                a = o;
                break;

            // The next step only if ...
            case 4:
                // Adding 1 to i skips a step, so each case tests for the opposite of its
                // condition. Opcode 6 wants a above o: with 0.3 against 0.5 the next step is
                // skipped. When one side is no number, the two tests for equality, 4 and 10, skip;
                // the others do not.
                i += !(a == o);
                break;
            case 5:
                i += a == o;
                break;
            case 6:
                i += a <= o;
                break;
            case 7:
                i += a >= o;
                break;
            case 8:
                i += a < o;
                break;
            case 9:
                i += a > o;
                break;
            case 10:
                i += !(o == 0);
                break;
            case 11:
                i += o == 0;
                break;
            case 12:
                i += o <= 0;
                break;
            case 13:
                i += o >= 0;
                break;
            case 14:
                i += o < 0;
                break;
            case 15:
                i += o > 0;
                break;

            case 16:
                a += o;
                break;
            case 17:
                a -= o;
                break;
            case 18:
            case 29:
                a = o - a;
                break;
            case 19:
                a *= o;
                break;
            case 20:
                // Division by 0 leaves the accumulator as it is.
                if (o != 0) a /= o;
                break;
            case 21:
                if (a != 0) a = o / a;
                break;
            case 22:
                if (o < a) a = o;
                break;
            case 23:
                if (o > a) a = o;
                break;
            case 24:
                tendRate = std::fabs(o);
                break;
            case 25:
                // Moves the accumulator towards the operand by the rate: from 0.2 towards 1 at
                // 0.25 gives 0.4.
                a = a * (1 - tendRate) + tendRate * o;
                break;
            case 26:
                a = -o;
                break;
            case 27:
                a = std::fabs(o);
                break;
            case 28:
                a = std::fabs(a - o);
                break;
            case Pause:
                break;
            case Mark:
                isMarked = true;
                break;
            case 32:
                a = Clamp(o, 0, 1);
                break;
            case 33:
                a = ClampState(o);
                break;
            case 34:
                *place = ClampState(o + a);
                break;
            // The same blend as opcode 25, but it goes to the operand's place and leaves the
            // accumulator alone.
            case 35:
                *place = ClampState(a * (1 - tendRate) + tendRate * o);
                break;

            // The neuron's level, and what flows into it.
            case 36:
                // A threshold: a level of 0.3 under an operand of 0.5 drops to 0.
                if (o > neuron[1]) neuron[1] = 0;
                break;
            case 37:
                // The same rate that opcode 24 sets, but with its sign.
                tendRate = o;
                break;
            case 38:
                neuron[1] = (1 - tendRate) * neuron[1] + tendRate * o;
                break;
            case 39:
                neuron[1] *= o;
                break;
            case 40:
                // The operand is the share of the old state that remains: at 0.9, with 1 flowing
                // into a state of 0, the result is 0.1.
                neuron[0] = (1 - o) * neuron[1] + o * neuron[0];
                break;
            case 41:
                neuron[0] += o * RandomFloat(0, 1);
                break;
            case TestWinner:
                // A tie goes to the later neuron. With 0.6 against 0.4 the former best loses its
                // state 2, this neuron gets 0.6 there, and the mark makes Lobe::Update elect it.
                // Clearing comes first, so the result also holds when both are one record.
                if (neuron[0] >= spare[0]) {
                    spare[2] = 0;
                    neuron[2] = neuron[0];
                    isMarked = true;
                }
                break;

            case 43:
                // Kept in the caller's settings for opcode 44, in this run or a later one.
                if (learning) learning->relaxRate = std::fabs(o);
                break;
            case 44:
                if (learning) {
                    StateVariables& weights = *binding.dendrite;
                    // Taken before either weight changes, since both steps need it. Weights of 1
                    // and 0.2 differ by -0.8; with a relax rate of 0.5 and an operand of 0.1 they
                    // become 0.6 and 0.28.
                    const float difference = weights[1] - weights[0];
                    weights[0] += difference * learning->relaxRate;
                    weights[1] -= difference * o;
                }
                break;
            // Stores the size of the accumulator, at most 1. No number becomes 1 here, whereas
            // ClampState would let it through.
            case 45:
                *place = std::fabs(a) < 1 ? std::fabs(a) : 1;
                break;

            // The end if ...
            case 46:
                // A mark set earlier in the run still counts.
                if (o == 0) return isMarked;
                break;
            case 47:
                if (o != 0) return isMarked;
                break;
            case 53:
                if (a < o) return isMarked;
                break;
            case 54:
                if (a > o) return isMarked;
                break;
            case 55:
                if (a <= o) return isMarked;
                break;
            case 56:
                if (a >= o) return isMarked;
                break;

            // On to another step if ...
            case 48:
                // One less, because the loop adds 1: operand 8 at index 2 goes on at index 7.
                // Jumps only lead forward, so a run always ends.
                if (a == 0) i = FindJumpTarget(o, i) - 1;
                break;
            case 49:
                if (a != 0) i = FindJumpTarget(o, i) - 1;
                break;
            case 52:
                i = FindJumpTarget(o, i) - 1;
                break;
            case 67:
                if (a < 0) i = FindJumpTarget(o, i) - 1;
                break;
            case 68:
                if (a > 0) i = FindJumpTarget(o, i) - 1;
                break;

            case 50:
                if (o != 0) {
                    // The quotient stays in the accumulator for later steps; an operand of 0
                    // changes nothing at all.
                    a /= o;
                    neuron[1] = ClampState(neuron[1] + a);
                }
                break;
            case 51:
                a *= o;
                neuron[1] = ClampState(neuron[1] + a);
                break;

            case 57:
                if (learning) learning->reward.threshold = ClampState(o);
                break;
            case 58:
                if (learning) learning->reward.rate = ClampState(o);
                break;
            case 59:
                if (learning) {
                    // Naming the chemical is what switches reward on; a threshold or a rate alone
                    // does not.
                    learning->reward.chemical = ToChemical(o);
                    learning->reward.supported = true;
                }
                break;
            case 60:
                if (learning) learning->punishment.threshold = ClampState(o);
                break;
            case 61:
                if (learning) learning->punishment.rate = ClampState(o);
                break;
            case 62:
                if (learning) {
                    // As for reward, this step alone switches punishment on.
                    learning->punishment.chemical = ToChemical(o);
                    learning->punishment.supported = true;
                }
                break;

            case 63:
                // State 4 is the go-between for states chosen by value: an operand of 6 copies
                // state 6 into it, and opcode 64 copies it back out to any state.
                neuron[4] = neuron[ToStateIndex(o)];
                break;
            case 64:
                neuron[ToStateIndex(o)] = neuron[4];
                break;
            case 65:
                // The same for the spare record, which in a lobe is the best neuron so far, so
                // opcodes 65 and 66 change that neuron.
                spare[4] = spare[ToStateIndex(o)];
                break;
            case 66:
                spare[ToStateIndex(o)] = spare[4];
                break;
            default:
                break;
        }
    }
    return isMarked;
}
