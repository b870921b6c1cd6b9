/*
 * Gives tests a small world and grown creatures that stand in it. The constructor writes the body
 * files, drops cached ones and builds the map, which has to happen before MakeSkeleton is called.
 */
#pragma once

#include "creature/body/SkeletalCreature.h"
#include "tests/creature/SkeletonFiles.h"
#include "tests/script/CreatureWordTest.h"

// Creatures with a skeleton of small plain pictures.
class SkeletonTest : public CreatureWordTest {
  protected:
    SkeletonTest() {
        WriteSkeletonFiles([this](const std::string& name, const std::string& bytes) { game.Write(name, bytes); });
        ClearBodyPartFileCaches();
        DirectoryManager::ReadFromConfigurationFiles();
        // The three outputs are the new meta room 0 and the rooms 0 and 1. The rooms meet at x =
        // 500 and have their floor at 400, 10 below where MakeSkeleton lets go of the foot.
        EXPECT_EQ(RunThrough("mapk mapd 4000 2000 outv addm 0 0 1000 500 \"\" outv addr 0 0 500 0 0 400 400 "
                             "outv addr 0 500 1000 0 0 400 400"),
                  "001");
    }
    ~SkeletonTest() override { ClearBodyPartFileCaches(); }

    // Stands on the floor at 500.
    SkeletalCreature& MakeSkeleton(const std::vector<TestGene>& genes = {}) {
        game.Write("Genetics/skeleton.gen", MakeGenomeFile(genes));
        Agent& mother = AddAgent({2, 7, 1});
        mother.GetGenomeSlots().Set(1, "skeleton");
        const AgentHandle held = GetAgentManager().CreateCreature(4, mother.GetSelfHandle(), 1, 1, 1);
        SkeletalCreature& creature = held.AsSkeletalCreature();
        // Genes are expressed in steps; the limit makes a creature that does not finish fail the
        // check below instead of hanging.
        for (int step = 0; step < 100 && !creature.IsGrown(); ++step) EXPECT_TRUE(creature.ExpressOwnSkeletalGenes());
        EXPECT_TRUE(creature.IsGrown());
        GetAgentManager().RegisterCreature(held);
        creature.MoveDownFoot({500, 390});
        creature.unplaced = false;
        creature.attributes = Agent::SufferCollisions | Agent::SufferPhysics;
        for (int tick = 0; tick < 100 && !creature.IsResting(); ++tick) Update(creature);
        EXPECT_TRUE(creature.IsResting());
        EXPECT_TRUE(creature.TestCurrentPosition(false));
        return creature;
    }
};
