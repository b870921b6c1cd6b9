/*
 * Connects to the server, ends the connection, and tells scripts about its state, its errors and
 * the user. The handlers share one network module, whose client holds the state of the connection.
 * A script needs a nickname, which NET: PASS sets, before NET: LINE can connect. NET: LINE then
 * starts the attempt and blocks the script, and the same handler runs again until the client is no
 * longer connecting. Afterwards NET: ERRA and NET: RAWE tell why an attempt failed.
 */
#include "network/NetworkImplementation.h"
#include "script/commands/Handlers.h"

// Going online and offline, and the user.
namespace {

void GoOnline(NetworkImplementation& network) {
    NetManager& manager = network.manager;
    CZandorClient& client = manager.client;
    const CZandorClient::State state = client.GetState();
    // A lost or failed connection has to be taken down first, because Connect is reached only from
    // Offline. While the client is connecting or online, the call changes nothing.
    if (state == CZandorClient::State::ConnectionLost || state == CZandorClient::State::ConnectFailed)
        manager.Disconnect();
    if (client.GetState() != CZandorClient::State::Offline) return;

    const std::string host = network.serverSettings.GetString("Override Server");
    // The port setting counts only together with a host; a missing or zero port becomes
    // DefaultPort.
    if (!host.empty()) {
        int32_t port = 0;
        network.serverSettings.GetInteger("Override Port", port);
        manager.login.host = host;
        manager.login.port = port != 0 ? port : NetManager::DefaultPort;
    }
    client.Connect(manager.login);
    // The watches are asked for again with each new connection.
    for (const auto& [user, agents] : network.wanted.GetAll()) client.WatchUser(ParseUserId(user));
}

// Waits until the attempt has succeeded or failed.
void Command_LINE(ZELKMachine& machine) {
    const bool hasWaited = machine.IsBlocking();
    // A repeated run does not read the operand again but pops the number that was pushed before
    // the wait.
    const int32_t state = hasWaited ? machine.PopInteger() : machine.FetchInteger();
    machine.Unblock();
    NetworkImplementation& network = GetNetworkModule();
    const CZandorClient& client = network.manager.client;
    if (state == 0) network.manager.Disconnect();
    // 0 has just disconnected; numbers other than 0 and 1 do nothing.
    if (state != 1) return;
    if (network.GetNickname().empty()) ThrowNetworkError(0);
    // Only the first run connects. A repeat that finds the attempt failed just ends, instead of
    // starting another.
    if (!hasWaited) {
        // Who cannot wait for the connection must not get one all the same.
        if (client.GetState() != CZandorClient::State::Online) machine.CheckMayWait();
        GoOnline(network);
    }
    if (client.GetState() == CZandorClient::State::Connecting) {
        // The block was lifted above, so each run that still finds the client connecting must set
        // it again and leave the number for the next.
        machine.Block();
        machine.PushInteger(state);
    } else {
        network.LearnUserId();
    }
}

int32_t IntegerRV_LINE(ZELKMachine&) {
    NetworkImplementation& network = GetNetworkModule();
    const bool isOnline = network.manager.client.IsLoggedIn();
    network.LearnUserId();
    return isOnline;
}

int32_t IntegerRV_ERRA(ZELKMachine&) {
    // Scripts see these positions, counted from 0: the server's 3 gives 3, its 1 gives 4 and its
    // 12 gives 5.
    enum { Unknown, Fine, Unreachable, WrongPassword, AlreadyOnline, TooManyUsers, InternalError, TooOld };
    const CZandorClient& client = GetNetworkModule().manager.client;
    // Only a failed attempt counts as an error here. A connection that was lost later still gives
    // Fine, which is 1.
    if (client.GetState() != CZandorClient::State::ConnectFailed) return Fine;
    switch (client.GetLastError()) {
        case CZandorClient::NotReached:
        case CZandorClient::NoReply:
            return Unreachable;
        // What follows are the server's own numbers.
        case 3:
            return WrongPassword;
        case 1:
            return AlreadyOnline;
        case 12:
            return TooManyUsers;
        case 2:
        case CZandorClient::ReplyTooLong:
            return InternalError;
        case 14:
            return TooOld;
        default:
            return Unknown;
    }
}

int32_t IntegerRV_RAWE(ZELKMachine&) {
    return GetNetworkModule().manager.client.GetLastError();
}

void Command_PASS(ZELKMachine& machine) {
    const std::string nickname = machine.FetchString();
    const std::string password = machine.FetchString();
    NetworkImplementation& network = GetNetworkModule();
    // The user cannot be changed during a login; the script has to disconnect first.
    if (network.manager.client.IsLoggedIn()) ThrowNetworkError(1);
    network.SetUser(nickname, password);
}

void StringRV_PASS(ZELKMachine&, std::string& value) {
    value = GetNetworkModule().GetNickname();
}

void StringRV_USER(ZELKMachine&, std::string& value) {
    value = GetNetworkModule().userId;
}

// With the number and the name of the server, which are the same for all.
void StringRV_HOST(ZELKMachine&, std::string& value) {
    const NetManager& manager = GetNetworkModule().manager;
    value.clear();
    // Without a login the text stays empty.
    if (manager.client.IsLoggedIn())
        value = manager.login.host + " " + std::to_string(manager.login.port) + " 1 Sablemir";
}

void StringRV_WHAT(ZELKMachine&, std::string& value) {
    value = "Vorel";
}

// LINE and PASS stand here twice, once as a command and once as a value.
const RegisterHandlers registration = {
    {"NET: LINE", Command_LINE},   {"NET: LINE", IntegerRV_LINE}, {"NET: ERRA", IntegerRV_ERRA},
    {"NET: RAWE", IntegerRV_RAWE}, {"NET: PASS", Command_PASS},   {"NET: PASS", StringRV_PASS},
    {"NET: USER", StringRV_USER},  {"NET: HOST", StringRV_HOST},  {"NET: WHAT", StringRV_WHAT},
};

}  // namespace
