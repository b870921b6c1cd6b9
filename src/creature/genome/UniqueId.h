#pragma once

#include <string>
#include <string_view>

// Four groups of five letters and digits ("k3s9a-..."): the part of a name that is not given twice, on any machine. The
// texts go into it, whatever they are.
std::string MakeUniqueId(std::string_view first, std::string_view second);
