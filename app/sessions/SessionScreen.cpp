#include "app/sessions/SessionScreen.h"

#include "engine/reports/TerminalContentSnapshot.h"
#include "engine/terminal/Terminal.h"
#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>
#include <ranges>

namespace tidewell {

namespace {

constexpr std::string_view promptCharacters[] = {"$", "#", "%", ">", "»"};

/// A server can fill the whole scrollback without a line break.
constexpr std::int64_t longestLine = 8192; // columns on either side of the cursor's row

bool endsInPrompt(std::string_view text) {
    text = platform::trimmed(text);
    return std::ranges::any_of(promptCharacters, [&](std::string_view end) { return text.ends_with(end); });
}

/// Where the command begins; 0 without a prompt.
std::size_t firstPromptEnd(std::string_view line) {
    std::size_t end = line.npos;
    for (const std::string_view character : promptCharacters) {
        const std::size_t at = line.find(std::string(character) + " ");
        if (at != line.npos) end = std::min(end, at + character.size() + 1);
    }
    return end == line.npos ? 0 : end;
}

/// The rows around the cursor, in the ring.
class Rows {
  public:
    explicit Rows(cobaltine::Buffer& buffer) : buffer_(buffer), cursor_(buffer.yBase() + buffer.y()) {}

    std::int64_t cursor() const { return cursor_; }

    std::string text(std::int64_t row) const {
        return cobaltine::contentRowText(buffer_, row, buffer_.cols());
    }

    /// With spaces for what was skipped.
    std::string textBeforeCursor() const {
        const std::int64_t columns = buffer_.pendingWrap() ? buffer_.cols() : buffer_.x();
        std::string text = cobaltine::contentRowText(buffer_, cursor_, columns);
        const std::int64_t written = buffer_.lines()[cursor_].trimmedLength(columns);
        return text.append(static_cast<std::size_t>(std::max<std::int64_t>(columns - written, 0)), ' ');
    }

    /// Some shells break long lines themselves, which leaves no mark but a row that is full.
    bool goesOn(std::int64_t row) const {
        if (row < 0 || row + 1 >= buffer_.lines().count()) return false;
        const cobaltine::BufferLine& line = buffer_.lines()[row];
        const std::int64_t last = std::min(buffer_.cols(), line.count()) - 1;
        return buffer_.lines()[row + 1].isWrapped() || line[last].isSpacerTail() ||
               buffer_.cellArena()->leadingScalar(line[last]) != 0;
    }

    std::int64_t longestWay() const { return longestLine / buffer_.cols() + 1; }

  private:
    cobaltine::Buffer& buffer_;
    const std::int64_t cursor_;
};

} // namespace

bool speaksOfSecret(std::string_view text) {
    const std::string lowered = platform::lowercased(text);
    return lowered.contains("password") || lowered.contains("пароль") || lowered.contains("passphrase");
}

std::string_view SessionScreen::question() const {
    if (!platform::trimmed(behindCursor()).empty()) return {};
    std::string_view text = beforeCursor().substr(row);
    if (text.ends_with(' ')) text.remove_suffix(1);
    return text.ends_with(' ') ? std::string_view() : platform::trimmed(text);
}

bool SessionScreen::asksForSecret() const {
    return speaksOfSecret(std::string_view(line).substr(row));
}

bool SessionScreen::isAtPrompt() const {
    return endsInPrompt(beforeCursor());
}

bool SessionScreen::showsAtPrompt(std::string_view typed) const {
    typed = platform::trimmed(typed);
    std::string_view shown = platform::trimmed(beforeCursor());
    if (typed.empty() || !shown.ends_with(typed)) return false;
    shown.remove_suffix(typed.size());
    return endsInPrompt(shown);
}

std::string_view SessionScreen::shownOf(std::string_view typed) const {
    typed = platform::trimmed(typed);
    const std::string_view shown = platform::trimmed(beforeCursor());
    const auto difference = std::ranges::mismatch(typed | std::views::reverse, shown | std::views::reverse);
    typed = {difference.in1.base(), typed.end()};
    return typed.starts_with(' ') ? std::string_view() : typed; // the shell has put another word there
}

std::string_view SessionScreen::prompt() const {
    return std::string_view(line).substr(0, firstPromptEnd(line));
}

std::string_view SessionScreen::commandBeforeCursor() const {
    const std::size_t start = firstPromptEnd(beforeCursor());
    return start == 0 ? std::string_view() : platform::trimmed(beforeCursor().substr(start));
}

std::string_view SessionScreen::wholeCommand() const {
    return platform::trimmed(std::string_view(line).substr(firstPromptEnd(line)));
}

std::optional<std::string_view> SessionScreen::searchedCommand() const {
    const std::string_view text = line;
    const std::size_t sign = text.find("i-search)`");
    if (!text.starts_with('(') || sign == text.npos) return std::nullopt;
    constexpr std::string_view end = "': ";
    const std::size_t found = text.find(end, sign);
    if (found == text.npos) return std::nullopt;
    return text.substr(found + end.size());
}

SessionScreen SessionScreen::of(cobaltine::Terminal& terminal) {
    terminal.terminalLock.preconditionLocked();
    const Rows rows(terminal.buffer());
    const std::int64_t cursor = rows.cursor();
    std::int64_t first = cursor, last = cursor;
    while (cursor - first < rows.longestWay() && rows.goesOn(first - 1)) --first;
    while (last - cursor < rows.longestWay() && rows.goesOn(last)) ++last;

    SessionScreen screen{.rowsAbove = cursor - first,
                         .rowsBelow = last - cursor,
                         .isAlternate = terminal.isCurrentBufferAlternate()};
    for (std::int64_t row = first; row < cursor; ++row) screen.line += rows.text(row);
    screen.row = screen.line.size();
    const std::string before = rows.textBeforeCursor(), whole = rows.text(cursor);
    screen.line += before;
    screen.cursor = screen.line.size();
    if (whole.size() > before.size()) screen.line += whole.substr(before.size());
    for (std::int64_t row = cursor + 1; row <= last; ++row) screen.line += rows.text(row);

    std::int64_t row = cursor;
    for (auto text = screen.above.rbegin(); text != screen.above.rend() && row > 0; ++text)
        *text = rows.text(--row);
    return screen;
}

} // namespace tidewell
