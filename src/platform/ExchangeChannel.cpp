/*
 * Carries one script request at a time from a tool to a running engine and brings the reply back.
 * SendRequest writes the text into the shared block while it holds the request lock, puts a byte
 * into the request FIFO and unlocks. WaitForRequest wakes, takes that lock over and keeps it while
 * the engine reads and works; Answer or AnswerNothing then overwrites the text with the reply,
 * signals the result FIFO and unlocks. Two event counters stay inside the engine: one ends the
 * listener's waiting, the other tells it that the answer is out.
 */
#include "platform/ExchangeChannel.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>
#include <optional>
#include <thread>

#include "platform/SystemInfo.h"
#include "platform/TextEncoding.h"

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

// The block: "ozm@", process id, result code, size of the reply, size of the data area, 0; then the data.
constexpr off_t resultOffset = 8;
// Six 32-bit words make up the header, 6 * 4 = 24 bytes; the result code is the third of them, at
// 8, and the reply size follows at 12.
constexpr off_t dataOffset = 24;
constexpr size_t maximumName = 119;

std::optional<std::string> GetPrefix(const std::string& game) {
    const auto directory = GetPrivateDirectory(Private::RunTime);
    if (!directory || game.size() > maximumName) return std::nullopt;
    // The game has 8-bit letters, and tools have those of the system.
    std::string name = EnsureUtf8(game);
    // A slash would lead into another directory: "a/b" becomes "a_b".
    std::replace(name.begin(), name.end(), '/', '_');
    return *directory + "/" + name;
}

// The mode counts only together with O_CREAT. A child process that inherited the descriptor would
// also keep its flock alive, hence O_CLOEXEC.
Descriptor OpenFile(const std::string& path, int flags) {
    return Descriptor(Repeat([&] { return open(path.c_str(), flags | O_CLOEXEC, 0600); }));
}

// The system knows no time limit for locks of files.
bool LockUntil(int file, Clock::time_point end) {
    // Tries at least once, even when the end has already passed.
    while (Repeat([&] { return flock(file, LOCK_EX | LOCK_NB); }) != 0) {
        if (errno != EWOULDBLOCK || Clock::now() >= end) return false;
        std::this_thread::sleep_for(milliseconds(2));
    }
    return true;
}

void Unlock(int file) {
    flock(file, LOCK_UN);
}

bool WriteAt(int file, off_t offset, const void* from, size_t count) {
    // pwrite may take fewer bytes than it was given; the loop goes on behind them.
    for (size_t done = 0; done < count;) {
        const ssize_t written = Repeat(
            [&] { return pwrite(file, static_cast<const char*>(from) + done, count - done, offset + off_t(done)); });
        if (written < 0) return false;
        done += size_t(written);
    }
    return true;
}

// The closing zero takes a byte of its own, so a text may have at most DataSize - 1 bytes.
bool WriteText(int file, std::string_view text) {
    return WriteAt(file, dataOffset, text.data(), text.size()) && WriteAt(file, dataOffset + off_t(text.size()), "", 1);
}

// Up to the zero byte, and never more than the limit.
std::string ReadText(int file, size_t limit) {
    std::string text;
    std::array<char, 65536> block;
    while (text.size() < limit) {
        // With a text of 70000 bytes, the first round appends 65536; the second finds the zero
        // after 4464 more and stops.
        const size_t wanted = std::min(block.size(), limit - text.size());
        const ssize_t count =
            Repeat([&] { return pread(file, block.data(), wanted, dataOffset + off_t(text.size())); });
        if (count <= 0) break;
        const size_t length = strnlen(block.data(), size_t(count));
        text.append(block.data(), length);
        if (length < size_t(count)) break;
    }
    return text;
}

// True when there was anything: the bytes have no meaning, and any number of them is one signal.
bool TakeSignal(int fifo) {
    std::array<char, 4096> bytes;
    bool any = false;
    while (Repeat([&] { return read(fifo, bytes.data(), bytes.size()); }) > 0) any = true;
    return any;
}

// A full pipe holds signals enough.
bool Signal(int fifo) {
    return Repeat([&] { return write(fifo, "!", 1); }) == 1 || errno == EAGAIN;
}

void Raise(int event) {
    const uint64_t one = 1;
    [[maybe_unused]] const ssize_t written = write(event, &one, sizeof one);
}

}  // namespace

// The members are set only at the very end, so a failure leaves the channel closed. The lock on
// the block comes first: it decides which engine owns the files before anything in them is
// changed.
bool ExchangeChannel::Open(const std::string& game) {
    Close();
    const auto prefix = GetPrefix(game);
    if (!prefix) return false;
    Descriptor block = OpenFile(*prefix + "_mem", O_RDWR | O_CREAT);
    if (!block.IsOpen() || Repeat([&] { return flock(block, LOCK_EX | LOCK_NB); }) != 0) return false;

    // A tool that stands still with its locks must not stop an engine; it loses its request.
    const auto end = Clock::now() + std::chrono::seconds(2);
    const Descriptor mutex = OpenFile(*prefix + "_mutex", O_RDWR | O_CREAT);
    if (!mutex.IsOpen()) return false;
    LockUntil(mutex, end);
    const auto openFifo = [&](const char* name) {
        // The result is not needed: a FIFO left by an earlier engine is used again, and if there
        // is none, the open below fails, as it does not create one.
        mkfifo((*prefix + name).c_str(), 0600);
        // For reading and writing: so the bytes stay while no tool is there, and waiting never sees an end.
        return OpenFile(*prefix + name, O_RDWR | O_NONBLOCK);
    };
    Descriptor requestFifo = openFifo("_request"), resultFifo = openFifo("_result");
    if (!requestFifo.IsOpen() || !resultFifo.IsOpen()) return false;
    // Shares its end with the wait for the mutex, so that both together take about two seconds at
    // most.
    LockUntil(requestFifo, end);
    // Bytes from an earlier engine's time would otherwise pass for a new request or reply.
    TakeSignal(requestFifo);
    TakeSignal(resultFifo);
    std::array<uint32_t, 6> header = {0, uint32_t(getpid()), 0, 0, DataSize, 0};
    std::memcpy(header.data(), "ozm@", 4);
    const bool written = ftruncate(block, dataOffset + DataSize) == 0 &&
                         WriteAt(block, 0, header.data(), sizeof header) && WriteText(block, "");
    Descriptor stop(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)), answered(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
    Unlock(requestFifo);
    if (!written || !stop.IsOpen() || !answered.IsOpen()) return false;

    request = std::move(requestFifo);
    result = std::move(resultFifo);
    memory = std::move(block);
    stopSignal = std::move(stop);
    answeredSignal = std::move(answered);
    answerDue = false;
    return true;
}

bool ExchangeChannel::WaitForInput(int file, int limit) const {
    // Nobody reads the stop counter, so once raised it makes every later wait fail too. A limit of
    // -1 waits without end. Running out of time also gives true: callers must look for themselves
    // whether input came.
    std::array<pollfd, 2> files = {{{stopSignal, POLLIN, 0}, {file, POLLIN, 0}}};
    const int ready = Repeat([&] { return poll(files.data(), files.size(), limit); });
    return ready >= 0 && files[0].revents == 0;
}

bool ExchangeChannel::WaitForRequest() {
    // The lock cannot hold the listener back here: flock succeeds again on a descriptor that
    // already has it. Without this wait, the next round could go on while the engine is still at
    // work on the block.
    if (answerDue) {
        if (!WaitForInput(answeredSignal, -1)) return false;
        uint64_t count;
        // Reading sets the counter back to 0, so that an old answer does not release the next
        // wait.
        [[maybe_unused]] const ssize_t taken = read(answeredSignal, &count, sizeof count);
        answerDue = false;
    }
    while (WaitForInput(request, -1)) {
        if (Repeat([&] { return flock(request, LOCK_EX | LOCK_NB); }) != 0) {
            // A tool is still writing.
            if (!WaitForInput(-1, 1)) return false;
            continue;
        }
        // The lock is kept until the answer has been signalled.
        if (TakeSignal(request)) return answerDue = true;
        Unlock(request);
    }
    return false;
}

std::string ExchangeChannel::ReadRequest() const {
    return ReadText(memory, DataSize - 1);
}

void ExchangeChannel::Answer(uint32_t resultCode, std::string_view reply) {
    if (WriteReply(resultCode, reply))
        GiveBack();
    else
        AnswerNothing();
}

void ExchangeChannel::AnswerNothing() {
    // Code 1 and size 0, without even a closing zero; an empty reply has size 1.
    const std::array<uint32_t, 2> codeAndSize = {1, 0};
    WriteAt(memory, resultOffset, codeAndSize.data(), sizeof codeAndSize);
    GiveBack();
}

bool ExchangeChannel::WriteReply(uint32_t resultCode, std::string_view reply) {
    // The size counts the closing zero: "ok" gives 3, and SendRequest takes the one off again.
    const std::array<uint32_t, 2> codeAndSize = {resultCode, uint32_t(reply.size() + 1)};
    return reply.size() < DataSize && WriteText(memory, reply) &&
           WriteAt(memory, resultOffset, codeAndSize.data(), sizeof codeAndSize);
}

// In this order: unlocked first, the signal could reach the next tool.
void ExchangeChannel::GiveBack() {
    Signal(result);
    Unlock(request);
    // Last, because the listener may go on from here. If it took the lock for a new request before
    // the unlocking above, that would drop the new lock, as both use the same descriptor.
    Raise(answeredSignal);
}

void ExchangeChannel::Stop() {
    if (stopSignal.IsOpen()) Raise(stopSignal);
}

void ExchangeChannel::Close() {
    // The lock on the block goes after both FIFOs, so another engine cannot take over before they
    // are closed here.
    for (Descriptor* file : {&result, &request, &memory, &stopSignal, &answeredSignal}) file->Close();
}

RequestReply SendRequest(const std::string& game, std::string_view text, int limit) {
    const auto end = Clock::now() + milliseconds(limit);
    const auto prefix = GetPrefix(game);
    if (!prefix) return {RequestReply::NoEngine};
    if (text.size() >= ExchangeChannel::DataSize) return {RequestReply::NoRoom};

    // Closed in reverse order, which gives back the locks: the mutex last.
    const Descriptor mutex = OpenFile(*prefix + "_mutex", O_RDWR);
    if (!mutex.IsOpen()) return {RequestReply::NoEngine};
    if (!LockUntil(mutex, end)) return {RequestReply::TimedOut};
    const Descriptor memory = OpenFile(*prefix + "_mem", O_RDWR);
    const Descriptor result = OpenFile(*prefix + "_result", O_RDONLY | O_NONBLOCK);
    // Opening a FIFO for writing without blocking fails when nobody has it open for reading. Files
    // that a dead engine left behind thus give NoEngine at once.
    const Descriptor request = OpenFile(*prefix + "_request", O_WRONLY | O_NONBLOCK);
    if (!memory.IsOpen() || !result.IsOpen() || !request.IsOpen()) return {RequestReply::NoEngine};
    // Waits for the end of a request whose tool has gone; its reply is then dropped.
    if (!LockUntil(request, end)) return {RequestReply::TimedOut};
    // Drops the reply to an earlier request whose tool stopped waiting, before this one is
    // signalled.
    TakeSignal(result);
    if (!WriteText(memory, text)) return {RequestReply::NoRoom};
    if (!Signal(request)) return {RequestReply::NoEngine};
    Unlock(request);

    pollfd reply = {result, POLLIN, 0};
    const auto left = std::chrono::duration_cast<milliseconds>(end - Clock::now()).count();
    // A negative limit would make poll wait for ever: 120 ms past the end, left is -120 and
    // becomes 0.
    const int ready = Repeat([&] { return poll(&reply, 1, int(std::max<int64_t>(left, 0))); });
    if (ready <= 0) return {RequestReply::TimedOut};
    // A hang-up without a byte: the engine has closed its end before it answered.
    if ((reply.revents & POLLIN) == 0) return {RequestReply::NoEngine};
    // Needs no request lock: the mutex, held until the return, keeps other tools from overwriting
    // the reply.
    std::array<uint32_t, 2> codeAndSize{};
    if (Repeat([&] { return pread(memory, codeAndSize.data(), sizeof codeAndSize, resultOffset); }) !=
        ssize_t(sizeof codeAndSize))
        return {RequestReply::NoEngine};
    const auto [code, size] = codeAndSize;
    // The size comes from the file, so it is limited to the data area before memory is taken for
    // it.
    std::string answer(std::min(size, ExchangeChannel::DataSize), '\0');
    if (size > 0) answer.pop_back();
    for (size_t done = 0; done < answer.size();) {
        const ssize_t count =
            Repeat([&] { return pread(memory, answer.data() + done, answer.size() - done, dataOffset + off_t(done)); });
        if (count <= 0) return {RequestReply::NoEngine};
        done += size_t(count);
    }
    return {RequestReply::Answered, code, std::move(answer)};
}

}  // namespace platform
