#pragma once

#include <functional>
#include <span>
#include <string_view>

namespace tidewell {

/// Checks on the user's own machine that what the program stands on works: one line for each check, then a
/// last line.
class SelfTest {
  public:
    struct Check {
        std::string_view label;
        std::function<bool()> passes;
    };

    /// True when every check passed.
    static bool run();
    static bool run(std::span<const Check> checks);
};

} // namespace tidewell
