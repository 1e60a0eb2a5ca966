#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

namespace cobaltine {

/// How a link is examined and opened. On the main thread.
struct TerminalLinkPolicy {
    using Open = std::function<void(const std::string& url)>;

    /// Opens what may be opened, perhaps later and after asking the user.
    std::function<void(const std::string& link, const Open& open)> check;
    Open open;
    /// Asks nobody, but may wait for the file system.
    std::function<bool(const std::string& link)> isAllowed;

    /// For links that belong to no view.
    static TerminalLinkPolicy withoutView(bool isExplicit);
};

/// The user wants to open a link.
struct TerminalLinkRequest {
    std::string link;                               ///< as it was found
    std::map<std::string, std::string> params = {}; ///< what the program said of it
    bool isExplicit = false;                        ///< a program made it, it isn't just text
    std::optional<TerminalLinkPolicy> policy = {};  ///< the view's

    TerminalLinkPolicy usedPolicy() const {
        return policy ? *policy : TerminalLinkPolicy::withoutView(isExplicit);
    }
    /// Opens this link or another one.
    void openDefault(const std::optional<std::string>& other = {}) const {
        const TerminalLinkPolicy used = usedPolicy();
        used.check(other.value_or(link), used.open);
    }
    bool isAllowedByDefaultPolicy(const std::optional<std::string>& other = {}) const {
        return usedPolicy().isAllowed(other.value_or(link));
    }
};

} // namespace cobaltine
