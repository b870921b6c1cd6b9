/*
 * Tells the music whether a creature counts and how content it is, from its genus, a game variable
 * and its drives.
 */
#include "creature/faculties/MusicFaculty.h"

#include <array>

#include "agents/AgentFacultyInterface.h"
#include "common/Numbers.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/faculties/LifeFaculty.h"
#include "persistence/PersistentObjectFactory.h"
#include "world/World.h"

namespace {

const RegisterPersistent<MusicFaculty> registration("MusicFaculty");

// How much each drive weighs; two of them do not count, and one makes a creature merry.
constexpr std::array driveWeights = {1024, 256, 256, 256, 256, 256, 256, 0, 256, 256, 512, 0, 256, -1024};

}  // namespace

bool MusicFaculty::CountsAsTovi() const {
    const ZELKVar* const all = theWorld->gameVariables.Find("Marusko");
    return (all && all->IsInteger() && all->GetInteger() == 1) || agent->GetGenus() == 1;
}

float MusicFaculty::GetMood() const {
    if (creature->GetLifeFaculty().IsDead()) return 0;
    int32_t sum = 0;
    for (size_t drive = 0; drive < driveWeights.size(); ++drive)
        sum += TruncateToInteger(float(driveWeights[drive]) * creature->GetDriveLevel(uint32_t(drive)));
    // With each drive at 0 the mood is 1 - 1020/4845, about 0.79. The merry drive alone at 1
    // brings it to about 1, and the others at 1 without it to about 0.
    return 1 - float(sum + 1020) / 4845;
}
