/*
 * Checks TcpSocket against a listening socket on the same machine. The tests follow a connection
 * from connecting through sending and receiving to its end, wake a blocked reader from another
 * thread, and make connecting fail by time limit, stop flag, refusal and unknown host.
 */
#include "platform/Sockets.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <chrono>
#include <thread>

using namespace platform;
using std::chrono::milliseconds;

namespace {

// Listens on a loopback port that the system chooses, so that no fixed port can be in use already.
// The address is bound with port 0, and getsockname then tells the real one.
class LocalServer {
  public:
    explicit LocalServer(int backlog) : file(socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        EXPECT_EQ(bind(file, reinterpret_cast<sockaddr*>(&address), size), 0);
        EXPECT_EQ(listen(file, backlog), 0);
        EXPECT_EQ(getsockname(file, reinterpret_cast<sockaddr*>(&address), &size), 0);
        port = ntohs(address.sin_port);
    }
    Descriptor Accept() const { return Descriptor(accept(file, nullptr, nullptr)); }
    int port;

  private:
    Descriptor file;
};

template <typename Action>
milliseconds Measure(Action action) {
    const auto start = std::chrono::steady_clock::now();
    action();
    return std::chrono::duration_cast<milliseconds>(std::chrono::steady_clock::now() - start);
}

}  // namespace

TEST(Sockets, CarryBytesUntilTheOtherSideCloses) {
    const LocalServer server(4);
    const std::atomic<bool> stop = false;
    TcpSocket client;
    ASSERT_TRUE(client.Connect("localhost", server.port, 60'000, stop));
    // The system completes connections that wait in the listen queue, so Connect can return before
    // Accept is called and one thread can do both.
    Descriptor peer = server.Accept();
    EXPECT_EQ(client.WaitReadable(10), TcpSocket::Wait::TimedOut);
    EXPECT_EQ(client.Send("hello", 5), 5);
    char bytes[16];
    ASSERT_EQ(read(peer, bytes, sizeof bytes), 5);
    ASSERT_EQ(write(peer, bytes, 5), 5);
    EXPECT_EQ(client.WaitReadable(60'000), TcpSocket::Wait::Ready);
    EXPECT_EQ(client.Receive(bytes, sizeof bytes), 5);
    peer.Close();
    // A closed connection counts as readable: the Receive that follows returns 0 without waiting.
    EXPECT_EQ(client.WaitReadable(60'000), TcpSocket::Wait::Ready);
    EXPECT_EQ(client.Receive(bytes, sizeof bytes), 0);
    // A peer that is gone is a failure, and no signal that ends the process.
    while (client.Send(bytes, sizeof bytes) > 0) {
    }
    client.Close();
    EXPECT_EQ(client.Receive(bytes, sizeof bytes), -1);
}

TEST(Sockets, ShutDownWakesAReader) {
    const LocalServer server(4);
    const std::atomic<bool> stop = false;
    TcpSocket client;
    ASSERT_TRUE(client.Connect("127.0.0.1", server.port, 60'000, stop));
    std::thread reader([&] {
        char byte;
        EXPECT_EQ(client.Receive(&byte, 1), 0);
        EXPECT_EQ(client.WaitReadable(60'000), TcpSocket::Wait::Ready);
    });
    // Gives the reader time to block in Receive. If it comes later it still gets 0, since the
    // connection stays shut down.
    std::this_thread::sleep_for(milliseconds(20));
    client.ShutDown();
    reader.join();
}

TEST(Sockets, GiveUpInTime) {
    std::atomic<bool> stop = false;
    int closedPort;
    {
        const LocalServer server(0);
        closedPort = server.port;
        // With its queue full, the server leaves further callers without an answer.
        TcpSocket queued[2];
        // Which of these connect depends on how many callers the system queues for a backlog of 0,
        // so the results are not checked.
        for (TcpSocket& socket : queued) socket.Connect("127.0.0.1", server.port, 200, stop);
        TcpSocket client;
        const auto limited = Measure([&] { EXPECT_FALSE(client.Connect("127.0.0.1", server.port, 300, stop)); });
        EXPECT_GE(limited, milliseconds(300));
        EXPECT_LT(limited, milliseconds(30'000));
        std::thread stopper([&] {
            std::this_thread::sleep_for(milliseconds(50));
            stop = true;
        });
        // The stop flag is set after about 50 ms, so returning well before the limit of 60 seconds
        // shows that Connect watches it while it waits.
        EXPECT_LT(Measure([&] { EXPECT_FALSE(client.Connect("127.0.0.1", server.port, 60'000, stop)); }),
                  milliseconds(30'000));
        stopper.join();
    }
    stop = false;
    TcpSocket client;
    // The server went with its block, so nobody listens on this port and the call is refused.
    EXPECT_FALSE(client.Connect("127.0.0.1", closedPort, 60'000, stop));
    // The ending .invalid is reserved and never resolves.
    EXPECT_FALSE(client.Connect("no such host.invalid", 80, 60'000, stop));
    EXPECT_FALSE(client.IsOpen());
}
