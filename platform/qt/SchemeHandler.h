#pragma once

#include <functional>
#include <string>

namespace platform {

/// Looks up the name of the program that opens addresses of this scheme. The answer comes in a later turn of
/// the event loop, and is empty when there is none or the desktop takes too long to tell.
void findSchemeHandler(const std::string& scheme, std::function<void(const std::string& name)> then);

} // namespace platform
