#pragma once

#include <functional>

#include "platform/Threads.h"

// A thread of the network client. When the system has none to give, the console shows it.
class NetThread {
  public:
    bool Start(std::function<void()> body);
    void Join() { thread.Join(); }

  private:
    platform::Thread thread;
};
