#pragma once

#include "platform/Time.h"

#include <cstdint>
#include <optional>
#include <string>

namespace tidewell {

/// How long a TCP connect to the address takes, without the time to look up its name; none when nobody
/// answers. Waits for that, so it is for a thread of its own.
std::optional<platform::Duration> measuredConnect(const std::string& address, std::int64_t port);

} // namespace tidewell
