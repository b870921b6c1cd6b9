#pragma once

#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <vector>

#include "network/client/NetThread.h"
#include "platform/Sockets.h"

// The bytes of one connection. One thread at a time reads. Any thread sends, and never waits for the network: a thread
// of the socket's own does.
class VorelSocket {
  public:
    VorelSocket() = default;
    ~VorelSocket() { Stop(); }
    VorelSocket(const VorelSocket&) = delete;
    VorelSocket& operator=(const VorelSocket&) = delete;

    // Gives up soon after stop is set.
    bool Connect(const std::string& host, int port, const std::atomic<bool>& stop);

    // False when the connection has ended, or nothing has come for a long time.
    bool ReadExact(void* to, size_t count);
    bool Skip(uint64_t count);
    // Until so many bytes wait to be read. Gives up soon after stop is set, and when the server is silent.
    bool WaitForBytes(size_t count, const std::atomic<bool>& stop);

    // False when the connection has failed. It fails too when the server takes nothing and too much is waiting.
    bool Send(std::string bytes);

    // Ends the connection. What has not been sent by then is lost.
    void Stop();

  private:
    size_t GetBufferedCount() const { return received.size() - readPosition; }
    bool Fill(size_t wanted);
    void WriteQueue();

    platform::TcpSocket socket;

    // Of the reading thread.
    std::string received;
    size_t readPosition = 0;  // what lies before it has been read

    std::mutex guard;  // of all below
    std::condition_variable wakeWriter;
    std::deque<std::string> queue;
    size_t queuedSize = 0;
    NetThread writer;
    bool hasWriter = false;
    bool failed = false;  // nothing more is sent
};
