#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "network/client/CZandorClient.h"

// Users as scripts and file names know them: "12345+2". Empty for nobody.
std::string FormatUserId(const ZandorId& id);
// Nobody when the text is not of that form.
ZandorId ParseUserId(std::string_view text);
// What stands between the last "-" and the last "." of the name.
std::string UserIdTextFromFileName(std::string_view name);

// What users send one another: files, through two directories, and messages for scripts.
//
// Files may hold creatures that exist nowhere else. One that leaves is deleted only when it has reached the server, and
// one that arrives is kept until it is written.
class NetManager {
  public:
    static constexpr std::string_view WarpExtension = "warp";
    static constexpr int32_t DefaultPort = 49152;

    // Sorts what the client has received.
    void PumpIncoming();
    // Sends the files that lie in the directory for that.
    void SendOutbox();
    void Disconnect();

    // A new path for a file that goes to the user: write the file elsewhere and rename it. Empty when the text names
    // nobody.
    std::string MakeOutboxFileName(std::string_view user);

    // Sends it to the scripts of another user. False when the client cannot.
    bool SendScriptMessage(const ZandorId& recipient, std::string_view body);
    struct ScriptMessage {
        std::string sender;
        std::string body;
    };
    std::vector<ScriptMessage> TakeScriptMessages();

    CZandorClient client;
    ZandorLogin login{"localhost", DefaultPort, {}, {}};  // for the next connection
    // They end with a separator; empty until there is a user.
    std::string warpOutDirectory;
    std::string warpInDirectory;

  private:
    std::string MakeWarpFileName(const std::string& directory, const std::string& user);
    bool StoreFile(const ZandorUserMessage& message);
    void SendFile(const std::string& path);
    void DeleteDeliveredFiles();
    // Once for each file and connection.
    void Report(const std::string& path, const std::string& message);

    int32_t fileCounter = 0;
    std::vector<ScriptMessage> scriptMessages;
    bool isStoringReported = false;
    // Of the present connection.
    std::map<std::string, uint64_t> filesUnderWay;  // and how many bytes have to arrive until one is there
    std::set<std::string> reportedFiles;
};
