#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

/// How far a tab's connection is.
struct SessionState {
    enum class Kind {
        connecting, ///< until the first output after the login
        connected,
        closed,
    };

    Kind kind = Kind::connecting;
    std::optional<int> exitCode{}; ///< of ssh when closed; none when it did not start or a signal ended it

    bool operator==(const SessionState&) const = default;

    bool isClosed() const { return kind == Kind::closed; }
    /// In one word, for people.
    std::string_view name() const;
    /// What a closed tab prints below the old text.
    std::string closedBanner() const;
};

} // namespace tidewell
