#include "network/client/VorelSocket.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int connectLimit = 10'000;  // milliseconds for each address
constexpr int silenceLimit = 90'000;
constexpr int loginSilenceLimit = 30'000;
// Whoever ends a login waits that long at most.
constexpr int loginStep = 50;

constexpr size_t leastRead = 1024;
constexpr size_t mostRead = 256 * 1024;
constexpr size_t mostQueued = 64 * 1024 * 1024;

}  // namespace

bool VorelSocket::Connect(const std::string& host, int port, const std::atomic<bool>& stop) {
    return socket.Connect(host, port, connectLimit, stop);
}

bool VorelSocket::Fill(size_t wanted) {
    wanted = std::max(wanted, leastRead);
    if (GetBufferedCount() >= wanted) return true;
    received.erase(0, std::exchange(readPosition, 0));
    const size_t before = received.size();
    received.resize(before + std::min(wanted - before, mostRead));
    const ssize_t count = socket.Receive(received.data() + before, received.size() - before);
    received.resize(before + size_t(std::max<ssize_t>(count, 0)));
    return count > 0;
}

bool VorelSocket::ReadExact(void* to, size_t count) {
    auto* target = static_cast<char*>(to);
    while (count > 0) {
        if (GetBufferedCount() == 0 &&
            (socket.WaitReadable(silenceLimit) != platform::TcpSocket::Wait::Ready || !Fill(count)))
            return false;
        const size_t taken = std::min(count, GetBufferedCount());
        std::memcpy(target, received.data() + readPosition, taken);
        readPosition += taken;
        target += taken;
        count -= taken;
    }
    return true;
}

bool VorelSocket::Skip(uint64_t count) {
    char bytes[4096];
    while (count > 0) {
        const auto taken = size_t(std::min<uint64_t>(count, sizeof bytes));
        if (!ReadExact(bytes, taken)) return false;
        count -= taken;
    }
    return true;
}

bool VorelSocket::WaitForBytes(size_t count, const std::atomic<bool>& stop) {
    for (int silence = 0; GetBufferedCount() < count; silence += loginStep) {
        if (stop || silence >= loginSilenceLimit) return false;
        const auto result = socket.WaitReadable(loginStep);
        if (result == platform::TcpSocket::Wait::TimedOut) continue;
        if (result == platform::TcpSocket::Wait::Failed || !Fill(count)) return false;
        silence = 0;
    }
    return true;
}

bool VorelSocket::Send(std::string bytes) {
    if (bytes.empty()) return true;
    const std::lock_guard lock(guard);
    if (failed) return false;
    if (!hasWriter) hasWriter = writer.Start([this] { WriteQueue(); });
    if (!hasWriter || bytes.size() > mostQueued - queuedSize) {
        failed = true;
        queue.clear();
        queuedSize = 0;
        // The reader learns it at once, and ends the connection.
        socket.ShutDown();
        wakeWriter.notify_one();
        return false;
    }
    queuedSize += bytes.size();
    queue.push_back(std::move(bytes));
    wakeWriter.notify_one();
    return true;
}

void VorelSocket::WriteQueue() {
    std::unique_lock lock(guard);
    while (true) {
        wakeWriter.wait(lock, [this] { return failed || !queue.empty(); });
        if (failed) return;
        const std::string bytes = std::move(queue.front());
        queue.pop_front();
        queuedSize -= bytes.size();
        lock.unlock();
        size_t position = 0;
        while (position < bytes.size()) {
            const ssize_t count = socket.Send(bytes.data() + position, bytes.size() - position);
            if (count <= 0) break;
            position += size_t(count);
        }
        lock.lock();
        if (position == bytes.size()) continue;
        failed = true;
        queue.clear();
        queuedSize = 0;
        socket.ShutDown();
    }
}

void VorelSocket::Stop() {
    // Wakes the writer, and whoever reads.
    socket.ShutDown();
    {
        const std::lock_guard lock(guard);
        failed = true;
        wakeWriter.notify_one();
    }
    writer.Join();
}
