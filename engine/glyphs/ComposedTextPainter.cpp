#include "engine/glyphs/ComposedTextPainter.h"

#include "engine/glyphs/CaretPainter.h"
#include "engine/terminal/Terminal.h"
#include "platform/Text.h"

#include <algorithm>

namespace cobaltine {

namespace {

using platform::Bitmap;
using platform::PixelRect;
using Row = TerminalSnapshot::Row;

/// The cursor's own colours, so that the text is as easy to read as what stands there.
Attribute attributeAt(const TerminalSnapshot& snapshot) {
    const SnapshotCursor& cursor = *snapshot.cursor;
    const Row* const row = snapshot.row(cursor.absoluteRow);
    if (!row || cursor.logicalCol >= row->line.count()) return {};
    const Attribute cell = row->line.arena()->attribute(row->line[cursor.logicalCol]);
    if (!cell.style.contains(CharacterStyle::inverse)) return {.bg = cell.bg};
    Attribute attribute{.fg = cell.fg, .bg = cell.bg, .style = {CharacterStyle::inverse}};
    const bool isBright =
        cell.style.contains(CharacterStyle::bold) && snapshot.renderContext->useBrightColors;
    if (isBright && cell.bg.kind() == Attribute::Color::Kind::ansi256 && cell.bg.index() < 8)
        attribute.bg = Attribute::Color::ansi256(cell.bg.index() + 8);
    return attribute;
}

Attribute attributeOf(const ComposedText::Piece& piece, Attribute attribute) {
    if (piece.background) {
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
        const bool isControl = scalar < 0x20 || (scalar >= 0x7F && scalar < 0xA0);
        if (!isControl) platform::appendScalar(result, scalar);
    }
    return result;
}

ColumnRange printedColumns(const BufferLine& line) {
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
    row->bidiLayout = source.bidiLayout;
    return row;
}

/// Puts the cells into the order in which they are shown.
void storeAsShown(Row& row, const Row& source) {
    std::int64_t column = 0;
    for (const BidiCell& shown : source.bidiLayout->visualCells) {
        CharData cell = source.line.charData(shown.logicalCol);
        if (!shown.display.empty()) cell.setValue(shown.display, cell.width());
        const int width = cell.width() == 2 ? 2 : 1;
        if (column + width > row.line.count()) break;
        row.line.setCharData(column, cell);
        if (width == 2) row.line.setCharData(column + 1, CharData::character(0, 0, cell.attribute));
        column += width;
    }
}

/// Right-to-left letters are drawn one by one where the row has a layout.
std::shared_ptr<const BidiRowLayout> layoutAsStored(const BufferLine& line) {
    auto layout = std::make_shared<BidiRowLayout>();
    for (std::int64_t column = 0; column < line.count(); ++column)
        if (!line[column].isSpacerTail())
            layout->visualCells.push_back(
                {.logicalCol = column, .width = line.getWidth(column), .display = {}});
    return layout;
}

/// Makes everything transparent that is the same in both pictures, outside the text's own cells.
void keepDifference(Bitmap& picture, const Bitmap& without, const std::vector<PixelRect>& cells) {
    const auto isOwn = [&](int x, int y) {
        return std::ranges::any_of(cells, [&](const PixelRect& rect) {
            return x >= rect.x && x < rect.maxX() && y >= rect.y && y < rect.maxY();
        });
    };
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.row(y)[x] == without.row(y)[x] && !isOwn(x, y)) picture.row(y)[x] = 0;
}

} // namespace

ComposedTextPainter::ComposedTextPainter() = default;
ComposedTextPainter::~ComposedTextPainter() = default;

std::optional<PaintedComposedText> ComposedTextPainter::paint(const TerminalSnapshot& snapshot,
                                                              const ComposedText& text, int width) {
    const auto& cursor = snapshot.cursor;
    if (!cursor || !snapshot.renderContext || !snapshot.row(cursor->absoluteRow)) return std::nullopt;
    std::vector<PrintedRow> printed = print(snapshot, text);
    std::erase_if(printed, [&](const PrintedRow& row) { return row.row >= std::ssize(snapshot.rows); });
    if (printed.empty()) return std::nullopt;

    // Letters reach into the rows above and below, and theirs into the text.
    const std::int64_t first = std::max<std::int64_t>(printed.front().row - 1, 0);
    const std::int64_t last = std::min(printed.back().row + 1, std::ssize(snapshot.rows) - 1);
    TerminalSnapshot part;
    part.firstRow = snapshot.firstRow + first;
    part.cols = snapshot.cols;
    part.rowCount = last - first + 1;
    part.renderContext = snapshot.renderContext;
    for (std::int64_t row = first; row <= last; ++row) {
        const Row& source = *snapshot.rows[std::size_t(row)];
        part.rows.push_back(copyOf(source, source.line.arena()));
    }

    const CellPixels cell(*snapshot.renderContext);
    const PixelRect place{0, int(first) * cell.height, width, int(part.rowCount) * cell.height};
    const PixelRect whole{0, 0, place.width, place.height};
    Bitmap without(place.width, place.height);
    painter_.paint(part, whole, without);

    std::vector<PixelRect> cells;
    for (PrintedRow& row : printed) {
        std::unique_ptr<Row>& changed = part.rows[std::size_t(row.row - first)];
        changed = withText(*changed, row);
        const int cellWidth = cell.width * Stretch(changed->line.renderMode()).x;
        cells.push_back({int(row.columns.start) * cellWidth, int(row.row - first) * cell.height,
                         int(row.columns.end - row.columns.start) * cellWidth, cell.height});
    }
    PixelRect caret = caretCells(snapshot); // the text may begin elsewhere, and stands for the caret too
    caret.y -= place.y;
    cells.push_back(caret);
    const auto picture = std::make_shared<Bitmap>(place.width, place.height);
    painter_.paint(part, whole, *picture);
    keepDifference(*picture, without, cells);

    PixelRect firstCells = cells.front();
    firstCells.y += place.y;
    return PaintedComposedText{.place = place, .picture = picture, .firstCells = firstCells};
}

auto ComposedTextPainter::print(const TerminalSnapshot& snapshot, const ComposedText& text)
    -> std::vector<PrintedRow> {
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
        printer.resetToInitialState();
        Buffer& buffer = printer.buffer();
        buffer.setY(snapshot.cursor->screenRow);
        buffer.setX(snapshot.cursor->visualCol);
        buffer.setPendingWrap(snapshot.cursor->isWrapPending);
        const Attribute attribute = attributeAt(snapshot);
        for (const ComposedText::Piece& piece : text.pieces) {
            printer.setCurrentAttribute(attributeOf(piece, attribute));
            printer.feed(printable(piece.text));
        }
        std::vector<PrintedRow> rows;
        for (std::int64_t row = 0; row < printer.rows(); ++row) {
            const ColumnRange columns = printedColumns(buffer.lines()[buffer.yBase() + row]);
            if (columns.start < columns.end) rows.push_back({.row = row, .columns = columns});
        }
        return rows;
    });
}

/// The row as if the text had been printed there. Its columns grow by halves of wide characters that went.
std::unique_ptr<Row> ComposedTextPainter::withText(const Row& source, PrintedRow& printed) {
    std::unique_ptr<Row> row = copyOf(source, std::make_shared<CellArena>());
    if (source.bidiLayout) storeAsShown(*row, source);
    BufferLine& line = row->line;
    ColumnRange& columns = printed.columns;
    columns.end = std::min(columns.end, line.count());
    const ColumnRange text = columns;
    if (line[text.start].isSpacerTail()) --columns.start;
    if (text.end < line.count() && line[text.end].isSpacerTail()) ++columns.end;
    line.clearWidePair(text.start);
    line.clearWidePair(text.end);
    printer_->terminalLock.withLock([&] {
        const Buffer& buffer = printer_->buffer();
        const BufferLine& from = buffer.lines()[buffer.yBase() + printed.row];
        for (std::int64_t column = text.start; column < text.end; ++column)
            line.setCharData(column, from.charData(column));
    });
    if (source.bidiLayout) row->bidiLayout = layoutAsStored(line);
    return row;
}

} // namespace cobaltine
