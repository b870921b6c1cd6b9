/*
 * Serves one request from the channel for each call of HandleIncoming. The first word of the text
 * decides whether the script behind the first line is run at once or installed in the scriptorium
 * of the world. The outcome travels back as a code, 0 for success and 1 for failure, with a reply.
 * Compile and run errors become such replies, while other exceptions leave the tool without one
 * and are shown to the user.
 */
#include "app/requests/RequestManager.h"

#include <algorithm>
#include <memory>
#include <sstream>
#include <utility>
#include <vector>

#include "app/requests/RequestChannel.h"
#include "common/Catalogue.h"
#include "common/ErrorReport.h"
#include "common/Numbers.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/machine/ResponseStream.h"
#include "script/machine/ZELKMachine.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"

namespace {

constexpr const char* errorSource = "RequestManager::HandleIncoming";
constexpr const char* textTag = "script_error";

// The first line, in words, and the script behind it. A line that begins with a blank has an empty first word.
struct Request {
    // Words and script are views into the text, which must outlive them; HandleIncoming holds it
    // until the answer is given. "scrp 1 2 3 4", a line break and a script give five words and
    // that script.
    explicit Request(std::string_view text) {
        const size_t lineEnd = std::min(text.find_first_of("\r\n"), text.size());
        std::string_view line = text.substr(0, lineEnd);
        while (!line.empty()) {
            const size_t wordEnd = std::min(line.find_first_of(" \t"), line.size());
            words.push_back(line.substr(0, wordEnd));
            // A run of blanks separates words only once. After the last word the search finds
            // nothing, and the minimum then empties the line and ends the loop.
            line.remove_prefix(std::min(line.find_first_not_of(" \t", wordEnd), line.size()));
        }
        // Without a line break, lineEnd is the size of the text and one more would lie beyond it,
        // where substr throws; the minimum below leaves the script empty instead.
        const size_t lineBreak = text.substr(lineEnd).starts_with("\r\n") ? 2 : 1;
        script = text.substr(std::min(lineEnd + lineBreak, text.size()));
    }

    std::vector<std::string_view> words;
    std::string_view script;
};

RequestResult Succeed(std::string reply) {
    return {0, std::move(reply)};
}
RequestResult Fail(std::string reply) {
    return {1, std::move(reply)};
}

RequestResult Execute(std::string_view source) {
    ZELKCompiler compiler;
    const std::unique_ptr<MacroScript> script = compiler.Compile(source);
    if (!script) return Fail(compiler.DescribeError(source));

    // As much as the channel can carry. What the script does not fill costs nothing.
    constexpr size_t size = platform::ExchangeChannel::DataSize;
    const auto memory = std::make_unique_for_overwrite<char[]>(size);
    ResponseStream response({memory.get(), size});
    ZELKMachine machine;
    try {
        machine.StartScript(*script, AgentHandle(), ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
        machine.SetOutputStream(&response);
        machine.UpdateVM(ZELKMachine::NoLimit);
    } catch (const ZELKMachineRunError& error) {
        std::ostringstream report;
        report << error.what();
        // The reply names the error and then the place in the script where the machine stood.
        script->GetDebugInfo()->WriteErrorContext(machine.GetInstructionStart(), report);
        return Fail(report.str());
    }
    // A reply that did not fit is reported as a failure, not sent cut short.
    if (response.HasOverflowed())
        return Fail("Error: response exceeded the " + std::to_string(response.GetCapacity()) +
                    " byte interface buffer");
    return Succeed(std::string(response.GetText()));
}

RequestResult Install(const Request& request) {
    // The kind and the four numbers of the classifier; further words are ignored.
    if (request.words.size() < 5) return Fail(theCatalogue.GetText(textTag, 5));
    const auto getNumber = [&](size_t word) { return ReadInteger(request.words[word]); };
    const Classifier classifier(getNumber(1), getNumber(2), getNumber(3), getNumber(4));
    ZELKCompiler compiler;
    std::unique_ptr<MacroScript> script = compiler.Compile(request.script);
    if (!script) return Fail(compiler.DescribeError(request.script));
    script->SetClassifier(classifier);
    // Without a world, the reply is the same failure as when the scriptorium refuses the script.
    if (theWorld && theWorld->GetScriptorium().InstallScript(script)) return Succeed(theCatalogue.GetText(textTag, 0));
    return Fail(theCatalogue.GetText(textTag, 1) + classifier.Format(true) + theCatalogue.GetText(textTag, 2));
}

}  // namespace

bool RequestManager::HandleIncoming() {
    const std::optional<std::string> request = theRequestChannel.TakeRequest();
    if (!request) return false;
    isServing = true;
    // The tool is answered before the user: it must not wait for a dialog.
    try {
        const RequestResult result = CarryOut(*request);
        theRequestChannel.Answer(result.code, result.reply);
    } catch (const std::exception& error) {
        theRequestChannel.AnswerNothing();
        ShowExceptionError(error, errorSource);
    } catch (...) {
        theRequestChannel.AnswerNothing();
        ShowErrorMessage("NLE0005: Unknown exception caught in request manager", errorSource);
    }
    // Reached after a caught exception too, so a failed request does not leave the flag set.
    isServing = false;
    return true;
}

RequestResult RequestManager::CarryOut(std::string_view text) {
    const Request request(text);
    // An empty text has no words, and front() must not be called then. Like an unknown kind, it
    // succeeds with an empty reply.
    const std::string_view kind = request.words.empty() ? std::string_view() : request.words.front();
    if (kind == "execute" || kind == "iscr") return Execute(request.script);
    if (kind == "scrp") return Install(request);
    return Succeed("");
}
