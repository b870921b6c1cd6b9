#pragma once

#include <memory>

#include "common/pray/PrayManager.h"
#include "network/ModuleRegistry.h"
#include "network/NetworkImplementation.h"
#include "script/language/ZELKDescription.h"
#include "tests/network/TestServer.h"
#include "tests/persistence/GameFolder.h"

// The network module in a game that has a world, and a server that the test plays.
class RunningModule {
  public:
    explicit RunningModule(const GameFolder& game) {
        const ZandorLogin login = server.GetLogin();
        game.Write("server.cfg",
                   "\"Override Server\" " + login.host + "\n\"Override Port\" " + std::to_string(login.port) + "\n");
        // As it is when the program starts, whatever another test has left.
        std::destroy_at(&network);
        std::construct_at(&network);
        RegisterModules();
        // The words are there already.
        ZELKDescription description;
        network.Init(description);
    }
    // Before the world goes: the module holds agents of it.
    ~RunningModule() {
        network.Shutdown();
        network.WorldDestroyed();
        theModules.clear();
        theNetwork = nullptr;
        // The module has set them.
        GetPrayManager().resourceDirectories.clear();
    }

    TestServer server;
    NetworkImplementation& network = GetNetworkModule();
};
