#include <signal.h>
#include <unistd.h>

#include <cstdio>
#include <iostream>
#include <iterator>
#include <string>

#include "platform/ExchangeChannel.h"
#include "platform/TextEncoding.h"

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
    // The game's letters have 8 bits. Scripts may be written in them, or as everything else is today.
    const bool isUtf8 = platform::IsUtf8(script);
    const std::string request = isUtf8 ? platform::FromUtf8(script) : script;
    const auto reply =
        platform::SendRequest(argv[1], (argc > 2 ? argv[2] : std::string("execute")) + "\n" + request, 30'000);
    switch (reply.outcome) {
        case platform::RequestReply::Answered:
            // Not all that scripts write is text: without a sign that it is, files get it as it comes.
            std::cout << (isatty(STDOUT_FILENO) || (isUtf8 && request != script) ? platform::ToUtf8(reply.text)
                                                                                 : reply.text)
                      << std::flush;
            return std::cout ? int(reply.resultCode) : 2;
        case platform::RequestReply::NoEngine:
            std::cerr << "zelk: no engine runs the game " << argv[1] << ", or it has just ended\n";
            return 2;
        case platform::RequestReply::TimedOut:
            std::cerr << "zelk: no answer within 30 seconds; the game may be waiting for an answer to its window. The "
                         "request may still be carried out\n";
            return 2;
        case platform::RequestReply::NoRoom:
            std::cerr << "zelk: no room for the request\n";
            return 2;
    }
    return 2;
}
