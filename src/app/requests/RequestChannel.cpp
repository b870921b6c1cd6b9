/*
 * A listening thread only raises a flag and wakes the main loop, which then fetches the text with
 * TakeRequest.
 */
#include "app/requests/RequestChannel.h"

#include "common/ErrorReport.h"

bool RequestChannel::Start(const std::string& game, std::function<void()> wakeMainLoop) {
    const auto fail = [](int32_t text) {
        ShowCatalogueError("window_error", text, "Window::DoStartUp");
        return false;
    };
    if (!channel.Open(game)) return fail(2);
    const auto listen = [this, wake = std::move(wakeMainLoop)] {
        while (channel.WaitForRequest()) {
            requestPending = true;
            wake();
        }
    };
    if (listener.Start(listen)) return true;
    channel.Close();
    return fail(3);
}

void RequestChannel::Stop() {
    channel.Stop();
    listener.Join();
    // The thread uses the channel until Join returns, so closing has to come after it.
    channel.Close();
    requestPending = false;
}

std::optional<std::string> RequestChannel::TakeRequest() {
    // Cleared before reading, so that a signal during the read stays pending.
    if (!requestPending.exchange(false)) return std::nullopt;
    return channel.ReadRequest();
}
