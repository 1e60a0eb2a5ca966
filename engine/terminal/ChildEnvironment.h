#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

/// What a program started on the terminal must find in its environment to recognise the terminal, as entries
/// "NAME=value". Of the caller's own variables only those are copied that tell who and where the user is.
std::vector<std::string> getEnvironmentVariables(std::optional<std::string_view> termName, bool trueColor);

} // namespace cobaltine
