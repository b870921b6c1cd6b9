#pragma once

#include <optional>

namespace platform {

struct Question;

// Shows the question in a window of its own, in front of the program's window and no larger than that. Nothing when it
// cannot be shown, or when the program is told to end meanwhile.
std::optional<int> ShowDialog(const Question& question);

}  // namespace platform
