#include "network/MessageValues.h"
#include "network/NetworkImplementation.h"
#include "script/commands/Handlers.h"

namespace {

// With all that stands in front of the message's own bytes.
constexpr size_t longestMessage = 65536;
constexpr size_t envelopeSize = 12;

bool CanBeSent(const ZELKVar& value) {
    return !value.IsList() && !value.IsBlob();
}

// A message to a user who is not there is lost; nobody learns of it.
void Command_WRIT(ZELKMachine& machine) {
    const std::string user = machine.FetchString();
    const std::string channel = machine.FetchString();
    const int32_t number = machine.FetchInteger();
    const ZELKVar first = machine.FetchValue();
    const ZELKVar second = machine.FetchValue();
    if (!CanBeSent(first) || !CanBeSent(second)) ThrowRunError(RunError::CannotSendList);

    std::string message;
    AppendString(message, channel);
    AppendInteger(message, number);
    AppendValue(message, first);
    AppendValue(message, second);
    if (message.size() <= longestMessage - envelopeSize)
        GetNetworkModule().manager.SendScriptMessage(ParseUserId(user), message);
}

const RegisterHandlers registration = {{"NET: WRIT", Command_WRIT}};

}  // namespace
