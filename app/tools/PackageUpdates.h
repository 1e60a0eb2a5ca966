#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace tidewell::packages {

// Commands for servers with apt or dnf. They run under any login shell.

/// Counts the packages that an upgrade would bring up to date. Needs no rights and asks nobody anything.
std::string countCommand();
/// What that ends with when apt or dnf has failed, perhaps for once.
constexpr int failedCount = 75;
/// The number among the words of the login shell; none when the server could not tell.
std::optional<std::int64_t> countIn(std::string_view output);

/// Brings all packages up to date. Its user says yes or no.
std::string upgradeCommand();

} // namespace tidewell::packages
