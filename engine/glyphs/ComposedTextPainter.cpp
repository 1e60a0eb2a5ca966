/*
 * Shows input-method text as if it were printed at the cursor, while the real terminal stays as it
 * is. A private terminal of the same size prints the pieces, which settles their widths and line
 * breaks; the printed cells then go into copies of the rows around them, which are put in reading
 * order again if the terminal decides on that. The same band of rows is painted before and after,
 * and what differs is kept together with the text's own cells. The order matters: insert reads
 * back what print left in printer_, and changes the band between the two paintings.
 */
#include "engine/glyphs/ComposedTextPainter.h"

#include "engine/frames/SnapshotOrder.h"
#include "engine/glyphs/CaretPainter.h"
#include "engine/terminal/Terminal.h"
#include "platform/Text.h"

#include <algorithm>

namespace cobaltine {

namespace {

using platform::Bitmap;
using platform::PixelRect;
using Row = TerminalSnapshot::Row;
using PrintedRow = ComposedTextPainter::PrintedRow;

/// The cursor's own colours, so that the text is as easy to read as what stands there.
Attribute attributeAt(const TerminalSnapshot& snapshot) {
    const SnapshotCursor& cursor = *snapshot.cursor;
    const Row* const row = snapshot.row(cursor.absoluteRow);
    // A cursor beyond the cells of its line has nothing to take colours from, so the defaults
    // hold.
    if (!row || cursor.logicalCol >= row->line.count()) return {};
    const Attribute cell = row->line.arena()->attribute(row->line[cursor.logicalCol]);
    // Only the background is taken over here; the cell's text colour and styles such as bold or
    // dim don't pass to the text.
    if (!cell.style.contains(CharacterStyle::inverse)) return {.bg = cell.bg};
    Attribute attribute{.fg = cell.fg, .bg = cell.bg, .style = {CharacterStyle::inverse}};
    // Bold is dropped, but under inverse it would have brightened the background colour, which is
    // drawn as text. The bright index is stored instead: 2 on a bold cell becomes 10.
    const bool isBright =
        cell.style.contains(CharacterStyle::bold) && snapshot.renderContext->useBrightColors;
    if (isBright && cell.bg.kind() == Attribute::Color::Kind::ansi256 && cell.bg.index() < 8)
        attribute.bg = Attribute::Color::ansi256(cell.bg.index() + 8);
    return attribute;
}

Attribute attributeOf(const ComposedText::Piece& piece, Attribute attribute) {
    if (piece.background) {
        // Replaces the whole attribute, inverse included, or the piece's own colours would be
        // swapped. The underline below is added in either case.
        attribute = {.bg = *piece.background};
        if (piece.foreground) attribute.fg = *piece.foreground;
    }
    if (piece.underline != UnderlineStyle::none) {
        attribute.style.insert(CharacterStyle::underline);
        attribute.underlineStyle = piece.underline;
        attribute.underlineColor = piece.underlineColor;
    }
    return attribute;
}

/// An input method has no say over the terminal.
std::string printable(std::u32string_view text) {
    std::string result;
    for (const char32_t scalar : text) {
        // Drops both control ranges and DEL, so that no escape sequence can begin in the text:
        // U+001B and U+009B go, U+00A0 stays.
        const bool isControl = scalar < 0x20 || (scalar >= 0x7F && scalar < 0xA0);
        if (!isControl) platform::appendScalar(result, scalar);
    }
    return result;
}

ColumnRange printedColumns(const BufferLine& line) {
    // The second half of a wide character counts as printed, so one at column 4 gives 4 to 6, end
    // exclusive. On a line without print both ends meet, and print leaves that row out.
    const auto isPrinted = [](PackedCell cell) { return cell.hasCharacter() || cell.isSpacerTail(); };
    const auto cells = line.cells();
    const auto first = std::ranges::find_if(cells, isPrinted);
    auto end = cells.end();
    while (end != first && !isPrinted(end[-1])) --end;
    return {first - cells.begin(), end - cells.begin()};
}

std::unique_ptr<Row> copyOf(const Row& source, std::shared_ptr<CellArena> arena) {
    auto row = std::make_unique<Row>(source.line, std::move(arena));
    row->line.copyFrom(source.line);
    row->line.setRenderMode(source.line.renderMode());
    // Rows that layOut doesn't handle keep this order.
    row->bidiLayout = source.bidiLayout;
    return row;
}

TerminalSnapshot partOf(const TerminalSnapshot& snapshot, RowRange rows) {
    TerminalSnapshot part;
    // Rows are counted from the top of the view, with both ends included: 2 to 4 gives three rows.
    // They are copied, so printing over them leaves the snapshot alone.
    part.firstRow = snapshot.firstRow + rows.first;
    part.cols = snapshot.cols;
    part.rowCount = rows.count();
    part.renderContext = snapshot.renderContext;
    for (std::int64_t row = rows.first; row <= rows.last; ++row) {
        const Row& source = *snapshot.rows[std::size_t(row)];
        part.rows.push_back(copyOf(source, source.line.arena()));
    }
    return part;
}

/// The rows whose order the text may change: those that share a line with it.
RowRange rowsAround(const std::vector<PrintedRow>& printed, const TerminalSnapshot& snapshot) {
    const auto isWrapped = [&](std::int64_t row) {
        return snapshot.rows[std::size_t(row)]->line.isWrapped();
    };
    RowRange rows{printed.front().row, printed.back().row};
    // A wrapped row continues the one above. The printer's word counts too: after a pending wrap
    // on row 4 the text starts on row 5, whose row in the snapshot need not be marked as wrapped,
    // yet row 4 belongs to the line.
    if (printed.front().isWrapped && rows.first > 0) --rows.first;
    while (rows.first > 0 && isWrapped(rows.first)) --rows.first;
    while (rows.last + 1 < std::ssize(snapshot.rows) && isWrapped(rows.last + 1)) ++rows.last;
    return rows;
}

/// Puts rows, which share an arena, in the order in which people read them.
void layOut(std::span<const std::unique_ptr<Row>> rows, const TerminalSnapshot& snapshot) {
    // Where the text above the view isn't known, what it says about the direction still holds.
    BufferLine& top = rows.front()->line;
    BidiPresentationState state = top.bidiState();
    // A wrapped top row lacks the start of its line, and detection on the rest could settle on
    // another direction. So detection is switched off and the direction of the old layout put in,
    // or left to right if there was none.
    if (top.isWrapped() && state.supportMode == BidiSupportMode::implicit) {
        const auto& layout = rows.front()->bidiLayout;
        state.autodetectDirection = false;
        state.fallbackDirection = layout ? layout->baseDirection : BidiDirection::leftToRight;
        top.setBidiState(state);
    }

    std::vector<SnapshotLines::HostLine> lines;
    for (const auto& row : rows) lines.push_back({.line = &row->line, .images = {}});
    // The rows pose as a whole screen numbered from 0. The paragraph limit equals their count, so
    // that it doesn't cut a line that runs over them all.
    const SnapshotSource source{.lines = SnapshotLines(0, lines, top),
                                .arena = *top.arena(),
                                .palette = snapshot.ansiColors,
                                .cols = snapshot.cols,
                                .linesCount = std::ssize(lines),
                                .cursor = {},
                                .maximumBidiParagraphRows = std::ssize(lines)};
    SnapshotOrder order;
    // A row that can't be copied loses its old layout, and cellOf then takes its columns as they
    // stand.
    for (std::int64_t row = 0; row < std::ssize(lines); ++row)
        rows[std::size_t(row)]->bidiLayout =
            order.copyRow(source, row) ? order.rowLayout(source.arena, row) : nullptr;
}

PixelRect cellOf(const TerminalSnapshot& part, std::int64_t index, std::int64_t column) {
    // The index counts from the top of the part, and the result lies in its picture. Layouts turn
    // logical columns into visual ones first; on a double-width row with cells 8 wide, column 3
    // then starts at 48.
    const Row& row = *part.rows[std::size_t(index)];
    const CellPixels cell(*part.renderContext);
    const int width = cell.width * Stretch(row.line.renderMode()).x;
    if (row.bidiLayout && column < std::ssize(row.bidiLayout->logicalToVisualCol))
        column = row.bidiLayout->logicalToVisualCol[std::size_t(column)];
    return {int(column) * width, int(index) * cell.height, width, cell.height};
}

/// Keeps what the text changes, and its own cells.
std::shared_ptr<const Bitmap> difference(const Bitmap& with, const Bitmap& without,
                                         const std::vector<PixelRect>& cells) {
    auto changed = std::make_shared<Bitmap>(with.width(), with.height());
    for (int y = 0; y < with.height(); ++y)
        for (int x = 0; x < with.width(); ++x)
            if (with.row(y)[x] != without.row(y)[x]) changed->row(y)[x] = with.row(y)[x];
    // These cells are copied whole, since a pixel that happens to be alike in both pictures would
    // otherwise leave a hole in the text. Clipping keeps the copy within the picture where a cell
    // sticks out.
    for (const PixelRect& cell : cells) {
        const PixelRect own = cell.intersected({0, 0, with.width(), with.height()});
        for (int y = own.y; y < own.maxY(); ++y)
            std::copy_n(with.row(y) + own.x, own.width, changed->row(y) + own.x);
    }
    return changed;
}

} // namespace

ComposedTextPainter::ComposedTextPainter() = default;
ComposedTextPainter::~ComposedTextPainter() = default;

std::optional<PaintedComposedText> ComposedTextPainter::paint(const TerminalSnapshot& snapshot,
                                                              const ComposedText& text, int width) {
    const auto& cursor = snapshot.cursor;
    if (!cursor || !snapshot.renderContext || !snapshot.row(cursor->absoluteRow)) return std::nullopt;
    std::vector<PrintedRow> printed = print(snapshot, text);
    // The steps below use these numbers as indexes into the snapshot's rows, so rows beyond them
    // have to go first.
    std::erase_if(printed, [&](const PrintedRow& row) { return row.row >= std::ssize(snapshot.rows); });
    if (printed.empty()) return std::nullopt;

    // Letters reach into the rows above and below, and theirs into the text.
    const RowRange changed = rowsAround(printed, snapshot);
    // One more row on each side, but never outside the view: changed rows 0 to 2 of 24 give 0 to
    // 3.
    const RowRange rows{std::max<std::int64_t>(changed.first - 1, 0),
                        std::min(changed.last + 1, std::ssize(snapshot.rows) - 1)};
    TerminalSnapshot part = partOf(snapshot, rows);
    // Has to be painted before insert, which replaces rows of this same part through the span
    // below.
    const Bitmap without = picture(part, width);
    const auto changedRows =
        std::span(part.rows).subspan(std::size_t(changed.first - rows.first), std::size_t(changed.count()));
    insert(printed, changed.first, changedRows);
    if (snapshot.renderContext->bidiHostPolicy == BidiHostPolicy::respectTerminal)
        layOut(changedRows, snapshot);
    const Bitmap with = picture(part, width);

    std::vector<PixelRect> cells;
    PixelRect firstCells;
    for (const PrintedRow& row : printed) {
        for (std::int64_t column = row.columns.start; column < row.columns.end; ++column) {
            cells.push_back(cellOf(part, row.row - rows.first, column));
            // Only the first printed row counts, so text that wraps still gives a rectangle one
            // row high.
            if (&row == &printed.front()) firstCells = firstCells.united(cells.back());
        }
    }
    // Cells so far are measured from the top of the band. With three rows of 20 pixels above it,
    // top is 60: the caret, measured in the view, moves up by that, and firstCells moves down into
    // the view.
    const int top = int(rows.first) * CellPixels(*snapshot.renderContext).height;
    PixelRect caret = caretCells(snapshot); // the text may begin elsewhere, and stands for the caret too
    caret.y -= top;
    cells.push_back(caret);
    firstCells.y += top;
    return PaintedComposedText{.place = {0, top, with.width(), with.height()},
                               .picture = difference(with, without, cells),
                               .firstCells = firstCells};
}

Bitmap ComposedTextPainter::picture(const TerminalSnapshot& part, int width) {
    // Both paintings get their size here, so difference can walk them with the same coordinates.
    Bitmap picture(width, int(part.rowCount) * CellPixels(*part.renderContext).height);
    painter_.paint(part, {0, 0, picture.width(), picture.height()}, picture);
    return picture;
}

std::vector<PrintedRow> ComposedTextPainter::print(const TerminalSnapshot& snapshot,
                                                   const ComposedText& text) {
    // The printer is kept between calls and replaced only when the size or the width of regional
    // indicators changes, as either could make the text wrap elsewhere.
    const bool fits = printer_ && printer_->cols() == snapshot.cols &&
                      printer_->rows() == snapshot.rowCount &&
                      printer_->options().regionalIndicatorWidth == text.regionalIndicatorWidth;
    if (!fits)
        printer_ = std::make_shared<Terminal>(
            nullptr, TerminalOptions{.cols = snapshot.cols,
                                     .rows = snapshot.rowCount,
                                     .scrollback = 0,
                                     .regionalIndicatorWidth = text.regionalIndicatorWidth});
    return printer_->terminalLock.withLock([&] {
        Terminal& printer = *printer_;
        // Clears what the previous call printed; it would otherwise be found again as part of this
        // text.
        printer.resetToInitialState();
        Buffer& buffer = printer.buffer();
        buffer.setY(snapshot.cursor->screenRow);
        buffer.setX(snapshot.cursor->logicalCol);
        // With a wrap pending in the last of 80 columns, the next character belongs at the start
        // of the following row, not over column 79.
        buffer.setPendingWrap(snapshot.cursor->isWrapPending);
        // Found once, so that each piece starts from the cursor's attribute and not from the piece
        // before it.
        const Attribute attribute = attributeAt(snapshot);
        for (const ComposedText::Piece& piece : text.pieces) {
            printer.setCurrentAttribute(attributeOf(piece, attribute));
            printer.feed(printable(piece.text));
        }
        std::vector<PrintedRow> rows;
        for (std::int64_t row = 0; row < printer.rows(); ++row) {
            const BufferLine& line = buffer.lines()[buffer.yBase() + row];
            const ColumnRange columns = printedColumns(line);
            if (columns.start < columns.end)
                rows.push_back({.row = row, .columns = columns, .isWrapped = line.isWrapped()});
        }
        return rows;
    });
}

/// Prints the text over copies of the rows, the first of which is `firstRow` of the view.
void ComposedTextPainter::insert(std::vector<PrintedRow>& printed, std::int64_t firstRow,
                                 std::span<std::unique_ptr<Row>> rows) {
    // One new arena for all these rows: layOut reads them through the arena of the first, and the
    // snapshot's own arena gets nothing added.
    const auto arena = std::make_shared<CellArena>();
    for (auto& row : rows) row = copyOf(*row, arena);
    for (PrintedRow& row : printed) {
        const auto index = std::size_t(row.row - firstRow);
        BufferLine& line = rows[index]->line;
        // A row the text ran on into becomes part of the line above and takes over its direction
        // settings. Rows come from top to bottom, so these pass down through several wraps.
        if (row.isWrapped && index > 0) {
            line.setWrapped(true);
            line.setBidiState(rows[index - 1]->line.bidiState());
        }
        insert(row, line);
    }
}

/// Prints a row of the text over the line. Its columns grow by halves of wide characters that went.
void ComposedTextPainter::insert(PrintedRow& printed, BufferLine& line) {
    ColumnRange& columns = printed.columns;
    columns.end = std::min(columns.end, line.count());
    // Keeps the text's own range, since columns may grow below and only printed cells are to be
    // copied.
    const ColumnRange text = columns;
    // Text over 5 to 7 that cuts wide characters at 4 and 6 grows to 4 to 8, so that their lost
    // halves are redrawn too. The tails must be checked before the pairs are cleared.
    if (line[text.start].isSpacerTail()) --columns.start;
    if (text.end < line.count() && line[text.end].isSpacerTail()) ++columns.end;
    line.clearWidePair(text.start);
    line.clearWidePair(text.end);
    printer_->terminalLock.withLock([&] {
        const Buffer& buffer = printer_->buffer();
        // The printer still holds the text, as nothing resets it between print and here.
        const BufferLine& from = buffer.lines()[buffer.yBase() + printed.row];
        for (std::int64_t column = text.start; column < text.end; ++column)
            line.setCharData(column, from.charData(column));
    });
}

} // namespace cobaltine
