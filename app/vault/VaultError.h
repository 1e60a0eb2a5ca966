#pragma once

#include <string>

namespace tidewell {

/// Why the vault, its sync or an update failed, in words for the user.
struct VaultError {
    enum class Kind {
        server,         ///< the message tells what the server objected to
        unknownAccount, ///< the same: it knows nobody with this e-mail and password
        takenEmail,     ///< the same: another vault has the account
        network,        ///< the message is the connection's own
        crypto,
        wrongPassword,
        corrupted,
        other, ///< something underneath failed; the message is all there is to say
    };

    Kind kind;
    std::string message{};

    bool operator==(const VaultError&) const = default;

    std::string description() const;
};

} // namespace tidewell
