#pragma once

#include "app/vault/VaultData.h"
#include "platform/Time.h"

#include <optional>

namespace tidewell {

/// How long it takes to connect to a server, without the time to look up its name.
struct ConnectTime {
    bool isDirect = true; ///< what ssh's settings put behind another server can't be measured
    std::optional<platform::Duration> time{}; ///< none when nobody answers

    /// Goes where ssh would go. Waits for that, so it is for a thread of its own.
    static ConnectTime measure(const HostEntry& host);
};

} // namespace tidewell
