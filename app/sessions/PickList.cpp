#include "app/sessions/PickList.h"

#include "app/sessions/SessionScreen.h"
#include "engine/reports/TerminalContentSnapshot.h"
#include "platform/Regex.h"
#include "platform/Text.h"

#include <algorithm>
#include <span>

namespace tidewell {

namespace {

using Row = cobaltine::TerminalContentRowSnapshot;

/// fzf counts what fits, beside what is sought or in the next row: "  3/20 +S ────".
bool isCount(std::string_view text) {
    static const auto expression = platform::Regex::compile(R"(^\W*\d+/\d+( [+-]\w| \([\d/%]+\))*\W*$)");
    return expression->matcher(platform::utf16FromUtf8(text)).find();
}

/// The cursor stands where the user types what fzf or fish seeks.
bool isSearch(std::span<const Row> rows, std::size_t cursor, std::int64_t column) {
    if (rows[cursor].text().starts_with("search: ")) return true; // in fish
    Row behind = rows[cursor];
    behind.cells.erase(behind.cells.begin(),
                       behind.cells.begin() + std::min(column, std::ssize(behind.cells)));
    return isCount(behind.text()) || (cursor > 0 && isCount(rows[cursor - 1].text())) ||
           (cursor + 1 < rows.size() && isCount(rows[cursor + 1].text()));
}

/// The first word in inverse colours.
std::string markedWord(std::span<const Row> rows) {
    std::string word;
    for (const Row& row : rows)
        for (const auto& cell : row.cells) {
            const bool isMarked = cell.attribute.style.contains(cobaltine::CharacterStyle::inverse);
            if (isMarked && !cell.isBlank() && cell.text != " ")
                word += cell.text;
            else if (!word.empty())
                return word;
        }
    return word;
}

/// A shell shows the marked choice in its line, too. In the list, zsh adds a sign for the kind of file, and
/// fish leaves out the beginning.
bool isMenu(std::span<const Row> rows, std::string_view line) {
    const std::string marked = markedWord(rows);
    std::string_view word = marked;
    constexpr std::string_view omission = "…";
    if (word.starts_with(omission)) word.remove_prefix(omission.size());
    word = word.substr(0, word.find_last_not_of("*@/=|%") + 1);
    return !word.empty() && (line.ends_with(word) || line.ends_with(marked));
}

} // namespace

bool showsPickList(cobaltine::Terminal& terminal, CursorPlace place) {
    const SessionScreen screen = SessionScreen::of(terminal);
    const auto content = cobaltine::contentSnapshotLocked(terminal, cobaltine::region::History{},
                                                          cobaltine::BufferKind::active);
    const std::span<const Row> rows = content.rows;
    const auto cursor = static_cast<std::size_t>(content.cursorRow - content.capturedRange.start);
    if (place == CursorPlace::elsewhere && isSearch(rows, cursor, content.cursorColumn)) return true;
    return isMenu(rows.subspan(cursor + 1), platform::trimmed(screen.beforeCursor()));
}

} // namespace tidewell
