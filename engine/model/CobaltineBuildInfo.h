#pragma once

#include <optional>
#include <string_view>

namespace cobaltine {

/// Which build of the engine this is, as version control knew it.
struct CobaltineBuildInfo {
    static const std::string_view version;
    static const std::optional<std::string_view> tag;
    static const std::optional<std::string_view> branch;
    static const std::optional<std::string_view> commit;
    static const std::optional<bool> hasUncommittedChanges;
};

} // namespace cobaltine
