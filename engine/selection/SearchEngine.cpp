/*
 * Searches a terminal's text line by line, where a line is a row together with the wrapped rows
 * that continue it. findNext, findPrevious and allMatches start with beginSearch, which prepares
 * the line cache, chooses the matcher and sets a deadline; the Search object then walks the lines
 * and turns matches in text units into cells. visibleMatches goes its own way: it reads lines
 * around the window without the cache and gives up after its own, shorter limit.
 */
#include "engine/selection/SearchEngine.h"

#include "engine/terminal/Terminal.h"
#include "platform/Text.h"

#include <algorithm>

namespace cobaltine {

using platform::TextRange;

namespace {

using Deadline = SearchMatcher::Deadline;

/// Looking at the clock costs more than most matches.
constexpr std::int64_t matchesPerLookAtClock = 64;

// Without a deadline this is never true.
bool hasPassed(Deadline deadline) {
    return deadline && platform::Clock::now() >= *deadline;
}

} // namespace

SearchSelection cellsOf(const SearchResult& result, std::int64_t cols) {
    // Counts to the last cell, not past it: at 80 columns, column 78 with size 4 gives 81, so the
    // end is column 2 of the next row. With size 2 the end is column 80 of the same row, not
    // column 0 below.
    const std::int64_t last = result.col + result.size - 1;
    return {.start = {result.col, result.row}, .end = {last % cols + 1, result.row + last / cols}};
}

/// One search for one pattern.
class SearchEngine::Search {
  public:
    Search(const Terminal& terminal, SearchLineCache& lines, SearchMatcher& matcher, Deadline deadline)
        : buffer_(terminal.buffer()),
          cols_(terminal.cols()),
          lines_(lines),
          matcher_(matcher),
          deadline_(deadline) {}

    /// In the line of the position.
    std::optional<SearchResult> firstFrom(Position position) {
        const std::int64_t row = firstRowOfLine(buffer_, position.row);
        const auto line = lines_.line(row);
        // The line begins at its first row, so the position's row has to be counted from there.
        return result(row, *line,
                      matcher_.first(line, line->unitAt({position.col, position.row - row}), deadline_));
    }
    std::optional<SearchResult> lastBefore(Position position) {
        const std::int64_t row = firstRowOfLine(buffer_, position.row);
        const auto line = lines_.line(row);
        return result(row, *line,
                      matcher_.last(line, line->unitAt({position.col, position.row - row}), deadline_));
    }

    /// In the lines that begin in these rows.
    std::optional<SearchResult> first(RowRange rows) {
        // Passing the deadline looks to the caller like finding nothing.
        for (std::int64_t row = rows.first; row <= rows.last && !hasPassed(deadline_); ++row) {
            // The text of this row was searched with the line that began above it.
            if (continuesLine(buffer_, row)) continue;
            const auto line = lines_.line(row);
            if (const auto match = matcher_.first(line, 0, deadline_)) return result(row, *line, match);
        }
        return std::nullopt;
    }
    std::optional<SearchResult> last(RowRange rows) {
        for (std::int64_t row = rows.last; row >= rows.first && !hasPassed(deadline_); --row) {
            if (continuesLine(buffer_, row)) continue;
            const auto line = lines_.line(row);
            if (const auto match = matcher_.last(line, line->length(), deadline_))
                return result(row, *line, match);
        }
        return std::nullopt;
    }

    std::vector<SearchResult> all(std::size_t limit) {
        std::vector<SearchResult> results;
        for (std::int64_t row = 0; row < buffer_.lines().count(); ++row) {
            if (continuesLine(buffer_, row)) continue;
            if (results.size() == limit || hasPassed(deadline_)) break;
            const auto line = lines_.line(row);
            matcher_.forEach(line, deadline_, [&](TextRange match) {
                results.push_back(*result(row, *line, match));
                // Returning false ends the walk, at the limit or when the time is up; the clock is
                // read after every 64th result.
                return results.size() < limit &&
                       (results.size() % matchesPerLookAtClock != 0 || !hasPassed(deadline_));
            });
        }
        return results;
    }

  private:
    std::optional<SearchResult> result(std::int64_t row, const SearchLine& line,
                                       SearchMatcher::Match match) const {
        if (!match) return std::nullopt;
        const auto [start, end] = line.cellsOf(*match);
        const SearchPattern& pattern = matcher_.pattern();
        // The size is the inverse of cellsOf: from column 78 to column 2 of the next row at 80
        // columns is 2 - 78 + 80 = 4.
        return SearchResult{.term = pattern.options.regex ? platform::utf8FromUtf16(line.textOf(*match))
                                                          : pattern.term,
                            .col = start.col,
                            .row = row + start.row,
                            .size = end.col - start.col + cols_ * (end.row - start.row)};
    }

    const Buffer& buffer_;
    std::int64_t cols_;
    SearchLineCache& lines_;
    SearchMatcher& matcher_;
    Deadline deadline_;
};

std::optional<SearchResult> SearchEngine::findNext(const SearchPattern& pattern,
                                                   const std::optional<std::string>& cachedTerm,
                                                   const std::optional<SearchSelection>& selection) {
    const std::int64_t lastRow = terminal_.buffer().lines().count() - 1;
    if (pattern.term.empty() || lastRow < 0) return std::nullopt;
    Search search = beginSearch(pattern);
    if (!selection) return search.first({0, lastRow});

    // The same term goes on behind the selected match; another one may match at its beginning.
    const Position start = clamped(cachedTerm == pattern.term ? selection->end : selection->start);
    if (const auto found = search.firstFrom(start)) return found;
    if (const auto found = search.first({start.row + 1, lastRow})) return found;
    // Includes the starting line from its beginning, so a sole match that is already selected is
    // found again.
    return search.first({0, start.row});
}

std::optional<SearchResult> SearchEngine::findPrevious(const SearchPattern& pattern,
                                                       const std::optional<std::string>& cachedTerm,
                                                       const std::optional<SearchSelection>& selection) {
    const std::int64_t lastRow = terminal_.buffer().lines().count() - 1;
    if (pattern.term.empty() || lastRow < 0) return std::nullopt;
    Search search = beginSearch(pattern);
    if (!selection) return search.last({0, lastRow});

    Position start = clamped(selection->start);
    if (cachedTerm != pattern.term) {
        // A new term is first tried from the selection's beginning to the end of that line, and
        // only then backwards from the selection's end.
        if (const auto found = search.firstFrom(start)) return found;
        start = clamped(selection->end);
    }
    if (const auto found = search.lastBefore(start)) return found;
    const std::int64_t firstRow = firstRowOfLine(terminal_.buffer(), start.row);
    if (const auto found = search.last({0, firstRow - 1})) return found;
    // Begins at the first row of the line rather than at start.row: last skips rows that continue
    // a line, and would miss this one if its first row were left out.
    return search.last({firstRow, lastRow});
}

// When a regular expression runs out of time, the matches found until then are returned.
std::vector<SearchResult> SearchEngine::allMatches(const SearchPattern& pattern, std::size_t limit) {
    if (pattern.term.empty() || limit == 0) return {};
    return beginSearch(pattern).all(limit);
}

std::optional<SearchEngine::RowMatches>
SearchEngine::visibleMatches(const SearchPattern& pattern, std::int64_t startRow, std::int64_t rowCount) {
    constexpr std::int64_t reach = 64; // rows beyond the window in which its lines are looked at
    const Buffer& buffer = terminal_.buffer();
    const std::int64_t rowsBelow = buffer.lines().count() - startRow;
    // An empty list means that there is nothing to paint; none is kept for running out of time.
    if (pattern.term.empty() || rowCount < 1 || startRow < 0 || rowsBelow < 1) return RowMatches();

    const Deadline deadline = platform::Clock::now() + visibleMatchTimeLimit;
    RowMatches rows(static_cast<std::size_t>(std::min(rowCount, rowsBelow)));
    const std::int64_t endRow = startRow + std::ssize(rows);
    const auto paint = [&](SearchLine::Span cells) {
        // Rows outside the window are cut off. In between, a match that spans rows covers the
        // first one from its start column, the middle ones fully and the last one up to its end
        // column.
        for (std::int64_t row = std::max(cells.start.row, startRow);
             row <= std::min(cells.end.row, endRow - 1); ++row) {
            const ColumnRange columns{row == cells.start.row ? cells.start.col : 0,
                                      row == cells.end.row ? cells.end.col : terminal_.cols()};
            std::vector<ColumnRange>& painted = rows[row - startRow];
            // Comparing with the last range is enough because matches come in reading order;
            // ranges that touch or overlap become one.
            if (!painted.empty() && painted.back().end >= columns.start)
                painted.back().end = std::max(painted.back().end, columns.end);
            else
                painted.push_back(columns);
        }
    };

    // Goes up to the beginning of the line, so that a match from above the window is found, but no
    // further than 64 rows. A longer line is entered in its middle.
    std::int64_t row = startRow;
    while (row > startRow - reach && continuesLine(buffer, row)) --row;
    std::int64_t matches = 0;
    while (row < endRow) {
        if (hasPassed(deadline)) return std::nullopt;
        const auto line = std::make_shared<SearchLine>();
        // The second row is just an upper bound: readLine stops where the line ends. The rows
        // beyond the window let a match that begins inside it be completed.
        readLine(terminal_, {row, endRow - 1 + reach}, *line);
        matcher(pattern).forEach(line, deadline, [&](TextRange match) {
            if (++matches % matchesPerLookAtClock == 0 && hasPassed(deadline)) return false;
            SearchLine::Span cells = line->cellsOf(match);
            cells.start.row += row;
            cells.end.row += row;
            paint(cells);
            return cells.start.row < endRow;
        });
        // At least one row has been read, so the loop moves on.
        row += line->rowCount();
    }
    // The walk may have been stopped by the clock, and half a result must not pass for a whole
    // one.
    if (hasPassed(deadline)) return std::nullopt;
    return rows;
}

SearchEngine::Search SearchEngine::beginSearch(const SearchPattern& pattern) {
    lines_.prepare();
    const Deadline deadline =
        pattern.options.regex ? Deadline(platform::Clock::now() + findTimeLimit) : std::nullopt;
    return Search(terminal_, lines_, matcher(pattern), deadline);
}

// The reference holds until another pattern is asked for, which replaces the matcher in place. A
// Search keeps such a reference and must not be used after that.
SearchMatcher& SearchEngine::matcher(const SearchPattern& pattern) {
    if (!matcher_ || matcher_->pattern() != pattern) matcher_.emplace(pattern);
    return *matcher_;
}

/// A selection may be older than the buffer's last loss of lines, or dragged beyond the left edge.
Position SearchEngine::clamped(Position position) const {
    const std::int64_t lastRow = terminal_.buffer().lines().count() - 1;
    if (position.row < 0) return {0, 0};
    // Behind the last cell of the last row, so that a search backwards still sees all of that
    // line.
    if (position.row > lastRow) return {terminal_.cols(), lastRow};
    return {std::max<std::int64_t>(position.col, 0), position.row};
}

} // namespace cobaltine
