#pragma once

#include <string>
#include <variant>

namespace cobaltine {

/// What a host makes of a path in a terminal's text.
struct TerminalLocalLinkResolution {
    struct UseDefault {
        bool operator==(const UseDefault&) const = default;
    };
    struct Blocked {
        bool operator==(const Blocked&) const = default;
    };
    struct File {
        std::string url;
        bool operator==(const File&) const = default;
    };

    std::variant<UseDefault, Blocked, File> value;

    bool operator==(const TerminalLocalLinkResolution&) const = default;
};

} // namespace cobaltine
