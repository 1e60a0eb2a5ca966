/*
 * Copies, fills, erases and sums rectangles of screen cells, and inserts columns at the cursor.
 * The rectangle handlers turn their parameters into an optional Rectangle, and the helpers take an
 * empty one as nothing to do or a sum of 0. Rows count from the top of the live screen, so yBase()
 * is added before a line is looked up. Fills and copies write through cellsToReplace(), which
 * first deals with wide characters cut by the edges; the selective erase does this itself, as
 * protection decides there.
 */
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/CursorMotion.h"
#include "engine/terminal/Dispatch.h"
#include "engine/terminal/Scrolling.h"
#include "engine/terminal/Terminal.h"
#include "platform/Log.h"
#include "platform/Text.h"

#include <algorithm>
#include <vector>

namespace cobaltine {

namespace {

/// Rows and columns of the screen.
struct Rectangle {
    // Zero-based, and `last` belongs to the range.
    RowRange rows;
    // Zero-based, but `end` is one past the last column, so end - start is the width.
    ColumnRange columns;
};

/// Four parameters from `first` on: top, left, bottom, right. None when nothing lies between them; a missing
/// bottom or right is the screen's, but an explicit 0 is none. Origin mode moves the whole rectangle.
std::optional<Rectangle> rectangle(const Terminal& terminal, const CsiParameters& parameters,
                                   std::size_t first) {
    // The limit is applied before the origin offset. An explicit 0 stays 0 and becomes -1 below,
    // which leaves the rectangle empty.
    const auto end = [&](std::size_t at, std::int64_t limit) {
        return at < parameters.size() ? std::min(parameters[at], limit) : limit;
    };
    const bool origin = terminal.modes.origin;
    const std::int64_t down = origin ? terminal.buffer().scrollTop() : 0;
    const std::int64_t right = origin ? terminal.buffer().marginLeft() : 0;
    const std::int64_t top = indexOf(parameters, first) + down;
    const std::int64_t left = indexOf(parameters, first + 1) + right;
    const std::int64_t bottom = end(first + 2, terminal.rows()) - 1 + down;
    const std::int64_t last = end(first + 3, terminal.cols()) - 1 + right;
    // Tested before the clamping. On 24 rows, a top at index 29 without a bottom gives 29 to 23,
    // which is none; clamped first, both would be 23 and the last row would be hit.
    if (bottom < top || last < left) return std::nullopt;
    return Rectangle{
        .rows = {std::min(top, terminal.rows() - 1), std::min(bottom, terminal.rows() - 1)},
        .columns = {std::min(left, terminal.cols() - 1), std::min(last, terminal.cols() - 1) + 1}};
}

/// Cells of one row to be written over. What a wide character keeps outside the range becomes blank.
std::span<PackedCell> cellsToReplace(Terminal& terminal, std::int64_t row, ColumnRange columns) {
    Buffer& buffer = terminal.buffer();
    BufferLine& line = buffer.lines()[buffer.yBase() + row];
    // A wide character may straddle start - 1 and start, or end - 1 and end. Both edges are
    // cleared before the caller writes, while the pairs are still whole.
    line.clearWidePair(columns.start);
    line.clearWidePair(columns.end);
    // The caller has to fill the whole span, which lies in the line itself.
    return {line.edit(columns), static_cast<std::size_t>(columns.end - columns.start)};
}

void fillRectangle(Terminal& terminal, const std::optional<Rectangle>& area, char32_t character) {
    if (!area) return;
    // The pen's style goes into the fill, so a filled area takes the current colours and not those
    // of the cells it replaces.
    const PackedCell fill = PackedCell::decorated({.attribute = terminal.pen.styleID})
                                .withText(PackedCell::Kind::scalar, character, WidthState::narrow);
    for (std::int64_t row = area->rows.first; row <= area->rows.last; ++row)
        std::ranges::fill(cellsToReplace(terminal, row, area->columns), fill);
}

/// Keeps what cells have besides their text. A wide character is protected as a whole or not at all.
void eraseUnprotected(Terminal& terminal, const std::optional<Rectangle>& area) {
    if (!area) return;
    // In iso mode protection does not hold against this erase, and isErased() is true for all
    // cells.
    const bool alsoProtected = terminal.modes.characterProtectionMode == CharacterProtectionMode::iso;
    const auto isErased = [&](PackedCell cell) { return alsoProtected || !cell.isProtected(); };
    const auto [start, end] = area->columns;
    Buffer& buffer = terminal.buffer();
    for (std::int64_t row = area->rows.first; row <= area->rows.last; ++row) {
        BufferLine& line = buffer.lines()[buffer.yBase() + row];
        // An edge is cut only if the cell just inside it is to be erased; otherwise a protected
        // wide character would lose a half. For the right edge that cell is end - 1, though the
        // cut is at end.
        if (isErased(line[start])) line.clearWidePair(start);
        if (isErased(line[end - 1])) line.clearWidePair(end);
        for (PackedCell& cell : std::span(line.edit(area->columns), static_cast<std::size_t>(end - start)))
            if (isErased(cell))
                cell = line.arena()->replacingScalars(cell, U" ", WidthState::narrow).value_or(cell);
    }
}

/// Control characters must not get into cells, from where they reach the clipboard.
char32_t fillCharacter(std::int64_t value) {
    const auto character = static_cast<char32_t>(value);
    // 0x1B and 0x9B become a space, as does the surrogate 0xD800, while 0x41 stays.
    const bool isControl = (character > 0 && character < 0x20) || (character >= 0x7F && character < 0xA0);
    return isControl || !isUnicodeScalar(character) ? U' ' : character;
}

// Adds up code points, and a cell without a character counts as a space: A, B and an empty cell
// give 0x41 + 0x42 + 0x20 = 0xA3.
std::uint32_t checksum(Terminal& terminal, const std::optional<Rectangle>& area) {
    if (!area) return 0;
    const Buffer& buffer = terminal.buffer();
    std::uint32_t sum = 0;
    for (std::int64_t row = area->rows.first; row <= area->rows.last; ++row) {
        const BufferLine& line = buffer.lines()[buffer.yBase() + row];
        for (std::int64_t column = area->columns.start; column < area->columns.end; ++column) {
            const PackedCell cell = line[column];
            for (const char32_t scalar : cell.hasCharacter() ? line.arena()->scalars(cell) : U" ")
                sum += scalar;
        }
    }
    return sum;
}

bool mayReadScreen(Terminal& terminal) {
    // The option and the delegate both have to agree. The delegate is tested before it is asked,
    // so without one the answer is no.
    return terminal.options().enableRectangularAreaChecksum && terminal.delegate() &&
           terminal.delegate()->isProcessTrusted(terminal);
}

} // namespace

/// DECCRA: source rectangle and page, destination and page. There is one page.
void csiCopyRectangularArea(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    if (collect != "$" || indexOf(parameters, 4) != 0 || indexOf(parameters, 7) != 0) return;
    // Rebuilt because an explicit 0 for bottom or right means the screen's edge here, while
    // rectangle() takes it as empty. The + 1 makes the indices one-based again, as rectangle()
    // expects.
    CsiParameters source{indexOf(parameters, 0) + 1, indexOf(parameters, 1) + 1,
                         parameters.size() > 2 && parameters[2] > 0 ? parameters[2] : terminal.rows(),
                         parameters.size() > 3 && parameters[3] > 0 ? parameters[3] : terminal.cols()};
    const std::optional<Rectangle> from = rectangle(terminal, source, 0);
    if (!from) return;

    Buffer& buffer = terminal.buffer();
    const bool origin = terminal.modes.origin;
    const std::int64_t top =
        std::min(indexOf(parameters, 5) + (origin ? buffer.scrollTop() : 0), terminal.rows() - 1);
    const std::int64_t left =
        std::min(indexOf(parameters, 6) + (origin ? buffer.marginLeft() : 0), terminal.cols() - 1);
    // Cropped at the right edge: on 80 columns, 20 columns copied to column 70 keep 10. It is at
    // least 1, so front() and back() below have a cell.
    const std::int64_t width = std::min(terminal.cols() - left, from->columns.end - from->columns.start);

    std::vector<std::vector<PackedCell>> copied; // all of it first: the rectangles may overlap
    for (std::int64_t row = from->rows.first; row <= from->rows.last; ++row) {
        const auto cells = buffer.lines()[buffer.yBase() + row].cells().subspan(
            static_cast<std::size_t>(from->columns.start), static_cast<std::size_t>(width));
        std::vector<PackedCell>& copy = copied.emplace_back(cells.begin(), cells.end());
        // A half whose partner was not copied must not arrive alone: a tail at the left, or a wide
        // head at the right, where the cropping may have cut it too.
        if (copy.front().isSpacerTail()) copy.front() = copy.front().withoutText();
        if (copy.back().isWide()) copy.back() = copy.back().withoutText();
    }
    std::int64_t row = top;
    for (const std::vector<PackedCell>& cells : copied) {
        // Rows that would land below the screen are dropped.
        if (row >= terminal.rows()) break;
        std::ranges::copy(cells, cellsToReplace(terminal, row++, {left, left + width}).begin());
    }
}

/// DECFRA and DECSACE
void csiX(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    if (collect == "$") {
        fillRectangle(terminal, rectangle(terminal, parameters, 1), fillCharacter(parameters[0]));
    } else if (collect == "*") {
        if (parameters[0] <= 2) terminal.modes.attributeChangeExtent = parameters[0];
    } else {
        terminal.logInfo("Not implemented CSI x with collect: collect=" + byteList(collect) +
                         " and pars=" + parameterList(parameters));
    }
}

/// DECERA and DECELR
void csiZ(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    // Erasing is a fill with spaces in the pen's style, so protected cells go too, unlike in
    // csiOpenBrace().
    if (collect == "$") fillRectangle(terminal, rectangle(terminal, parameters, 0), U' ');
    if (collect == "'") platform::printLine("TODO: Enable Locator Reporting (DECELR)");
}

/// DECSERA
void csiOpenBrace(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    if (collect != "$") {
        terminal.logInfo("CSI # { not implemented - XTPUSHSGR with " + parameterList(parameters));
        return;
    }
    eraseUnprotected(terminal, rectangle(terminal, parameters, 0));
}

/// DECIC
void csiCloseBrace(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    if (collect == "'") {
        columnScroll(terminal, {.at = terminal.buffer().x(), .count = countOf(parameters), .toLeft = false});
    } else {
        terminal.logInfo("CSI # } not implemented- XTPOPSGR with " + parameterList(parameters));
    }
}

void cmdDECRQCRA(Terminal& terminal, const CsiParameters& parameters, std::string_view) {
    const bool answers = parameters.size() >= 3 && mayReadScreen(terminal);
    // A refused request is answered as well, with the sum 0, so the program does not wait in vain.
    // The rectangle starts at the third parameter; the first comes back as the label: 7 with the
    // sum 0xA3 gives "7!~00a3".
    const std::uint32_t sum = answers ? checksum(terminal, rectangle(terminal, parameters, 2)) : 0;
    terminal.sendDcs(std::to_string(parameters[0]) + platform::formatted("!~%04x", sum));
}

} // namespace cobaltine
