#pragma once

#include <string>

namespace tidewell {

/// One account on one sync server.
struct SyncClient {
    std::string baseURL; ///< every endpoint's path is appended to it
    std::string email;   ///< trimmed and lower-cased

    bool operator==(const SyncClient&) const = default;
};

} // namespace tidewell
