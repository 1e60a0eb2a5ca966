#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {
class Terminal;
}

namespace tidewell {

/// The text asks for a password or passphrase, or deals with one.
bool speaksOfSecret(std::string_view text);

/// All that the rules of a tab read of its screen: the live one, wherever the user has scrolled.
struct SessionScreen {
    /// The line at the cursor, put together again where the edge of the screen broke it.
    std::string line{};
    std::size_t cursor = 0;                    ///< so many bytes of the line stand before the cursor
    std::size_t row = 0;                       ///< where the cursor's own row begins in the line
    std::int64_t rowsAbove = 0, rowsBelow = 0; ///< of the line, around the cursor's own
    bool isAlternate = false;                  ///< a full-screen program shows
    /// So many bytes of the line stand before its last colour or style, where that begins at the cursor or
    /// behind it. What a shell proposes has a look of its own.
    std::optional<std::size_t> lastStyle{};
    /// The lines above that one, the nearest last: three at least, and all down from a command's first one
    /// where that was sought. Without a line there, they are empty.
    std::vector<std::string> above = std::vector<std::string>(3);
    std::int64_t firstRow = 0; ///< the row where that command begins, by a number that stays with it
    std::string below{};       ///< the lines right below, where the command was sought

    /// The same is shown. How far up it was read makes no difference.
    bool operator==(const SessionScreen& other) const;
    bool isBelowTheSame(const SessionScreen& other) const;

    /// What stands above the cursor's own row, the nearest last: three at least, like `above`. A line that
    /// fills the row above seems to go on at the cursor, whatever stands there.
    std::vector<std::string_view> aboveRow() const;
    std::string_view beforeCursor() const { return std::string_view(line).substr(0, cursor); }
    std::string_view behindCursor() const { return std::string_view(line).substr(cursor); }
    /// With nothing behind that place of the line.
    SessionScreen upTo(std::size_t end) const;

    /// The question that the cursor waits right behind, with nothing after it; else empty.
    std::string_view question() const;
    /// The cursor's row speaks of a password, so what is typed may be one.
    bool asksForSecret() const;
    /// The cursor stands right behind something that looks like a shell's prompt.
    bool isAtPrompt() const;
    /// The same with a blank in between, which progress that stands at "45%" doesn't have.
    bool waitsAtPrompt() const { return isAtPrompt() && beforeCursor().ends_with(' '); }
    /// What is typed stands between a prompt and the cursor, whole.
    bool showsAtPrompt(std::string_view typed) const;
    /// How much of what is typed stands before the cursor: all of it, or its end where a pager took the first
    /// keys. Empty while the echo is still to come.
    std::string_view shownOf(std::string_view typed) const;
    /// The line up to where its command begins. Empty where nothing looks like a prompt.
    std::string_view prompt() const;
    /// What stands between the prompt and the cursor. Empty without a prompt.
    std::string_view commandBeforeCursor() const;
    /// What stands behind the prompt: the whole line where nothing looks like one.
    std::string_view wholeCommand() const;
    /// What bash has found for Ctrl+R, as in "(reverse-i-search)`su': sudo ls".
    std::optional<std::string_view> searchedCommand() const;

    /// Tells a row that begins with a prompt.
    using PromptTest = std::function<bool(std::string_view row)>;
    /// Rows above the cursor where the beginning of a command is sought: more than anybody writes, and few
    /// enough for each key.
    static constexpr std::int64_t longestCommand = 1000;
    /// The caller holds the terminal's lock. With a test, the command at the cursor is read whole, if it has
    /// no more than so many rows. That is for keys: above a flood of output nothing is to be sought.
    static SessionScreen of(cobaltine::Terminal& terminal, const PromptTest& beginsWithPrompt = {},
                            std::int64_t longest = longestCommand);
};

} // namespace tidewell
