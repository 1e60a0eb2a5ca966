#pragma once

#include "app/sessions/SessionScreen.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tidewell {

/// Reads a command line off the screen. Its prompt may look like anything: it is what stood before the cursor
/// at the line's first key. But the shell may have put a line there before that key, and then only the
/// prompts before tell where it begins. So a line has several readings, and nobody can tell which one is
/// right.
class RecalledLine {
  public:
    /// The line's first key is about to be sent.
    void begins(const SessionScreen& screen);

    /// The row begins with a prompt where lines have begun.
    bool beginsWithPrompt(std::string_view row) const;
    /// Of the line at the cursor, at its first key. Nothing but that place tells one without a sign like "$".
    std::string_view prompt(const SessionScreen& screen) const;
    /// There is no new one: the shell asks for more of the command above, like a text up to its "EOF".
    bool wantsMore(const SessionScreen& screen) const;
    /// Without what the shell shows before such a line, as in "> EOF".
    static std::string_view withoutSign(std::string_view row);

    /// What the row may have for a command, if it begins with a prompt.
    std::vector<std::string> behindPrompts(std::string_view row) const;
    /// The line alone, without the prompt of its first key: a folder in that may be called "ssh". What the
    /// prompt has grown by since then is still there.
    SessionScreen withoutPrompt(const SessionScreen& screen) const;
    /// What the line at the cursor may be.
    std::vector<std::string> readings(const SessionScreen& screen) const;
    /// The same for the last command above the cursor, which was sent. Its output follows.
    std::vector<std::string> sentReadings(const SessionScreen& screen) const;
    /// The same behind output without a line break. Bash writes a line as far to the right as behind its
    /// prompt alone, which then shows "{"ok"ssh there".
    std::vector<std::string_view> onTopOfOutput(const SessionScreen& screen) const;
    /// What the shell has made of a line like "!42": it shows that below, and runs it.
    static std::optional<std::string> completed(std::string_view line, const SessionScreen& screen);

  private:
    void remember(std::string_view prompt);
    std::string_view promptOf(std::string_view line) const;
    std::vector<std::string> behindLastPrompt(std::span<const std::string_view> rows) const;

    std::vector<std::string> prompts_; ///< the latest last
};

} // namespace tidewell
