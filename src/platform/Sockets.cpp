/*
 * Makes a TCP connection that can be given up at any moment, then moves bytes over it with
 * blocking calls. Connect has the host looked up on a thread of its own and tries the addresses in
 * turn without blocking, looking at the stop flag between short waits. The flag matters only to
 * Connect: later, ShutDown wakes the blocked calls, and Close follows once they have returned.
 */
#include "platform/Sockets.h"

#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>

#include "platform/Descriptor.h"
#include "platform/Threads.h"

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

// How often a wait looks whether it is to stop.
constexpr milliseconds step(50);

using Addresses = std::unique_ptr<addrinfo, void (*)(addrinfo*)>;

// Shared with the thread that looks the host up, which outlives a caller that has given up.
struct LookUp {
    // Covers both the flag and the addresses.
    std::mutex guard;
    std::condition_variable changed;
    bool done = false;
    Addresses addresses{nullptr, freeaddrinfo};
};

// A name server that is silent holds the system's look-up for minutes, and nothing can interrupt it.
Addresses FindAddresses(const std::string& host, int port, const std::atomic<bool>& stop) {
    // The thread holds its own reference and copies of host and port, so it uses nothing of a
    // caller that has left.
    const auto lookUp = std::make_shared<LookUp>();
    Thread thread;
    const bool started = thread.Start([lookUp, host, service = std::to_string(port)] {
        addrinfo hints{};
        hints.ai_socktype = SOCK_STREAM;
        hints.ai_flags = AI_NUMERICSERV;
        addrinfo* found = nullptr;
        if (getaddrinfo(host.c_str(), service.c_str(), &hints, &found) != 0) found = nullptr;
        const std::lock_guard lock(lookUp->guard);
        lookUp->addresses.reset(found);
        lookUp->done = true;
        lookUp->changed.notify_one();
    });
    std::unique_lock lock(lookUp->guard);
    while (started && !stop && !lookUp->done) lookUp->changed.wait_for(lock, step);
    // Still under the lock. After a stop this is usually empty; a list that arrives later stays in
    // the shared object and is freed with it.
    return std::move(lookUp->addresses);
}

// Waits in steps of 50 ms, so stop is noticed within about one step, whatever the limit. A limit
// of 0 fails without a look.
bool FinishConnecting(int file, int limit, const std::atomic<bool>& stop) {
    const auto end = Clock::now() + milliseconds(limit);
    while (!stop && Clock::now() < end) {
        pollfd connecting = {file, POLLOUT, 0};
        const int ready = poll(&connecting, 1, int(step.count()));
        if (ready < 0 && errno != EINTR) return false;
        if (ready <= 0) continue;
        // Writable only means that the attempt is over; whether it succeeded is in SO_ERROR.
        int error = 0;
        socklen_t size = sizeof error;
        return getsockopt(file, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0;
    }
    return false;
}

Descriptor ConnectTo(const addrinfo& address, int limit, const std::atomic<bool>& stop) {
    Descriptor file(socket(address.ai_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, address.ai_protocol));
    if (!file.IsOpen()) return {};
    if (connect(file, address.ai_addr, address.ai_addrlen) != 0 &&
        (errno != EINPROGRESS || !FinishConnecting(file, limit, stop)))
        return {};
    const int on = 1;
    // Seconds and microseconds: a Send that can pass nothing on for a minute fails. Receive has no
    // such limit; WaitReadable is there for that.
    const timeval sendLimit = {60, 0};
    setsockopt(file, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
    setsockopt(file, SOL_SOCKET, SO_SNDTIMEO, &sendLimit, sizeof sendLimit);
    // Back to blocking, which Receive and Send rely on.
    if (fcntl(file, F_SETFL, fcntl(file, F_GETFL) & ~O_NONBLOCK) != 0) return {};
    return file;
}

}  // namespace

// The old connection goes first, so a failure leaves the socket closed. The limit counts for each
// address: three silent ones at 5000 ms take 15 s. The look-up before has no limit but stop.
bool TcpSocket::Connect(const std::string& host, int port, int limit, const std::atomic<bool>& stop) {
    Close();
    const Addresses addresses = FindAddresses(host, port, stop);
    for (const addrinfo* address = addresses.get(); address && !stop; address = address->ai_next) {
        Descriptor connected = ConnectTo(*address, limit, stop);
        if (!connected.IsOpen()) continue;
        file = std::move(connected);
        return true;
    }
    return false;
}

TcpSocket::Wait TcpSocket::WaitReadable(int limit) {
    pollfd input = {file, POLLIN, 0};
    const int ready = Repeat([&] { return poll(&input, 1, limit); });
    // An error on the connection counts as ready too; the next Receive reports it.
    return ready < 0 || (input.revents & POLLNVAL) ? Wait::Failed : ready == 0 ? Wait::TimedOut : Wait::Ready;
}

ssize_t TcpSocket::Receive(void* to, size_t count) {
    return Repeat([&] { return recv(file, to, count, 0); });
}

// May take fewer bytes than given; the caller sends the rest. MSG_NOSIGNAL turns a lost peer into
// an error instead of SIGPIPE.
ssize_t TcpSocket::Send(const void* from, size_t count) {
    return Repeat([&] { return send(file, from, count, MSG_NOSIGNAL); });
}

// The descriptor stays open, so its number cannot pass to another file while other threads still
// use it.
void TcpSocket::ShutDown() {
    shutdown(file, SHUT_RDWR);
}

void TcpSocket::Close() {
    file.Close();
}

}  // namespace platform
