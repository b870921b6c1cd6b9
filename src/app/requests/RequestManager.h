#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct RequestResult {
    uint32_t code = 0;  // 0: it has succeeded, 1: it has failed, and the reply says why
    std::string reply;
};

// Carries out what tools send: a first line that says what to do, and a script. "execute" (or "iscr") runs the script
// at once, as one that belongs to no agent, and replies with what it writes. "scrp FAMILY GENUS SPECIES EVENT" installs
// it for such agents. Main thread.
class RequestManager {
  public:
    // Serves the request that waits in the channel. False when there is none.
    static bool HandleIncoming();
    // Is one being carried out? No other can come in meanwhile.
    static bool IsServing() { return isServing; }
    static RequestResult CarryOut(std::string_view request);

  private:
    static inline bool isServing = false;
};
