#include <signal.h>
#include <unistd.h>

#include <cstdio>
#include <iostream>
#include <iterator>
#include <sstream>
#include <string>

#include "platform/ExchangeChannel.h"
#include "platform/TextEncoding.h"

namespace {

constexpr const char* usage =
    "zelk GAME [REQUEST] <SCRIPT\n"
    "Runs the script in the running game and prints what it writes. GAME is its name in machine.cfg.\n"
    "REQUEST is the request line, \"execute\" when left out. \"scrp 2 5 1 1000\" installs the script instead, for the\n"
    "event 1000 of the agents 2 5 1.\n";

// As files of a game have them, with several scripts in one.
bool HoldsEventScript(const std::string& script) {
    std::istringstream lines(script);
    for (std::string line, word; std::getline(lines, line); word.clear())
        if (std::istringstream(line) >> word && word == "scrp") return true;
    return false;
}

}  // namespace

// Sends standard input to a running engine and prints what comes back. Ends with the result code of the request, or
// with 2 when there was no answer.
int main(int argc, char** argv) {
    const bool asksForHelp = argc == 2 && argv[1] == std::string("--help");
    if (argc < 2 || argc > 3 || asksForHelp) {
        (asksForHelp ? std::cout : std::cerr) << usage;
        return asksForHelp ? 0 : 2;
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
            if (reply.resultCode != 0 && argc == 2 && HoldsEventScript(script))
                std::cerr << "\nzelk: a script for an event goes alone, without the lines \"scrp\" and \"endm\": zelk "
                          << argv[1] << " \"scrp FAMILY GENUS SPECIES EVENT\" <SCRIPT\n"
                          << "A whole file of the game is installed by JECT, as in: echo 'ject \"dot.zlk\" 7' | zelk "
                          << argv[1] << "\n";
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
