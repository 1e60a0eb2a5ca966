#pragma once

#include "app/sessions/RecalledLine.h"
#include "app/sessions/SentInput.h"
#include "app/sessions/SessionScreen.h"

#include <optional>
#include <string>
#include <utility>

namespace tidewell {

/// Knows which line has called a sudo on the host itself, by what was sent and what the screen shows.
///
/// Whoever has gone on from there calls none until the next login: only the screen could tell that they are
/// back, and the other side prints there.
class SudoCalls {
  public:
    /// A login may begin with such a line, which is the application's own and stands nowhere.
    explicit SudoCalls(std::optional<std::string> line = {}) : line_(std::move(line)) {}

    /// The user is about to send something.
    void sent(const SessionScreen& screen, const SentInput& input);
    /// After output: the shell may only now show what it runs.
    void look(const SessionScreen& screen);

    /// The last thing sent, if it calls sudo here and is not answered yet.
    std::optional<std::string> line() const { return hasLeft_ ? std::nullopt : line_; }
    void answered() { line_.reset(); }

  private:
    /// A line that only the shell knows whole, like "!42".
    struct Unseen {
        std::string line;
        SessionScreen screen; ///< at its Return
    };

    void noteSent(const std::optional<std::string>& typed, const SessionScreen& screen);

    std::optional<std::string> line_;
    RecalledLine recalled_;
    bool hasFound_ = false; ///< the last Return may only have put a line there, for the next one to run
    bool isFound_ = false;  ///< the line may have begun so
    /// At the last Return, until the next line begins: the shell may still change the line, or have to show
    /// it.
    std::optional<SessionScreen> sentScreen_;
    std::optional<Unseen> unseen_;      ///< until the shell has shown it
    bool hasLeft_ = false;              ///< a line led to another machine
    std::optional<std::string> server_; ///< as the shell's first prompt names it; empty where it names none
};

} // namespace tidewell
