/*
 * Runs the network commands of scripts in a test world while the test plays the server. A command
 * that waits blocks its machine, so the test steps the machine, answers as the server, and steps
 * on until the script has ended. What else arrives is handed out by network.Update, which starts
 * the installed event scripts; these leave notes that the test takes and compares. Where a test
 * must know that a message has arrived before the next Update, it sends a probe behind it and
 * reads the reply.
 */
#include <gmock/gmock.h>

#include <sstream>
#include <thread>

#include "common/FlightRecorder.h"
#include "creature/histories/CreatureHistories.h"
#include "network/MessageValues.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "tests/agents/AgentTest.h"
#include "tests/network/RunningModule.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

// Scripts write this user as "6+0": the number, then the part.
const ZandorId otherUser = {6, 0};

// The module in a world, with a server that the test plays.
class Module : public AgentTest {
  protected:
    // By a script that waits, as scripts of agents do.
    void GoOnline() {
        // The note comes after the command that waits, so it appears only when the login is over
        // and the script goes on.
        const auto script = Compile("net: pass \"Alice\" \"secret\" net: line 1 testnote 1");
        ZELKMachine machine;
        Start(machine, *script);
        machine.UpdateVM(5);
        EXPECT_TRUE(machine.IsBlocking());
        EXPECT_THAT(TakeNotes(), IsEmpty());
        server.Welcome(network.manager.client);
        machine.UpdateVM(5);
        EXPECT_THAT(TakeNotes(), ElementsAre(1));
    }
    using AgentTest::Start;
    // A function of this name hides those of the base class, which is why they are brought in
    // above.
    static void Start(ZELKMachine& machine, MacroScript& script) { ScriptTest::Start(machine, script); }
    // Runs a script that waits until its end. The server answers the question meanwhile.
    template <typename Answer>
    std::string RunWaiting(const std::string& source, Answer answer) {
        // Declared before the machine, like the stream, because the machine uses both and is
        // destroyed first.
        const auto script = Compile(source);
        std::ostringstream output;
        ZELKMachine machine;
        Start(machine, *script);
        machine.targ = handle;
        machine.SetOutputStream(&output);
        // Gets the script as far as its question. The answer must come after this, since it reads
        // that question from the connection and would find nothing earlier.
        machine.UpdateVM(5);
        answer();
        EXPECT_TRUE(WaitUntil([&] {
            machine.UpdateVM(5);
            return machine.IsStopped();
        }));
        return output.str();
    }
    // The notes of the scripts that run in the next ticks, until there are some.
    std::vector<int32_t> UpdateUntilNotes() {
        // Gives up in the end when no note comes; the result is then empty, and the caller's
        // comparison fails.
        WaitUntil([&] {
            network.Update(++tick);
            return !notes.empty();
        });
        return TakeNotes();
    }

    RunningModule module{game};
    TestServer& server = module.server;
    NetworkImplementation& network = module.network;
    uint32_t tick = 0;
};

}  // namespace

TEST_F(Module, GoesOnlineForAUser) {
    // In the second script the line gives 0 and the error 1, while host and user are empty texts:
    // "01". The last one fails because Check runs scripts that may not wait, and the client must
    // then still be offline.
    Check({
        {"net: line 1", "[There is no user yet: give a name and a password with NET: PASS first]"},
        {"net: line 2 outv net: line outv net: erra outs net: host outs net: user", "01"},
        {"net: pass \"Alice\" \"secret\" net: line 1", Fail(RunError::CannotWait)},
    });
    EXPECT_EQ(network.manager.client.GetState(), CZandorClient::State::Offline);
    Install(ScriptEvent::NetOnline, "testnote 135");
    Install(ScriptEvent::NetOffline, "testnote 136");
    GoOnline();
    EXPECT_THAT(UpdateUntilNotes(), ElementsAre(135));
    const std::string port = std::to_string(server.GetLogin().port);
    Check({
        {"outv net: line outs net: pass outs net: user", "1Alice12345+2"},
        {"outs net: host", "127.0.0.1 " + port + " 1 Sablemir"},
        {"net: pass \"Bob\" \"\"",
         "[The user cannot be changed while the game is online: go offline with NET: LINE 0 first]"},
    });
    server.Close();
    EXPECT_THAT(UpdateUntilNotes(), ElementsAre(136));
    // Another attempt, which the server refuses.
    EXPECT_EQ(RunWaiting("net: line 1 outv net: erra outv net: rawe",
                         [&] {
                             server.Accept();
                             server.Write(server.MakeLoginReply({}, 14));
                         }),
              "714");
    // The refused login has left the old user id in place. A new name clears it, so the second
    // "net: user" adds nothing between "12345+2" and "Bob".
    Check({{"outs net: user net: pass \"Bob\" \"\" outs net: user outs net: pass", "12345+2Bob"}});
}

// As other agents see it before the next tick.
TEST_F(Module, KnowsTheUserAsSoonAsHeIsOnline) {
    network.SetUser("Alice", "secret");
    network.manager.client.Connect(server.GetLogin());
    server.Welcome(network.manager.client);
    // No Update has run since the login, so the commands must learn of it from the client itself.
    Check({{"outv net: line outs net: user", "112345+2"}});
}

// Even the very script that has gone online may have been interrupted by what it sets off.
TEST_F(Module, KnowsTheUserBeforeScriptsHearOfTheConnection) {
    Install(ScriptEvent::NetOnline, "testevent 135");
    Install(1000, "testevent 1000");
    // Runs inside the scripts that call "testevent", and so sees the user id at the moment when
    // they hear of something.
    event = [this](ZELKMachine&) { EXPECT_EQ(network.GetUserId(), "12345+2"); };
    network.hearing.Add("news", handle);
    network.SetUser("Alice", "secret");
    network.manager.client.Connect(server.GetLogin());
    server.Welcome(network.manager.client);
    server.WriteUserMessage(otherUser, Pack(12, 1, 0, 4) + "news" + Pack(1000, 0, 1, 0, 1));
    // The reply shows that the message has been read, so login and message both wait for the one
    // Update below. The message is heard first, and the id must be known even then.
    server.WriteMessage(MessageType::KeepAliveProbe, "", 0, std::string(12, 0));
    server.ReadMessage(4);
    network.Update(++tick);
    EXPECT_THAT(TakeNotes(), ElementsAre(1000, 135));
}

TEST_F(Module, LogsWhyTheConnectionIsLost) {
    // The mask belongs to the whole process. It is put back at the end so that later tests log as
    // before.
    const int32_t mask = FlightRecorder::GetMask();
    FlightRecorder::Close();
    FlightRecorder::SetMask(FlightRecorder::Trouble);
    Install(ScriptEvent::NetOnline, "testnote 135");
    Install(ScriptEvent::NetOffline, "testnote 136");
    GoOnline();
    EXPECT_THAT(UpdateUntilNotes(), ElementsAre(135));
    server.Close();
    EXPECT_THAT(UpdateUntilNotes(), ElementsAre(136));
    EXPECT_THAT(platform::ReadWholeFile("quillarks_engine_logfile.txt").value_or(""),
                HasSubstr("The connection to the server is lost: Read failure\n"));
    FlightRecorder::Close();
    FlightRecorder::SetMask(mask);
}

TEST_F(Module, CarriesMessagesBetweenScripts) {
    // Without a target there is nobody to hear, and a list cannot be sent. An ordinary message is
    // accepted without an error even while offline.
    Check({
        {"net: hear \"news\"", Fail(RunError::NoTarget)},
        {"net: writ \"6+0\" \"news\" 1000 {1} 1", Fail(RunError::CannotSendList)},
        {"net: writ \"6+0\" \"news\" 1000 1 1", ""},
    });
    Install(1000, "testevent 1000");
    event = [](ZELKMachine& machine) {
        EXPECT_EQ(machine.from.GetString(), "6+0");
        EXPECT_EQ(machine.p1.GetFloat(), 1.5f);
        EXPECT_EQ(machine.p2.GetString(), "two");
    };
    GoOnline();
    network.hearing.Add("news", handle);
    const AgentHandle other = AddAgent({2, 3, 4}).GetSelfHandle();
    // The twin takes over the channels of its original. So the one complete message below is heard
    // twice.
    network.AgentTwinned(handle, other);
    Check({{"net: head", "1 channels\nnews: someone someone \n"}});

    Run("net: writ \"6+0\" \"news\" 1000 1.5 \"two\"");
    // Without the 24 bytes of the head, 43 are left. The lengths tried below stop before the
    // length of the channel's name (12), behind the name (20), behind the 1000 (24), within the
    // 1.5 (30) and before the last letter of "two" (42).
    const std::string sent = server.ReadMessage(8).data.substr(24);
    EXPECT_EQ(sent, Pack(12, 1, 0, 4) + "news" + Pack(1000, 1, 1.5f, 2, 3) + "two");
    // Those that break off do nothing.
    for (size_t length : {12u, 20u, 24u, 30u, 42u}) server.WriteUserMessage(otherUser, sent.substr(0, length));
    server.WriteUserMessage(otherUser, sent);
    EXPECT_THAT(UpdateUntilNotes(), ElementsAre(1000, 1000));
    GetAgentManager().KillAgent(other);
    // The next Update gets 10, and by then the killed agent is gone from the list of the channel.
    tick = 9;
    network.Update(++tick);
    Check({{"net: head", "1 channels\nnews: someone \n"}});
}

TEST_F(Module, LeavesMessagesBehindWithTheirWorld) {
    Install(1000, "testnote 1000");
    GoOnline();
    server.WriteUserMessage(otherUser, Pack(12, 1, 0, 4) + "news" + Pack(1000, 0, 1, 0, 1));
    server.WriteMessage(MessageType::KeepAliveProbe, "", 0, std::string(12, 0));
    server.ReadMessage(4);
    // The message has been received but not yet handed out when the world goes.
    network.WorldDestroyed();
    // Somebody listens again before the update, so the silence shows that the message itself was
    // dropped and not that nobody was there to hear it.
    network.hearing.Add("news", handle);
    network.Update(++tick);
    EXPECT_THAT(TakeNotes(), IsEmpty());
}

TEST_F(Module, TellsAgentsWhoComesAndGoes) {
    Install(ScriptEvent::UserOnline, "testnote 137");
    Install(ScriptEvent::UserOffline, "testnote 138");
    // Wanted before there is a connection. Going online must send the watch for user 5 by itself.
    network.wanted.Add("5+0", handle);
    GoOnline();
    EXPECT_EQ(server.ReadMessage().header.userLow, 5u);
    EXPECT_EQ(RunWaiting("net: whon \"6+0\" net: whod",
                         [&] {
                             EXPECT_EQ(server.ReadMessage().header.type, MessageType::Watch);
                             server.WritePresence(otherUser, true, "Bob");
                         }),
              "2 users in agent WWR\n5+0: targ \n6+0: targ \n");
    // This note came without an Update: the script for a user who is online has run by the time
    // the waiting command is over.
    EXPECT_THAT(TakeNotes(), ElementsAre(137));
    EXPECT_EQ(Run("outv net: ulin \"6+0\" outv net: ulin \"nobody\""), "10");
    server.WritePresence(otherUser, false, "Bob");
    // Updates go on until the note is among those taken, since the news may need some time to
    // arrive.
    EXPECT_TRUE(WaitUntil([&] { return testing::Value(UpdateUntilNotes(), Contains(138)); }));
    // A text that names nobody: he is offline, and stays so.
    EXPECT_EQ(RunWaiting("net: whon \"nobody\" net: whof \"6+0\" net: whoz net: whod", [] {}),
              "0 users in agent WWR\n");
    // The next message is already the end of the watch for user 6. So nothing was sent for
    // "nobody", whose note 138 came all the same.
    EXPECT_EQ(server.ReadMessage().header.type, MessageType::StopWatching);
    EXPECT_THAT(TakeNotes(), ElementsAre(138));
}

TEST_F(Module, WaitsForASlowServerButOnlyOnceForASilentOne) {
    GoOnline();
    const auto getNextQuestion = [&] { return server.ReadMessage().header.transactionId; };
    const auto answer = [&](uint32_t question) {
        VorelMessageHeader header = MakeHeader(MessageType::AskOnline, TestServer::Connection);
        header.transactionId = question;
        // Makes the answer a yes, so that "1" shows that a script has waited for it and "0" that
        // it has not.
        header.reserved = 1;
        server.Write(header.Write());
    };
    // Each time about users of whom nobody has asked before.
    int32_t lastUser = 0;
    // An answer that is already known would need no waiting, so each call names a new user.
    const auto makeQuestion = [&] { return "outv net: ulin \"" + std::to_string(++lastUser) + "+0\" "; };
    constexpr useconds_t moment = 300'000;

    const auto waitsForAnswer = [&] {
        // The script runs on the thread of the test and blocks it, so the server needs a thread of
        // its own. It must be joined before the function returns, as it uses local variables.
        std::thread slowServer([&] {
            const uint32_t question = getNextQuestion();
            usleep(moment);
            answer(question);
        });
        const std::string isOnline = Run(makeQuestion());
        slowServer.join();
        return isOnline == "1";
    };
    EXPECT_TRUE(SucceedsSometimes(waitsForAnswer));

    std::string silentQuestion;
    // The first question gets no answer in time and gives "0". After that the three others must
    // not wait either, although one that did would get its "1" after ten moments, which are three
    // seconds.
    EXPECT_TRUE(SucceedsSometimes([&] {
        silentQuestion = makeQuestion();
        EXPECT_EQ(Run(silentQuestion), "0");
        // Whoever waits now gets an answer, and who doesn't has ended by then, also on a busy machine.
        std::thread lateServer([&] {
            // This is the question that was left unanswered above. It is not sent again when the
            // script repeats it, so only two more follow.
            const uint32_t first = getNextQuestion();
            usleep(10 * moment);
            answer(first);
            for (int i = 0; i < 2; ++i) answer(getNextQuestion());
        });
        const std::string areOnline = Run(silentQuestion + makeQuestion() + makeQuestion());
        lateServer.join();
        return areOnline == "000";
    }));
    // The late answer was not thrown away: the same question finds it now.
    EXPECT_TRUE(WaitUntil([&] { return Run(silentQuestion) == "1"; }));
    // It speaks again, and is waited for.
    EXPECT_TRUE(SucceedsSometimes(waitsForAnswer));
    // Nobody has asked again for two of its answers: they do not count a second time when it has nothing to say any
    // more.
    const auto waitsForSilence = [&] {
        EXPECT_EQ(Run(makeQuestion()), "0");
        // Read but never answered, so that the server counts as silent when the next question
        // comes.
        getNextQuestion();
        std::thread lateServer([&] {
            const uint32_t question = getNextQuestion();
            usleep(10 * moment);
            answer(question);
        });
        const std::string isOnline = Run(makeQuestion());
        lateServer.join();
        return isOnline == "1";
    };
    // One wait too many is allowed, but not two in a row. The second call takes place only when
    // the first has given true.
    EXPECT_FALSE(waitsForSilence() && waitsForSilence());
}

TEST_F(Module, AsksTheServerForScripts) {
    // Offline, texts come back empty and numbers as 0. In the second script va00 is a result
    // itself and also the list that holds two other results: setting it to 0 does away with the
    // list while its elements are still to be set.
    Check(
        {{"net: ruso va00 net: unik \"8+0\" va01 net: stat va02 va03 va04 va05 outs va00 outs va01 outv va02 outv va05",
          "00"},
         // A result that is an element of another one.
         {"setm va00 {\"a text of its own\" \"another text\"} net: stat va00 elem va00 0 va01 elem va00 1 outm va00",
          "0"}});
    GoOnline();
    const auto answer = [&](const std::string& data, const std::string& body = "", ZandorId user = {},
                            uint32_t reserved = 0) {
        // Copies what it needs, because it runs later, when the parameters are gone. It builds on
        // the header of the question, so that type and number of the answer fit it.
        return [=, this] {
            VorelMessageHeader header = server.ReadMessage().header;
            header.userLow = uint32_t(user.number);
            header.userHigh = user.part;
            header.reserved = reserved;
            header.dataLength = uint32_t(data.size());
            server.Write(header.Write() + body + data);
        };
    };
    // The 1 says that a user was found. The next answer leaves it at 0, and the result is an empty
    // text.
    EXPECT_EQ(RunWaiting("net: ruso va00 outs va00", answer("", "", {9, 1}, 1)), "9+1");
    EXPECT_EQ(RunWaiting("net: ruso va00 outs va00", answer("")), "");
    // What nobody has waited for goes with the connection.
    {
        const auto script = Compile("net: ruso va00");
        ZELKMachine machine;
        Start(machine, *script);
        machine.UpdateVM(5);
        // The answer arrives, as the probe shows, but the script never takes it. After the
        // connection has ended, the same question must not find that old answer.
        answer("", "", {9, 1}, 1)();
        server.WriteMessage(MessageType::KeepAliveProbe, "", 0, std::string(12, 0));
        server.ReadMessage(4);
        network.manager.Disconnect();
        EXPECT_EQ(Run("net: ruso va00 outs va00"), "");
        GoOnline();
    }
    // The answer holds 1000, 2, 30, 40, but its last two numbers change places: va02 gets the 40
    // and va03 the 30.
    EXPECT_EQ(RunWaiting("net: stat va00 va01 va02 va03 outv va00 outs \" \" outv va01 outs \" \" outv va02 outs \" \" "
                         "outv va03",
                         answer("", Pack(1000, 2, 30, 40))),
              "1000 2 40 30");
    // Lengths that run beyond the answer.
    EXPECT_EQ(RunWaiting("net: unik \"8+0\" va00 outs va00", answer(Pack(0, 8, 0, 0, 0, 99) + "Dan")), "");
    EXPECT_EQ(RunWaiting("net: unik \"8+0\" va00 outs va00", answer(Pack(0, 8, 0, 0, 0, 3) + "Dan")), "Dan");
    // No server answers here: the name is remembered from the question before. The broken answer
    // with length 99 was not remembered, or "Dan" could not have been asked for.
    EXPECT_EQ(Run("net: unik \"8+0\" va00 outs va00"), "Dan");
    // Whatever has become of his name meanwhile.
    Run("sets game \"asked\" \"9+0\"");
    EXPECT_EQ(RunWaiting("net: unik game \"asked\" va00 outs va00",
                         [&] {
                             // The variable that held the user's id becomes a number while the
                             // command waits. The command must go on with the id it began with.
                             Run("setv game \"asked\" 1");
                             answer(Pack(0, 9, 0, 0, 0, 3) + "Eve")();
                         }),
              "Eve");
}

TEST_F(Module, KeepsASavedPasswordThatItCannotRead) {
    const std::string saved = "\"Password Alice\" sealed1:AAAA\r\n";
    game.Write("password.cfg", saved);
    ZELKDescription description;
    network.Init(description);
    // An empty password asks for the saved one. When that cannot be read, the entry must stay byte
    // for byte and not be replaced by the empty one.
    Run("setv game \"engine_rezazuzaz_save_passwords\" 1 net: pass \"Alice\" \"\"");
    EXPECT_EQ(platform::ReadWholeFile("password.cfg"), saved);
}

TEST_F(Module, SavesPasswordsOnlyWhenTheWorldWantsIt) {
    Run("setv game \"engine_rezazuzaz_save_passwords\" 1 net: pass \"Alice\" \"secret\"");
    EXPECT_THAT(*platform::ReadWholeFile("password.cfg"), HasSubstr("Password Alice"));
    EXPECT_THAT(*platform::ReadWholeFile("password.cfg"), Not(HasSubstr("secret")));
    Run("net: pass \"Bob\" \"other\" net: pass \"Alice\" \"\"");
    // Came from the file, since Bob's password was in use in between and Alice gave an empty one.
    EXPECT_EQ(network.manager.login.password, "secret");
    EXPECT_THAT(network.manager.warpInDirectory, HasSubstr("alice/Warp In/"));
    // A name that would lead out of the users' folder.
    Run("net: pass \"../Bob\" \"\"");
    // "None" takes the place of a name that cannot be a folder.
    EXPECT_THAT(network.manager.warpOutDirectory, HasSubstr("None/Warp Out/"));
    // Nor does a user get a folder of the game, or one in the place of a file that it will need.
    for (const char* const name : {"My Worlds", "Server.cfg", "language.cfg", "stdout.txt", ".made-sums.new"}) {
        Run("net: pass \"" + std::string(name) + "\" \"\"");
        EXPECT_THAT(network.manager.warpOutDirectory, HasSubstr("None/Warp Out/")) << name;
    }
    // Without the wish of the world, giving a name also removes the entry that was saved for it
    // earlier.
    Run("setv game \"engine_rezazuzaz_save_passwords\" 0 net: pass \"Alice\" \"\"");
    EXPECT_THAT(*platform::ReadWholeFile("password.cfg"), Not(HasSubstr("Alice")));
}

TEST_F(Module, GoesWithTheWorld) {
    Run("net: pass \"Alice\" \"secret\"");
    network.userId = "12345+2";
    network.wanted.Add("6+0", handle);
    // An entry without an agent is written too, and counts as one of the two after reading.
    network.wanted.Add("7+0", AgentHandle());
    std::stringstream file;
    {
        QuillarksArchive archive(file, QuillarksArchive::CurrentVersion);
        network.Write(archive);
        archive.Close();
    }
    EXPECT_THAT(file.str(), Not(HasSubstr("secret")));
    // Clears name, id and wishes, so that what is found after reading can only come from the
    // archive.
    network.WorldDestroyed();
    EXPECT_EQ(network.GetNickname() + network.userId, "");
    EXPECT_THAT(network.wanted.GetAll(), IsEmpty());
    QuillarksArchive archive(file);
    network.Read(archive);
    EXPECT_EQ(network.GetNickname() + network.userId, "Alice12345+2");
    EXPECT_EQ(network.wanted.GetAll().size(), 2u);
    for (const AgentHandle& agent : network.wanted.Find("6+0")) agent.Get()->MakeGarbage();
}

TEST_F(Module, TellsTheServerOfCreaturesThatHaveTravelled) {
    CreatureHistories& histories = theWorld->GetHistories();
    CreatureHistory& stay = histories.GetHistory("001-stay");
    stay.AddEvent(LifeEvent::Born);
    CreatureHistory& travel = histories.GetHistory("002-travel");
    for (const int32_t type : {LifeEvent::Conceived, LifeEvent::ChildBorn, LifeEvent::WarpedOut}) travel.AddEvent(type);
    travel.events[2].userText = "Farewell";
    travel.name = "Ann";
    travel.warpVeteran = true;
    GoOnline();
    // Only the first of these calls may send the history. A repeated upload would be read below in
    // place of the second one and would have 1 in its byte 14.
    for (int i = 0; i < 5; ++i) network.UploadHistory(histories);
    const auto upload = server.ReadMessage();
    EXPECT_EQ(upload.header.type, MessageType::UploadHistory);
    MessageReader reader(upload.data);
    EXPECT_EQ(reader.ReadString(), "002-travel");
    // The name before it takes 14 bytes: 4 for its length and 10 for its letters. The byte behind
    // is 1 in the first upload of a history and 0 in a later one.
    EXPECT_EQ(upload.data[14], 1);
    const LifeEvent& last = travel.events[2];
    const std::string end = Pack(1);
    EXPECT_EQ(last.networkUser, "12345+2");
    EXPECT_THAT(upload.data, HasSubstr(Pack(int32_t(LifeEvent::WarpedOut), last.worldTick)));
    EXPECT_THAT(upload.data, testing::EndsWith(Pack(3) + "Ann" + Pack(1, 8) + "Farewell" + Pack(1)));

    // What is added meanwhile is still to be told.
    travel.AddEvent(LifeEvent::WarpedIn);
    // Confirms what was uploaded, and not the event added since: that one stays marked and brings
    // about a second upload.
    server.WriteMessage(MessageType::UploadHistory, "", upload.header.transactionId);
    EXPECT_TRUE(WaitUntil([&] {
        network.UploadHistory(histories);
        return !travel.unreported;
    }));
    EXPECT_FALSE(travel.events[2].unreported);
    EXPECT_TRUE(travel.events[3].unreported);
    for (int i = 0; i < 5; ++i) network.UploadHistory(histories);
    const auto second = server.ReadMessage();
    EXPECT_EQ(second.data[14], 0);
    EXPECT_THAT(second.data, testing::EndsWith(Pack(2, 0, 0)));
}
