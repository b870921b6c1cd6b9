#pragma once

#include <optional>
#include <string>
#include <string_view>

// Passwords that are saved are sealed with a key that lies in the user's private data directory.
namespace platform {

// A text on one line. Nothing when there is no usable key: then nothing may be saved.
std::optional<std::string> ProtectForUser(std::string_view secret);
// A text that was never sealed comes back as it is. Nothing when it was sealed with another key or is damaged.
std::optional<std::string> UnprotectForUser(std::string_view stored);

}  // namespace platform
