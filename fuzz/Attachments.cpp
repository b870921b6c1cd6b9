#include "creature/body/Attachments.h"

#include <cstdlib>

#include "fuzz/CreatureWorld.h"
#include "fuzz/Fuzzer.h"

// The places where the parts of a body are joined. A creature must be able to live with any.

namespace {

std::vector<std::string> MakeSeeds() {
    std::vector<std::string> seeds;
    for (const std::string points :
         {"5 9 9 7 0 2 8 2 5 0\n", "5 0 3 9 7 9 2 2 8 2 0 8\n", "3 0 3 9\n", "255 0 0 255\n"}) {
        std::string& seed = seeds.emplace_back();
        for (int pose = 0; pose < 16; ++pose) seed += points;
    }
    return seeds;
}

void Run(const std::string& input) {
    PrepareCreatureWorld();
    static const AgentHandle creature = MakeSkeleton();
    for (int part = 0; part < BodyPart::PartCount; ++part)
        WriteGameFile("Body Data/" + std::string(1, char('a' + part)) + "00a.att", input);
    if (!creature.AsSkeletalCreature().RebuildBody()) std::abort();
    PlaceCreature(creature);
    LetLive(creature);
}

const FuzzTarget target("attachments", MakeSeeds, Run);

}  // namespace
