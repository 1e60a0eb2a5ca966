/*
 * Finds the piece of text around a position and makes it the selection. An expression is looked
 * for first, in the joined text of the wrapped rows; failing that, a bracket is matched with its
 * partner, and other characters are taken with their like neighbours on the same row. The result
 * is also stored as the word anchor, from which a later drag goes on. Ends are the column edge
 * behind the last character, which is why they are set as exact.
 */
#include "engine/reports/TextExport.h"
#include "engine/selection/CharacterStart.h"
#include "engine/selection/Expressions.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"
#include "platform/Characters.h"

#include <algorithm>
#include <string>
#include <vector>

namespace cobaltine {

namespace {

/// The character by which a cell is told from others; 0 for none.
char32_t characterAt(const BufferLine& line, std::int64_t column) {
    // Reading outside the line gives 0, so callers may run past a line that is shorter than the
    // terminal is wide.
    if (column < 0 || column >= line.count()) return 0;
    const PackedCell cell = line[characterStart(line, column)];
    const char32_t character = line.arena()->leadingScalar(cell);
    if (cell.kind() != PackedCell::Kind::cluster || character >= 0x80) return character;
    // A plain character with a mark on it is another one: a letter or a number still, but no sign.
    if (platform::isLetter(character)) return U'é';
    return platform::isNumber(character) ? U'²' : U'�';
}

/// The text around a row that is wrapped over several, and where each character stands.
class LogicalLine {
  public:
    LogicalLine(const Buffer& buffer, std::int64_t row) {
        const CircularBufferLineList& lines = buffer.lines();
        // The row has to lie in the buffer. It is the middle from which the reach is counted in
        // both directions.
        RowRange rows{row, row};
        while (rows.first > 0 && row - rows.first < reach && lines[rows.first].isWrapped()) --rows.first;
        while (rows.last + 1 < lines.count() && rows.last - row < reach && lines[rows.last + 1].isWrapped())
            ++rows.last;
        for (std::int64_t i = rows.first; i <= rows.last; ++i)
            append(lines[i], i, {.cols = buffer.cols(), .isLast = i == rows.last});
    }

    const std::u32string& text() const { return text_; }
    Position start(std::size_t index) const { return cells_[index].at; }
    Position end(std::size_t index) const {
        return {cells_[index].at.col + cells_[index].width, cells_[index].at.row};
    }
    /// The character that covers a cell.
    std::optional<std::size_t> find(Position at) const {
        // Relies on append adding cells in order of row and column. For a wide character at column
        // 4, column 5 finds the next one at 6, steps back to 4 and sees that its end, 6, lies
        // behind 5. A position on a skipped edge lies behind the end of its neighbour and finds
        // nothing.
        const auto next = std::ranges::upper_bound(cells_, at, {}, &Cell::at);
        if (next == cells_.begin() || std::prev(next)->at.row != at.row) return {};
        const auto index = static_cast<std::size_t>(next - cells_.begin()) - 1;
        return at < end(index) ? std::optional(index) : std::nullopt;
    }

  private:
    // Bounds the work for text wrapped over very many rows: at most 201 rows are joined.
    static constexpr std::int64_t reach = 100; ///< rows above and below

    struct Cell {
        Position at;
        std::int64_t width = 1;
    };
    struct Row {
        std::int64_t cols = 0;
        bool isLast = false;
    };

    void append(const BufferLine& line, std::int64_t number, Row row) {
        for (std::int64_t column = 0; column < std::min(line.count(), row.cols); ++column) {
            const char32_t character = characterAt(line, column);
            // A wide character that found no room at the edge left it empty.
            const bool isSkippedEdge = !row.isLast && column == row.cols - 1 && character == 0;
            // A cell of width 0 adds no character of its own. Leaving out the empty edge keeps a
            // word whole that goes on in the next row, where a 0 would split it.
            if (line.getWidth(column) == 0 || isSkippedEdge) continue;
            text_ += character;
            cells_.push_back({{column, number}, line.getWidth(column)});
        }
    }

    // Grows in step with cells_, so an index into the text is also the index of its cell.
    std::u32string text_;
    std::vector<Cell> cells_;
};

/// What stays together with a character; nothing for one that stands alone.
using Membership = bool(char32_t);
Membership* runOf(char32_t character) {
    // Cells never written and typed spaces form separate gaps.
    if (character == 0) return [](char32_t other) { return other == 0; };
    if (character == ' ') return [](char32_t other) { return other == ' '; };
    const bool beginsWord = platform::isLetter(character) || platform::isNumber(character);
    return beginsWord ? isWordCharacter : nullptr;
}

/// The columns around one whose characters belong together.
ColumnRange runAround(const BufferLine& line, std::int64_t column, std::int64_t cols, Membership* belongs) {
    // Begins empty, and the second loop tests the given column itself. In "ab cd", column 3 gives
    // 3 to 5, with the end not included.
    ColumnRange run{column, column};
    while (run.start > 0 && belongs(characterAt(line, run.start - 1))) --run.start;
    while (run.end < cols && belongs(characterAt(line, run.end))) ++run.end;
    return run;
}

// Partners stand at the same index in both strings, and findPartner relies on it.
constexpr std::u32string_view openers = U"([{";
constexpr std::u32string_view closers = U")]}";

/// The partner of the bracket at a position: of a closing one above it, of an opening one on the screen
/// below.
std::optional<Position> findPartner(const Buffer& buffer, Position bracket) {
    const CircularBufferLineList& lines = buffer.lines();
    const bool isOpener = openers.find(characterAt(lines[bracket.row], bracket.col)) != openers.npos;
    const std::u32string_view nested = isOpener ? openers : closers;
    const std::u32string_view partners = isOpener ? closers : openers;
    const std::int64_t step = isOpener ? 1 : -1;
    // This row is itself not searched: -1 lets the upward search take in row 0, and the downward
    // one stops below the visible screen.
    const std::int64_t lastRow = isOpener ? std::min(buffer.yDisp() + buffer.rows(), lines.count()) : -1;

    std::string expected; // brackets are ASCII, and there may be millions
    std::int64_t column = bracket.col;
    // Multiplying by the step makes one condition serve both directions. Going up from row 3 it
    // gives 4, at row 0 still 1, and at -1 it is 0 and ends.
    for (std::int64_t row = bracket.row; (lastRow - row) * step > 0; row += step) {
        const BufferLine& line = lines[row];
        for (; column >= 0 && column < buffer.cols(); column += step) {
            const char32_t character = characterAt(line, column);
            if (const std::size_t kind = nested.find(character); kind != nested.npos) {
                // A stack of the brackets still awaited, with the starting one pushed first. In
                // "(a[b]c)" it holds ")" and then "]", and is empty again at the last character.
                // In "(a]b)" the "]" is not the one awaited and is passed over.
                expected += static_cast<char>(partners[kind]);
            } else if (!expected.empty() && character == static_cast<char32_t>(expected.back())) {
                expected.pop_back();
                if (expected.empty()) return Position{column, row};
            }
        }
        // Only the first row begins at the bracket; the others are read from their edge.
        column = isOpener ? 0 : buffer.cols() - 1;
    }
    return {};
}

} // namespace

void SelectionService::selectWordOrExpression(Position at) {
    const Buffer& buffer = terminal_.buffer();
    // Limited to the last cell rather than the edge behind it, because a character is read there.
    at = {std::clamp<std::int64_t>(at.col, 0, buffer.cols() - 1),
          std::clamp<std::int64_t>(at.row, 0, buffer.lines().count() - 1)};
    const std::optional<Span> expression = findExpression(at);
    const Span word = expression ? *expression : findWord(at);
    resetExtension(SelectionMode::word);
    setRange(word, End::exact);
    // Set after resetExtension, which clears the anchor.
    wordAnchor_ = word;
    activate();
}

auto SelectionService::findExpression(Position at) const -> std::optional<Span> {
    const LogicalLine line(terminal_.buffer(), at.row);
    const std::optional<std::size_t> index = line.find(at);
    const auto range = index ? cobaltine::findExpression(line.text(), *index) : std::nullopt;
    // The range ends behind its last character, so that character's own end is asked for. This
    // gives the right edge for a wide one too, and on the row where it stands.
    return range ? std::optional(Span{line.start(range->start), line.end(range->end - 1)}) : std::nullopt;
}

/// By the kind of the character at the position.
auto SelectionService::findWord(Position at) const -> Span {
    const char32_t character = characterAt(terminal_.buffer().lines()[at.row], at.col);
    const bool isOpener = openers.find(character) != openers.npos;
    if (isOpener || closers.find(character) != closers.npos) {
        const Position partner = findPartner(terminal_.buffer(), at).value_or(at);
        // A bracket without a partner gives an empty span.
        if (partner == at) return {at, at};
        const auto [first, last] = std::minmax(at, partner);
        // The earlier bracket comes first whichever was clicked, and the added column takes in the
        // later one: brackets at 2 and 9 on a row give 2 to 10.
        return {first, {last.col + 1, last.row}};
    }
    return {wordBoundary(at, Direction::backward), wordBoundary(at, Direction::forward)};
}

Position SelectionService::wordBoundary(Position from, Direction direction) const {
    const Buffer& buffer = terminal_.buffer();
    // Extending can ask for positions outside the buffer; they come back unchanged.
    if (from.row < 0 || from.row >= buffer.lines().count() || from.col < 0) return from;
    const BufferLine& line = buffer.lines()[from.row];
    Membership* belongs = runOf(characterAt(line, from.col));
    // A sign that stands alone has the same boundary in both directions, so a click on it selects
    // nothing, while an extension stops right at it.
    if (!belongs) return from;
    const ColumnRange run = runAround(line, from.col, buffer.cols(), belongs);
    return {direction == Direction::forward ? run.end : run.start, from.row};
}

auto SelectionService::wordText(Position at) const -> std::optional<Word> {
    const Buffer& buffer = terminal_.buffer();
    // A position outside gives no word, where selectWordOrExpression would move it to the nearest
    // cell.
    if (at.col < 0 || at.col >= buffer.cols() || at.row < 0 || at.row >= buffer.lines().count()) return {};
    const BufferLine& line = buffer.lines()[at.row];
    if (!isWordCharacter(characterAt(line, at.col))) return {};
    const ColumnRange run = runAround(line, at.col, buffer.cols(), isWordCharacter);
    return Word{.text = getText(terminal_, {run.start, at.row}, {run.end, at.row}),
                .start = {run.start, at.row}};
}

} // namespace cobaltine
