#pragma once

#include "app/sessions/RecalledLine.h"
#include "app/sessions/SentInput.h"
#include "app/sessions/SessionScreen.h"
#include "app/sessions/ShellPrompt.h"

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
    /// A login may begin with such a line, which is the application's own and stands nowhere. `home` is that
    /// of the login before.
    explicit SudoCalls(std::optional<std::string> line = {}, std::optional<ShellPrompt> home = {})
        : line_(std::move(line)), home_(std::move(home)) {}

    /// The first prompt of the login's own shell.
    const std::optional<ShellPrompt>& home() const { return login_ ? login_ : home_; }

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

    void begin(const SessionScreen& screen);
    void missUnseen(const SessionScreen& screen);
    void noteShown(const SentInput& input, const SessionScreen& screen);
    bool mayHoldWayOut(const SessionScreen& screen) const;
    std::optional<ShellPrompt> promptOf(std::string_view line,
                                        const std::vector<std::string_view>& rows) const;
    ShellPrompt promptAt(std::string_view row, std::string_view above) const;
    std::vector<std::string> readings(SessionScreen screen) const;
    void noteSent(const std::optional<std::string>& typed, const std::vector<std::string>& lines,
                  const SessionScreen& screen);
    bool awaitsHome() const { return !home_ || !login_; }
    void noteWhere(const std::vector<std::string>& lines, bool isAlternate);
    void findPrompt(const std::vector<std::string_view>& rows, const SessionScreen& screen);
    bool wasShown(std::string_view sent) const;

    std::optional<std::string> line_;
    /// The present command as far as it is sent; none where the shell has had a hand in it.
    std::optional<std::string> command_ = "";
    RecalledLine recalled_;
    bool hasFound_ = false; ///< the last Return may only have put a line there, for the next one to run
    /// At the last Return, until the next line begins: the shell may still change the line, or have to show
    /// it.
    std::optional<SessionScreen> sentScreen_;
    std::optional<Unseen> unseen_;      ///< until the shell has shown it
    bool hasLeft_ = false;              ///< a line led to another machine
    bool hasStayed_ = false;            ///< the latest line can't have led anywhere
    bool isWhereItWas_ = false;         ///< the present command follows such a line
    std::optional<ShellPrompt> prompt_; ///< of the present command; none where it is typed ahead
    /// Before the line that calls sudo. Some shells leave a mere sign of it there later.
    bool hasShownPrompt_ = false;
    std::optional<ShellPrompt> login_; ///< the first one of the login's own shell
    /// The same for the shell that is used now, and for the login before until this one has its own.
    std::optional<ShellPrompt> home_;
    bool isHere_ = true; ///< by the latest prompt that tells
};

} // namespace tidewell
