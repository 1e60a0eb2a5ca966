#pragma once

#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

namespace vt {

using Arguments = std::span<const std::string_view>;

/// One subcommand of the workbench. `run` returns the exit status.
struct Command {
    std::string_view name;
    std::string_view usage; ///< the arguments, as shown to a person
    int (*run)(Arguments arguments);
};

/// Thrown for arguments that make no sense; `main` prints the line and exits with 2.
struct BadArguments : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Thrown for what this machine can't do; `main` prints the line and exits with 1.
struct CommandFailure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

} // namespace vt
