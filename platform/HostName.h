#pragma once

#include <string_view>

namespace platform {

/// Whether a host of a file address is this machine. No name at all means this one, too.
bool isLocalHost(std::string_view host);

} // namespace platform
