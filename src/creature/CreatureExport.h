#pragma once

#include <cstdint>
#include <string>

class AgentHandle;

struct CreatureExport {
    enum Result : int32_t {
        Done = 0,
        AlreadyOnDisk = 1,  // the creature, or a child that it carries, under this type
        NoNetworkUser = 2,
    };

    // Appends the creature to the package, or makes it. Only when all is safely on disk does the creature leave the
    // world. Throws when something goes wrong: the creature and its history are as before then, and so is the package.
    Result Run(const AgentHandle& creature) const;

    std::string type;         // of the main chunk; made four characters long
    std::string path;         // of the package
    bool isItsOwn = false;    // its own script exports it: the creature goes when that has run
    bool isWarp = false;      // to another user, over the network
    bool isExtended = false;  // with the state that only this engine knows
};
