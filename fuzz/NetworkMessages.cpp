/*
 * Tries the input as a presence and as a user message, then takes out a string, an integer and two
 * values, in the order in which the seeds hold them.
 */
#include "fuzz/Fuzzer.h"
#include "network/client/WireFormat.h"
#include "network/MessageValues.h"
#include "script/values/ZELKVar.h"

namespace {

std::vector<std::string> MakeSeeds() {
    std::string message;
    AppendString(message, "channel");
    AppendInteger(message, 1000);
    AppendValue(message, ZELKVar(1.5f));
    AppendValue(message, ZELKVar("text"));
    // As it stands in the message of a user, and alone.
    return {MakeUserMessage({1, 0}, {2, 0}, {3, 0}, message).substr(40), message};
}

void Read(const std::string& input) {
    ReadPresence(input);
    const auto message = ReadUserMessage(input);
    // An input that is no user message is read as bare data.
    MessageReader reader(message ? message->data : input);
    if (reader.ReadString() && reader.ReadInteger() && reader.ReadValue()) reader.ReadValue();
}

const FuzzTarget target("network-messages", MakeSeeds, Read);

}  // namespace
