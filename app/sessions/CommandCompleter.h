#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

/// Proposes how a typed command line could go on: as a command sent before, else as a common one.
///
/// All tabs share one, for the main thread. The history is never written to disk, and lines that may hold a
/// secret don't enter it.
class CommandCompleter {
  public:
    /// Takes note of a line that the user sent.
    void remember(std::string_view line);

    /// The whole proposed line.
    std::optional<std::string> completion(std::string_view typed) const;

  private:
    std::deque<std::string> history_; ///< oldest first, no two equal
};

} // namespace tidewell
