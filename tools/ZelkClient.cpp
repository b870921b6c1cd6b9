#include <signal.h>

#include <cstdio>
#include <iostream>
#include <iterator>
#include <string>

#include "platform/ExchangeChannel.h"

// Sends standard input to a running engine and prints what comes back. Ends with the result code of the request, or
// with 2 when there was no answer.
int main(int argc, char** argv) {
    if (argc < 2 || argc > 3) {
        std::cerr << "zelk GAME [REQUEST] <SCRIPT\n"
                     "REQUEST is the request line, \"execute\" when left out; for example \"scrp 3 9 1 1000\".\n";
        return 2;
    }
    signal(SIGPIPE, SIG_IGN);
    const std::string script(std::istreambuf_iterator<char>(std::cin), {});
    const auto reply =
        platform::SendRequest(argv[1], (argc > 2 ? argv[2] : std::string("execute")) + "\n" + script, 30'000);
    switch (reply.outcome) {
        case platform::RequestReply::Answered:
            std::cout << reply.text << std::flush;
            return std::cout ? int(reply.resultCode) : 2;
        case platform::RequestReply::NoEngine:
            std::cerr << "zelk: no engine runs the game " << argv[1] << ", or it has just ended\n";
            return 2;
        case platform::RequestReply::TimedOut:
            std::cerr << "zelk: no answer within 30 seconds; the request may still be carried out\n";
            return 2;
        case platform::RequestReply::NoRoom:
            std::cerr << "zelk: no room for the request\n";
            return 2;
    }
    return 2;
}
