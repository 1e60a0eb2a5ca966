#include "app/sessions/SessionScreen.h"

#include "engine/reports/TerminalContentSnapshot.h"
#include "engine/terminal/Terminal.h"
#include "platform/Characters.h"
#include "platform/Text.h"

#include <algorithm>
#include <ranges>
#include <tuple>
#include <utility>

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

/// Of the lines above the cursor's own, so many are always read. A question needs no more.
constexpr std::ptrdiff_t nearest = 3;

/// The rows around the cursor, in the ring.
class Rows {
  public:
    Rows(cobaltine::Buffer& buffer, const SessionScreen::PromptTest& beginsWithPrompt)
        : buffer_(buffer), beginsWithPrompt_(beginsWithPrompt), cursor_(buffer.yBase() + buffer.y()) {}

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

    /// How much text stands between the cursor and the last change of style behind it, down to the last row
    /// of the line. Two blanks end the text: what stands further right is a prompt there.
    std::optional<std::size_t> textBeforeLastStyle(std::int64_t last) const {
        const std::int64_t columns = buffer_.cols();
        const auto cell = [&](std::int64_t at) {
            const cobaltine::BufferLine& line = buffer_.lines()[at / columns];
            return at % columns < line.count() ? line[at % columns] : cobaltine::PackedCell{};
        };
        std::int64_t at = cursor_ * columns + (buffer_.pendingWrap() ? columns : buffer_.x());
        std::uint16_t style = cell(std::max<std::int64_t>(at - 1, 0)).attribute();
        std::optional<std::size_t> found;
        std::size_t size = 0;
        for (int blanks = 0; at < (last + 1) * columns && blanks < 2; ++at) {
            const cobaltine::PackedCell shown = cell(at);
            if (shown.columns() == 0) continue; // the rest of a wide character
            const std::string text = buffer_.cellArena()->text(shown);
            blanks = shown.hasCharacter() && text != " " ? 0 : blanks + 1;
            if (blanks == 0 && std::exchange(style, shown.attribute()) != shown.attribute()) found = size;
            size += text.size();
        }
        return found;
    }

    /// Some shells break long lines themselves, which leaves no mark but a row that is full. What they draw
    /// at the right edge stands behind a gap, wider than a tab.
    bool goesOn(std::int64_t row) const {
        if (row < 0 || row + 1 >= buffer_.lines().count()) return false;
        const cobaltine::BufferLine& line = buffer_.lines()[row];
        const std::int64_t columns = std::min(buffer_.cols(), line.count());
        if (buffer_.lines()[row + 1].isWrapped() || line[columns - 1].isSpacerTail()) return true;
        const auto isWritten = [&](std::int64_t column) {
            return line[column].columns() == 0 || buffer_.cellArena()->leadingScalar(line[column]) != 0;
        };
        if (!isWritten(columns - 1)) return false;
        int gap = 0;
        for (std::int64_t column = 0; column < columns && gap <= 8; ++column)
            gap = isWritten(column) ? 0 : gap + 1;
        return gap == 0;
    }

    std::int64_t longestWay() const { return longestLine / buffer_.cols() + 1; }

    /// Of the line to which the row belongs. Output that fills its last row seems to go on with the prompt
    /// below it.
    std::int64_t firstOfLine(std::int64_t row) const {
        std::int64_t first = row;
        while (first > row - longestWay() && goesOn(first - 1)) --first;
        for (std::int64_t at = first; beginsWithPrompt_ && first < row && at <= row; ++at)
            if (!buffer_.lines()[at].isWrapped() && beginsWithPrompt_(text(at, std::min(at + 2, row + 1))))
                return at;
        return first;
    }

    /// From `first` up to, not including, `end`.
    std::string text(std::int64_t first, std::int64_t end) const {
        std::string joined;
        for (std::int64_t row = first; row < end; ++row) joined += text(row);
        return joined;
    }

    /// The lines up to the first empty one, each behind a line break.
    std::string textBelow(std::int64_t row) const {
        std::string joined;
        for (++row; row < buffer_.lines().count(); ++row) {
            const std::string line = text(row);
            if (platform::trimmed(line).empty()) break;
            joined += (goesOn(row - 1) ? "" : "\n") + line;
        }
        return joined;
    }

  private:
    cobaltine::Buffer& buffer_;
    const SessionScreen::PromptTest& beginsWithPrompt_;
    const std::int64_t cursor_;
};

} // namespace

bool speaksOfSecret(std::string_view text) {
    const std::string lowered = platform::lowercased(text);
    return lowered.contains("password") || lowered.contains("пароль") || lowered.contains("passphrase");
}

std::vector<std::string_view> SessionScreen::aboveRow() const {
    std::vector<std::string_view> rows(above.begin(), above.end());
    if (row > 0) rows.push_back(beforeCursor().substr(0, row));
    return rows;
}

SessionScreen SessionScreen::upTo(std::size_t end) const {
    SessionScreen part = *this;
    part.line.resize(end);
    part.below.clear();
    return part;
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
    // The upper row of a prompt that fills it stays above the search.
    const std::string_view text = std::string_view(line).substr(line.starts_with('(') ? 0 : row);
    const std::size_t sign = text.find("i-search)`");
    if (!text.starts_with('(') || sign == text.npos) return std::nullopt;
    constexpr std::string_view end = "': ";
    const std::size_t found = text.find(end, sign);
    if (found == text.npos) return std::nullopt;
    return text.substr(found + end.size());
}

bool SessionScreen::operator==(const SessionScreen& other) const {
    const auto own = [](const SessionScreen& screen) {
        return std::tie(screen.line, screen.cursor, screen.row, screen.rowsAbove, screen.rowsBelow,
                        screen.isAlternate);
    };
    return own(*this) == own(other) && isBelowTheSame(other);
}

bool SessionScreen::isBelowTheSame(const SessionScreen& other) const {
    return std::equal(above.end() - nearest, above.end(), other.above.end() - nearest);
}

SessionScreen SessionScreen::of(cobaltine::Terminal& terminal, const PromptTest& beginsWithPrompt,
                                std::int64_t longest) {
    terminal.terminalLock.preconditionLocked();
    const Rows rows(terminal.buffer(), beginsWithPrompt);
    const std::int64_t cursor = rows.cursor(), first = rows.firstOfLine(cursor);
    std::int64_t last = cursor;
    while (last - cursor < rows.longestWay() && rows.goesOn(last)) ++last;

    SessionScreen screen{.line = rows.text(first, cursor),
                         .rowsAbove = cursor - first,
                         .rowsBelow = last - cursor,
                         .isAlternate = terminal.isCurrentBufferAlternate()};
    screen.row = screen.line.size();
    const std::string before = rows.textBeforeCursor(), whole = rows.text(cursor);
    screen.line += before;
    screen.cursor = screen.line.size();
    if (const auto size = rows.textBeforeLastStyle(last)) screen.lastStyle = screen.cursor + *size;
    if (whole.size() > before.size()) screen.line += whole.substr(before.size());
    screen.line += rows.text(cursor + 1, last + 1);

    // In a full-screen program, only text stands further up.
    std::int64_t begin = first;
    if (beginsWithPrompt && !screen.isAlternate && !beginsWithPrompt(screen.line)) {
        const std::int64_t end = std::max<std::int64_t>(first - longest, 0);
        std::string next; // where a prompt may go on that fills the row above
        const auto beginsAbove = [&] {
            std::string text = rows.text(begin - 1);
            const bool begins = beginsWithPrompt(rows.goesOn(begin - 1) ? text + next : text);
            next = std::move(text);
            return begins;
        };
        while (begin > end && !beginsAbove()) --begin;
        begin = begin > end ? begin - 1 : first;
    }
    screen.firstRow = terminal.buffer().linesTop() + begin;
    if (beginsWithPrompt && longest > 0) screen.below = rows.textBelow(last);
    screen.above.clear();
    for (std::int64_t end = first; end > 0 && (end > begin || std::ssize(screen.above) < nearest);) {
        const std::int64_t start = std::max(rows.firstOfLine(end - 1), end > begin ? begin : 0);
        screen.above.push_back(rows.text(start, end));
        end = start;
    }
    screen.above.resize(static_cast<std::size_t>(std::max(std::ssize(screen.above), nearest)));
    std::ranges::reverse(screen.above);
    return screen;
}

} // namespace tidewell
