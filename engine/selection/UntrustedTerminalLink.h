#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>

namespace cobaltine {

/// The target of a link in a terminal's text. Whoever printed it chose it, so it is judged before it opens.
struct UntrustedTerminalLink {
    enum class DenialReason : std::uint8_t {
        malformedURL,
        unsafeCharacters,
        invalidWebURL,
        inaccessibleFile,
        unsafeFile,
        blockedByHost,
    };
    struct Allow {
        std::string url;
        bool operator==(const Allow&) const = default;
    };
    /// To be opened only when the user agrees.
    struct Confirm {
        std::string url;
        bool operator==(const Confirm&) const = default;
    };
    struct Deny {
        DenialReason reason;
        bool operator==(const Deny&) const = default;
    };
    using Decision = std::variant<Allow, Confirm, Deny>;

    std::string string;
    bool isBlockedByHost = false; ///< the application does not want it opened, whatever it is

    Decision decision() const;
    /// What the user is shown of it: for a file its real path, and nothing invisible.
    std::string displayText() const;

    bool operator==(const UntrustedTerminalLink&) const = default;
};

/// What the user is told.
std::string_view message(UntrustedTerminalLink::DenialReason reason);

UntrustedTerminalLink::Decision classifyUntrustedLink(std::string_view link);

/// Characters that are invisible or change what others look like.
bool containsUnsafeLinkCharacters(std::string_view text);
/// The same text with such characters spelt out, as "\u{200B}".
std::string escapeUnsafeLinkCharacters(std::string_view text);

} // namespace cobaltine
