#pragma once

#include <optional>
#include <string>

namespace cobaltine {

enum class TerminalProgramStatusState { idle, working, done, blocked, error };

/// What a blocked program waits for.
enum class TerminalProgramStatusKind { permission, question, auth };

/// What a program last told about itself or about one of its tasks.
struct TerminalProgramStatus {
    std::string id; ///< a path with "/" between its levels
    TerminalProgramStatusState state = TerminalProgramStatusState::idle;
    std::optional<TerminalProgramStatusKind> kind;
    std::optional<int> progress; ///< in percent
    std::optional<std::string> app;
    std::optional<std::string> effectiveApp; ///< the nearest one up the path, this entry's own first
    std::optional<std::string> title;
    std::optional<std::string> message;

    bool operator==(const TerminalProgramStatus&) const = default;
};

} // namespace cobaltine
