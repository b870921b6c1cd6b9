#pragma once

#include "creature/body/SkeletalCreature.h"
#include "tests/display/SpriteBytes.h"
#include "tests/script/CreatureWordTest.h"

// Creatures with a skeleton of small plain pictures: a torso and a head of 10 x 10, and limbs of 6 x 10 that hang
// straight down. Every part has two outfits.
class SkeletonTest : public CreatureWordTest {
  protected:
    SkeletonTest() {
        for (int part = 0; part < BodyPart::PartCount; ++part) {
            const std::string name = char('a' + part) + std::string("00a");
            const bool isThick = part <= BodyPart::TorsoPart;
            const size_t count = part == BodyPart::HeadPart ? 96 : isThick || part >= BodyPart::LeftEar ? 64 : 16;
            const SpriteImage picture =
                MakeCompressedImage(isThick ? 10 : 6, std::vector<uint16_t>(isThick ? 100 : 60, uint16_t(part + 1)));
            game.Write("Images/" + name + ".c16", MakeSpriteFile(3, std::vector(count, picture)));
            game.Write("Overlay Data/over_" + name + ".c16", MakeSpriteFile(3, std::vector<SpriteImage>(32, picture)));
            game.Write("Overlay Data/over1_" + name + ".c16", MakeSpriteFile(3, std::vector<SpriteImage>(16, picture)));
            // The head's neck, mouth, ears and top; the torso's neck, hips, shoulders and tail; a limb's two ends.
            WriteAttachments(name, part == BodyPart::HeadPart    ? "5 9 9 7 0 2 8 2 5 0 "
                                   : part == BodyPart::TorsoPart ? "5 0 3 9 7 9 2 2 8 2 0 8 "
                                                                 : "3 0 3 9 ");
        }
        ClearBodyPartFileCaches();
        DirectoryManager::ReadFromConfigurationFiles();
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

  private:
    void WriteAttachments(const std::string& name, const std::string& points) const {
        std::string all;
        for (int pose = 0; pose < 16; ++pose) all += points;
        game.Write("Body Data/" + name + ".att", all);
    }
};
