#include "network/client/NetThread.h"

#include <cerrno>
#include <cstdio>

bool NetThread::Start(std::function<void()> body) {
    if (thread.Start(std::move(body))) return true;
    std::fprintf(stderr, "VorelPALThread: CreateThread failed (error %lu)\n", static_cast<unsigned long>(errno));
    return false;
}
