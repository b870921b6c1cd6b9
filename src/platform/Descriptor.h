#pragma once

#include <unistd.h>

#include <cerrno>
#include <utility>

namespace platform {

// Owns a file descriptor.
class Descriptor {
  public:
    Descriptor() = default;
    explicit Descriptor(int value) : value(value) {}
    Descriptor(Descriptor&& other) noexcept : value(std::exchange(other.value, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        if (this != &other) {
            Close();
            value = std::exchange(other.value, -1);
        }
        return *this;
    }
    ~Descriptor() { Close(); }

    bool IsOpen() const { return value >= 0; }
    operator int() const { return value; }
    // Leaves errno as it is: the caller may still have to say why something else failed.
    void Close() {
        const int error = errno;
        if (IsOpen()) close(std::exchange(value, -1));
        errno = error;
    }

  private:
    int value = -1;
};

// Repeats a system call that a signal has interrupted.
template <typename Call>
auto Repeat(Call call) {
    auto result = call();
    while (result == -1 && errno == EINTR) result = call();
    return result;
}

}  // namespace platform
