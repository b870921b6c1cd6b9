/*
 * Picks the face that fits a creature's drives best and opens or closes its eyes at random, more
 * often closed the more tired it is. Genes give each expression a weight and up to four drive
 * weights; every update scores all expressions against the current drive levels and moves the
 * creature one step towards the winner.
 */
#include "creature/faculties/ExpressiveFaculty.h"

#include <cmath>

#include "common/Dialect.h"
#include "common/Numbers.h"
#include "common/Random.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<ExpressiveFaculty> registration("ExpressiveFaculty");

constexpr uint32_t tirednessDrive = 7;
constexpr float neutralScore = 0.1f;  // of the first expression, at least

}  // namespace

bool ExpressiveFaculty::Write(QuillarksArchive& archive) const {
    Faculty::Write(archive);
    for (const Expression& expression : expressions) archive.Write(expression);
    return true;
}

bool ExpressiveFaculty::Read(QuillarksArchive& archive) {
    if (!Faculty::Read(archive)) return false;
    for (Expression& expression : expressions) archive.Read(expression);
    // Old archives of that dialect hold twice as many.
    if (archive.GetVersion() < Since::NoMossbrookForm && theDialect == Dialect::Mossbrook)
        for (int32_t i = 0; i < ExpressionCount; ++i) archive.Get<Expression>();
    return true;
}

void ExpressiveFaculty::ReadFromGenome(Genome& genome) {
    genome.Rewind();
    while (genome.FindGene(CreatureGene, ExpressionGene, CreatureGeneSubtypeCount)) {
        // A later gene for the same expression replaces the earlier one entirely, which is why the
        // drive weights are cleared first.
        Expression& expression = expressions[genome.ReadCodon(ExpressionCount)];
        genome.ReadByte();
        expression.weight = genome.ReadFloat();
        expression.driveWeights.fill(0);
        int32_t driveCount = 0;
        for (int32_t i = 0; i < 4; ++i) {
            const uint8_t drive = genome.ReadByte();
            const float amount = genome.ReadSignedFloat();
            // Skipped after both values are read, so the cursor stays in step with the gene.
            if (drive >= DriveCount) continue;
            expression.driveWeights[drive] = amount;
            ++driveCount;
        }
        // Makes expressions with many drives comparable to those with few: a weight of 1 over two
        // drives becomes 0.5.
        if (driveCount > 0) expression.weight /= float(driveCount);
    }
}

void ExpressiveFaculty::Update() {
    UpdateEyes();
    const int32_t chosen = ChooseExpression();
    const int32_t present = creature->GetExpression();
    // From one expression to another by way of the plain one.
    if (chosen != present) creature->SetExpression(present == 0 ? chosen : 0);
}

void ExpressiveFaculty::UpdateEyes() {
    const int32_t tiredness = RoundToInteger(creature->GetDriveLevel(tirednessDrive) * 16);
    const LifeFaculty::LifeState state = creature->GetLifeFaculty().GetLifeState();
    // Stays false in any state other than awake or zombie, so the eyes are closed then.
    bool areOpen = false;
    if (state == LifeFaculty::Awake || state == LifeFaculty::Zombie)
        areOpen = uint32_t(WrappingSubtract(18, tiredness)) * (NextRandom() >> 17) >= 32768;
    creature->SetEyesOpen(areOpen ? 1 : 0);
}

// A negative weight rewards a low drive: -0.5 at level 0.2 adds 0.5 * 0.8 = 0.4. Expression 0 sets
// the mark to beat, at least 0.1, so weak drives leave the face plain. Later ones must score
// strictly higher, so on a tie the lower number stays.
int32_t ExpressiveFaculty::ChooseExpression() const {
    int32_t chosen = 0;
    float highest = 0;
    for (int32_t number = 0; number < ExpressionCount; ++number) {
        const Expression& expression = expressions[size_t(number)];
        float score = 0;
        for (int32_t drive = 0; drive < DriveCount; ++drive) {
            const float weight = expression.driveWeights[size_t(drive)];
            const float level = creature->GetDriveLevel(uint32_t(drive));
            score += weight >= 0 ? weight * level : -weight * (1 - level);
        }
        score *= expression.weight;
        if (number == 0) highest = std::fmax(score, neutralScore);
        if (score > highest) {
            highest = score;
            chosen = number;
        }
    }
    return chosen;
}
