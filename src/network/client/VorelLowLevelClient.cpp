#include "network/client/VorelLowLevelClient.h"

#include <cstring>
#include <new>

VorelLowLevelClient::VorelLowLevelClient(std::unique_ptr<VorelSocket> connectedSocket,
                                         VorelLowLevelClientHandlers& handlers)
    : socket(std::move(connectedSocket)), handlers(handlers), canRead(reader.Start([this] { ReadMessages(); })) {}

VorelLowLevelClient::~VorelLowLevelClient() {
    active = false;
    socket->Stop();
    transactions.FailAll();
    reader.Join();
}

std::shared_ptr<VorelTransactionPoll> VorelLowLevelClient::StartTransaction(VorelMessageHeader question,
                                                                            std::string_view data, size_t fixedSize) {
    auto poll = std::make_shared<VorelTransactionPoll>();
    question.transactionId = transactions.Add(poll, fixedSize);
    question.dataLength = uint32_t(data.size());
    if (question.transactionId == 0) {
        poll->Fail();
    } else if (!socket->Send(question.Write().append(data))) {
        transactions.Take(question.transactionId);
        poll->Fail();
    }
    return poll;
}

void VorelLowLevelClient::Cancel(VorelTransactionPoll& poll) {
    transactions.Cancel(poll);
    poll.Fail();
}

void VorelLowLevelClient::ReadMessages() {
    const char* failure = nullptr;
    while (!failure) try {
            failure = ReadMessage();
        } catch (const std::bad_alloc&) {
            failure = "No memory for a message";
        }
    failureReason = failure;
    active = false;
    transactions.FailAll();
    handlers.HandleDisconnected();
}

// Null when the next message can be read.
const char* VorelLowLevelClient::ReadMessage() {
    VorelMessageHeader header;
    if (!socket->ReadExact(&header, sizeof header)) return "Read failure";
    if (header.transactionId != 0) return ReadAnswer(header);
    return handlers.HandleMessage(header, *socket) ? nullptr : "Error in higher-level handler";
}

const char* VorelLowLevelClient::ReadAnswer(const VorelMessageHeader& header) {
    if (header.dataLength > VorelMessageHeader::MostData) return "Exceeded max dynamic data";
    const auto expected = transactions.Take(header.transactionId);
    const size_t rest = (expected ? expected->fixedSize - sizeof header : 0) + header.dataLength;
    if (!expected || !expected->poll) return socket->Skip(rest) ? nullptr : "Read failure in unknown tx response";
    // Nobody else knows the question any more: whatever goes wrong here, it is over.
    const auto fail = [](VorelTransactionPoll* poll) { poll->Fail(); };
    const std::unique_ptr<VorelTransactionPoll, decltype(fail)> poll(expected->poll.get());
    std::string answer = header.Write();
    answer.resize(sizeof header + rest);
    if (!socket->ReadExact(answer.data() + sizeof header, rest)) return "Read failure in tx response";
    poll->Complete(std::move(answer));
    return nullptr;
}
