#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/ExchangeChannel.h"
#include "platform/Threads.h"

// The engine's end of the channel through which tools talk to it. A thread waits for requests; all else happens on the
// main thread.
class RequestChannel {
  public:
    RequestChannel() = default;
    ~RequestChannel() { Stop(); }
    RequestChannel(const RequestChannel&) = delete;
    RequestChannel& operator=(const RequestChannel&) = delete;

    // For the tools that ask for this game. False when there is no channel: the user was told, and the engine goes on
    // without it. The thread calls wakeMainLoop for every request.
    bool Start(const std::string& game, std::function<void()> wakeMainLoop);
    // May be called again.
    void Stop();

    bool IsRequestPending() const { return requestPending; }
    // Whoever takes a request answers it.
    std::optional<std::string> TakeRequest();
    void Answer(uint32_t resultCode, std::string_view reply) { channel.Answer(resultCode, reply); }
    void AnswerNothing() { channel.AnswerNothing(); }

  private:
    platform::ExchangeChannel channel;
    platform::Thread listener;
    std::atomic<bool> requestPending = false;
};

inline RequestChannel theRequestChannel;
