#pragma once

#include "engine/selection/LocalLinks.h"
#include "engine/selection/UntrustedTerminalLink.h"

#include <optional>
#include <string>

namespace cobaltine {

/// Whether a link may be opened, and what the user is shown of it.
struct JudgedLink {
    UntrustedTerminalLink target;
    UntrustedTerminalLink::Decision decision;
    std::string displayText;

    /// At once, or when the user agrees.
    bool isAllowed() const { return !std::holds_alternative<UntrustedTerminalLink::Deny>(decision); }
};

/// A link that still has to be judged.
struct UnjudgedLink {
    UntrustedTerminalLink target;
    std::optional<ShellDirectory> pathsFrom =
        {}; ///< the target is a path in a text, which leads on from here

    /// A link in a text may be a path; one that a program made is an address.
    static UnjudgedLink of(std::string_view link, bool isExplicit, const ShellDirectory& directory);

    /// Whether that takes a look at files, which may never end where a network is down.
    bool asksFileSystem() const;
    JudgedLink judge() const;
};

} // namespace cobaltine
