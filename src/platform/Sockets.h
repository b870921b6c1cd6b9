#pragma once

#include <sys/types.h>

#include <atomic>
#include <cstddef>
#include <string>

#include "platform/Descriptor.h"

namespace platform {

// One TCP connection. All calls may come from any thread while it is open.
class TcpSocket {
  public:
    enum class Wait {
        Ready,  // also when the peer has closed
        TimedOut,
        Failed
    };

    // Tries each address of the host in turn, each for that long. Gives up soon after stop is set.
    bool Connect(const std::string& host, int port, int milliseconds, const std::atomic<bool>& stop);
    bool IsOpen() const { return file.IsOpen(); }
    Wait WaitReadable(int milliseconds);
    // One system call each: 0 closed, -1 failed.
    ssize_t Receive(void* to, size_t count);
    ssize_t Send(const void* from, size_t count);
    // Wakes whoever is blocked in the calls above.
    void ShutDown();
    // Only when nobody uses the socket any more: the number of a closed one is soon another file's.
    void Close();

  private:
    Descriptor file;
};

}  // namespace platform
