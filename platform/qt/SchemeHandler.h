#pragma once

#include <functional>
#include <optional>
#include <string>

namespace platform {

/// The name of a program, empty when there is none. Nothing when the desktop takes too long to tell.
using SchemeHandler = std::optional<std::string>;

/// Looks up the program that opens addresses of this scheme. The answer comes in a later turn of the event
/// loop.
void findSchemeHandler(const std::string& scheme, std::function<void(const SchemeHandler& program)> then);

} // namespace platform
