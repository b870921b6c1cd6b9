#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/Descriptor.h"

namespace platform {

// The engine's side of the request channel, through which tools run scripts in a living engine. Four files in the
// user's private run-time directory carry it:
//
//   GAME_mutex    locked by a tool from before its request until it has read the reply: one tool at a time
//   GAME_request  a FIFO; a byte signals a request. Its lock is the right to write into the block
//   GAME_result   a FIFO; a byte signals the reply
//   GAME_mem      the shared block: header, then the data area with the request, then with the reply
//
// The system gives back the locks of whoever dies, so that nobody can leave the channel blocked.
class ExchangeChannel {
  public:
    static constexpr uint32_t DataSize = 16'777'216;

    // Takes over the game's files. False with EWOULDBLOCK: another engine of this game has them.
    bool Open(const std::string& game);
    // For the listener thread: blocks until a tool has sent a request. True means that the block is the engine's until
    // it answers; the next call first waits for that answer. False after Stop.
    bool WaitForRequest();
    std::string ReadRequest() const;
    void Answer(uint32_t resultCode, std::string_view reply);
    // For an error of the engine itself.
    void AnswerNothing();
    // Ends WaitForRequest, from any thread.
    void Stop();
    // After the listener has been joined. A tool that still waits learns it at once.
    void Close();

  private:
    // False after Stop.
    bool WaitForInput(int file, int milliseconds) const;
    bool WriteReply(uint32_t resultCode, std::string_view reply);
    void GiveBack();

    Descriptor request;
    Descriptor result;
    Descriptor memory;  // locked while the engine lives
    Descriptor stopSignal;
    Descriptor answeredSignal;
    bool answerDue = false;  // the listener thread's own
};

struct RequestReply {
    enum Outcome {
        Answered,
        NoEngine,
        TimedOut,
        NoRoom  // the request is longer than the block, or the disk is full
    } outcome;
    uint32_t resultCode = 0;
    std::string text{};
};

// A tool's side, whole. The time limit covers all waiting; after it the request may still be carried out. The caller
// ignores SIGPIPE.
RequestReply SendRequest(const std::string& game, std::string_view text, int milliseconds);

}  // namespace platform
