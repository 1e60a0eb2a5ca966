#pragma once

#include "app/sessions/RecalledLine.h"
#include "app/sessions/SentInput.h"
#include "app/sessions/SessionScreen.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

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
    /// That may have more lines than the screen was read for.
    bool awaitsEcho(const SessionScreen& screen) const;

    /// The last thing sent, if it calls sudo here and is not answered yet.
    std::optional<std::string> line() const { return hasLeft_ || !isHere_ ? std::nullopt : line_; }
    void answered() { line_.reset(); }

  private:
    /// A line that only the shell knows whole, like "!42".
    struct Unseen {
        std::string line;
        SessionScreen screen; ///< at its Return
    };

    void noteSent(const std::optional<std::string>& typed, const SessionScreen& screen);
    void noteWhere(const std::vector<std::string>& lines, const SessionScreen& screen);
    bool wasShown(std::string_view sent) const;
    /// The prompt is one of the shell at the login, which has shown its own, for all that it tells.
    bool isHome(std::string_view prompt) const;

    std::optional<std::string> line_;
    /// The present command as far as it is sent; none where the shell has had a hand in it.
    std::optional<std::string> command_ = "";
    bool goesOn_ = false;  ///< the present line is not its first
    bool isAhead_ = false; ///< it was begun before its prompt was there
    RecalledLine recalled_;
    bool hasFound_ = false; ///< the last Return may only have put a line there, for the next one to run
    bool isFound_ = false;  ///< the line may have begun so
    /// At the last Return, until the next line begins: the shell may still change the line, or have to show
    /// it.
    std::optional<SessionScreen> sentScreen_;
    bool isRecalled_ = false;      ///< and only the shell knows that line
    std::optional<Unseen> unseen_; ///< until the shell has shown it
    bool hasLeft_ = false;         ///< a line led to another machine
    bool isHere_ = true;           ///< by the prompt of the last line
    /// The names in the shell's first prompt, which stand in each later one, too.
    std::optional<std::vector<std::string>> home_;
    bool hasSeenPrompt_ = false; ///< a line has begun behind one of that shell
    bool isHomeUnseen_ = false;  ///< a command was sent before that, and may have led away
};

} // namespace tidewell
