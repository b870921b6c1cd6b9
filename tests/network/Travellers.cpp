/*
 * Sends creatures and packages out of a running game with script commands, and lets them come back
 * as files from another user. On a round trip, GoOnline logs in, a command puts a file into the
 * outbox, and SendBack plays the server until the same data lies in the inbox, where scripts can
 * import it. The other tests check what must stay at home, how a file's name decides whether it
 * came by the network, and what becomes of a file left half finished. They share the module's
 * folders, the pray manager's list of files and the creatures' histories.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "common/Catalogue.h"
#include "common/pray/PrayManager.h"
#include "platform/Files.h"
#include "platform/Process.h"
#include "tests/creature/CreatureTest.h"
#include "tests/network/RunningModule.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// What goes to other users by files.
class Travellers : public CreatureTest {
  protected:
    Travellers() {
        GetPrayManager().SetFileExtensions({"creature", "warp"});
        const auto games = std::filesystem::path(platform::GetProgramPath()).parent_path() / "games/meadow/Genetics";
        // The target is relative, so the game's folder has to be the current directory by now.
        // AddCreature needs the genome there.
        std::filesystem::copy(games / "meadling.gen", "Genetics");
    }
    ~Travellers() override {
        // The pray manager outlives the test. The directories go first, so that the refresh does
        // not find this game's files again.
        GetPrayManager().resourceDirectories.clear();
        GetPrayManager().Refresh();
    }
    void GoOnline() {
        network.SetUser("Alice", "secret");
        network.manager.client.Connect(server.GetLogin());
        server.Welcome(network.manager.client);
        // The test logs in through the manager's client and sets the module's id itself. The
        // server's reply gives 12345 and 2, hence the \"12345+2\" in the history below.
        network.userId = FormatUserId(network.manager.client.GetUserId());
    }
    // The next file that the server gets comes back as one of Bob's.
    void SendBack() {
        // The 8 bytes of body name the addressee. Cutting 24 bytes off the data leaves the
        // envelope and the file, and WriteUserMessage puts a new front with Bob's id before them.
        const std::string data = server.ReadMessage(8).data.substr(24);
        // The file stays in the outbox until the question behind it is answered. Without this
        // reply the wait below would run out.
        server.WriteMessage(MessageType::AskOnline, "", server.ReadMessage().header.transactionId);
        EXPECT_TRUE(WaitUntil([&] {
            network.manager.SendOutbox();
            return CountFiles(network.manager.warpOutDirectory) == 0;
        }));
        server.WriteUserMessage({6, 0}, data);
        EXPECT_TRUE(WaitUntil([&] {
            network.manager.PumpIncoming();
            return CountFiles(network.manager.warpInDirectory) == 1;
        }));
        GetPrayManager().Refresh();
    }
    // Files with other endings, such as .tmp, do not count. The directory has to exist, since the
    // result is used unchecked.
    static size_t CountFiles(const std::string& directory) {
        return platform::ListDirectory(directory, "*.warp")->size();
    }

    // The two references below are bound to this member, so it has to be declared before them.
    RunningModule module{game};
    TestServer& server = module.server;
    NetworkImplementation& network = module.network;
};

}  // namespace

TEST_F(Travellers, LeaveOneWorldAndArriveInAnother) {
    AgentHandle creature = AddCreature(Genome::Female, "meadling");
    const std::string moniker = GetMoniker(creature);
    EXPECT_EQ(Ask(creature, "outv net: expo \"WARP\" \"nobody\""), "[\"nobody\" is no user]");
    EXPECT_EQ(RunThrough("outv net: expo \"WARP\" \"6+0\""), Fail(RunError::NoTarget));
    // Nobody knows yet who sends it.
    const size_t eventCount = GetEvents(moniker).size();
    // Before the first login the command gives 2, and neither the creature nor its history
    // changes.
    EXPECT_EQ(Ask(creature, "outv net: expo \"WARP\" \"6+0\""), "2");
    EXPECT_EQ(GetEvents(moniker).size(), eventCount);
    EXPECT_FALSE(GetHistory(moniker).warpVeteran);

    GoOnline();
    EXPECT_EQ(Ask(creature, "outv net: expo \"WARP\" \"6+0\""), "0");
    EXPECT_FALSE(creature.IsValid());
    EXPECT_EQ(GetEvents(moniker).back(), LifeEvent::WarpedOut);
    // The event holds the sender's own id, not the addressee's 6+0.
    EXPECT_EQ(GetHistory(moniker).events.back().networkUser, "12345+2");
    SendBack();
    const std::string resource = "\"" + moniker + ".WARP\"";
    EXPECT_EQ(RunThrough("outs net: from " + resource + " outs net: from \"unknown\""), "6+0");
    // The old handle ended with the departure. The event that the import names runs with the new
    // creature as its target, and gives a fresh handle.
    event = [&](ZELKMachine& machine) { creature = machine.targ; };
    EXPECT_EQ(RunThrough("outv pray impo " + resource + " 1 0 testevent 0"), "0");
    ASSERT_TRUE(creature.IsCreature());
    EXPECT_EQ(GetMoniker(creature), moniker);
    EXPECT_EQ(GetEvents(moniker).back(), LifeEvent::WarpedIn);
    // Nobody else has it: until the world is saved, the file that it came in is kept.
    EXPECT_EQ(CountFiles(network.manager.warpInDirectory), 0u);
    EXPECT_EQ(CountFiles("My Worlds/Meadow/Porch"), 1u);
}

TEST_F(Travellers, ArePackagesToo) {
    GoOnline();
    // From the journal, three steps up lead through Meadow and My Worlds to the game's folder, so
    // the path below does reach this file. Its text has the same form as the note that can be
    // sent.
    game.Write("secret.txt", "\"en\"\ngroup NOTE \"stolen\"\n\"Text\" \"secret\"\n");
    game.Write("My Worlds/Meadow/Journal/note.txt", "\"en\"\ngroup NOTE \"letter\"\n\"Text\" \"hello\"\n");
    EXPECT_EQ(RunThrough("outv net: make 0 \"note.txt\" \"bob\" va00"), "[\"bob\" is no user]");
    // Nothing outside the journal can be sent.
    EXPECT_EQ(RunThrough("outv net: make 0 \"../../../secret.txt\" \"6+0\" va00"), "1");
    EXPECT_EQ(CountFiles(network.manager.warpOutDirectory), 0u);
    EXPECT_EQ(RunThrough("outv net: make 0 \"note.txt\" \"6+0\" va00"), "0");
    SendBack();
    EXPECT_EQ(RunThrough("outs pray agts \"letter\" \"Text\" \"\" outs net: from \"letter\""), "hello6+0");
}

// The friend's game would set their packages aside, or the network does not carry them.
TEST_F(Travellers, StayWhenNobodyWouldGetThem) {
    const AgentHandle creature = AddCreature(Genome::Female, "meadling");
    const auto expectToStay = [&](const std::string& reason) {
        EXPECT_THAT(Ask(creature, "outv net: expo \"WARP\" \"6+0\""), HasSubstr(reason));
        ASSERT_TRUE(creature.IsCreature());
        EXPECT_EQ(CountFiles(network.manager.warpOutDirectory), 0u);
    };
    GoOnline();
    theCatalogue.ReadText("ARRAY \"pray_allow_chunks warp\" 1 \"GIFT\"", "test");
    expectToStay("blocked for file extension warp");
    // Brings back the catalogue's own list, or the cases below would fail for the reason above.
    EXPECT_TRUE(GetApp().RefreshCatalogue());

    std::string noise(16'800'000, '\0');
    // Noise hardly compresses, so the sizes hold. The generator starts from its default seed and
    // gives the same bytes in each run.
    std::ranges::generate(noise, std::minstd_rand());
    game.Write("Images/large.s16", noise);
    LifeEvent event{};
    event.photo = "large";
    GetHistory(GetMoniker(creature)).events = {event};
    expectToStay("more data than a file may hold");
    game.Write("Images/large.s16", noise.substr(noise.size() / 2));
    // Half the noise is 8400000 bytes and would fit alone. Two events with it make 16800000, more
    // than the 16777180 that the largest file sent in the transfer tests has.
    GetHistory(GetMoniker(creature)).events = {event, event};
    const std::string tooLarge = "larger than the network can carry";
    expectToStay(tooLarge);

    game.Write("My Worlds/Meadow/Journal/noise", noise);
    game.Write("My Worlds/Meadow/Journal/noise.txt", "\"en\"\ninline FILE \"noise\" \"noise\"\n");
    EXPECT_THAT(RunThrough("outv net: make 0 \"noise.txt\" \"6+0\" va00 outs va00"),
                AllOf(StartsWith("1"), HasSubstr(tooLarge)));
}

// The network gives files no other names than these.
TEST_F(Travellers, ComeFromTheNetworkOnlyUnderItsNames) {
    AgentHandle creature = AddCreature(Genome::Female, "meadling");
    const std::string moniker = GetMoniker(creature);
    GoOnline();
    EXPECT_EQ(Ask(creature, "outv net: expo \"WARP\" \"6+0\""), "0");
    SendBack();
    const std::string resource = "\"" + moniker + ".WARP\"";
    const std::string file = GetPrayManager().GetChunkParentFile(moniker + ".WARP");
    // Only the case of the ending changes. The import still finds the creature, but no sender is
    // printed before its 0, and the history says Imported instead of WarpedIn.
    std::filesystem::rename(file, file.substr(0, file.rfind('.')) + ".WARP");
    GetPrayManager().Refresh();
    EXPECT_EQ(RunThrough("outs net: from " + resource + " outv pray impo " + resource + " 1 0"), "0");
    EXPECT_EQ(GetEvents(moniker).back(), LifeEvent::Imported);
}

// An earlier program was killed after the creature had left the world, and before the creature could be sent.
TEST_F(Travellers, LeaveEvenWhenTheProgramEndsBetween) {
    network.SetUser("Alice", "secret");
    // The path is made while Alice is the user, because the folder is read from the manager at
    // this moment.
    const std::string path = network.manager.warpOutDirectory + "1T1-6+0.warp";
    platform::WriteWholeFile(path + ".tmp", "creature");
    // Going to Bob and back makes the module take up Alice's outbox anew. The file then has its
    // final name, under which it can be sent.
    network.SetUser("Bob", "secret");
    network.SetUser("Alice", "secret");
    EXPECT_EQ(platform::ReadWholeFile(path), "creature");
}
