#pragma once

#include <sstream>

#include "agents/manager/AgentManager.h"
#include "persistence/QuillarksArchive.h"
#include "tests/agents/AgentTest.h"
#include "tests/display/SpriteBytes.h"
#include "world/map/Map.h"

// With a gallery "door" of six images: the n-th is 10 + n pixels wide and 4 high.
class KindTest : public AgentTest {
  protected:
    KindTest() {
        std::vector<SpriteImage> images;
        for (uint16_t i = 0; i < 6; ++i)
            images.push_back(MakePlainImage(uint16_t(10 + i), std::vector<uint16_t>(4u * (10u + i), uint16_t(i + 1))));
        game.Write("Images/door.s16", MakeSpriteFile(1, images));
        DirectoryManager::ReadFromConfigurationFiles();
    }
    // The copies are in no world that would end them: each one holds itself.
    ~KindTest() override {
        for (AgentHandle& copy : copies)
            if (copy.IsValid()) copy.AsAgent().MakeGarbage();
    }

    // Worlds of tests have none: its image is missing when they are made.
    AgentHandle MakePointer() {
        game.Write("Images/hand.s16", MakeSpriteFile(1, {MakePlainImage(8, std::vector<uint16_t>(64, 5))}));
        DirectoryManager::ReadFromConfigurationFiles();
        return GetAgentManager().CreatePointer();
    }

    // The whole map, 1000 wide and 400 high, in a metaroom that wraps. Gives the metaroom's number.
    static int32_t MakeWrappingRoom() {
        Map& map = theWorld->GetMap();
        map.Clear();
        int32_t metaRoom = -1, room = -1;
        EXPECT_TRUE(map.SetSize(20'000, 20'000));
        EXPECT_TRUE(map.AddMetaRoom(0, 0, 1000, 500, "", metaRoom));
        EXPECT_TRUE(map.AddRoom(metaRoom, 0, 1000, 0, 0, 400, 400, room));
        EXPECT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
        return metaRoom;
    }

    AgentHandle Copy(const Agent& original, int32_t version = QuillarksArchive::CurrentVersion) {
        std::stringstream stream;
        {
            QuillarksArchive archive(stream, version);
            archive.SetCloneMode(QuillarksArchive::CloneWithOthers);
            archive.WriteObject(&original);
            archive.Close();
        }
        QuillarksArchive archive(stream);
        archive.SetCloneMode(QuillarksArchive::CloneWithOthers);
        AgentHandle read;
        archive.Read(read);
        copies.push_back(read);
        return read;
    }

    // What a script with this target answers.
    static std::string Ask(const AgentHandle& target, const std::string& source) {
        event = [&target](ZELKMachine& machine) { machine.targ = target; };
        return RunThrough("testevent 0 " + source);
    }

    const AgentAppearance look = {"door", 5, 1, 100};

  private:
    std::vector<AgentHandle> copies;
};
