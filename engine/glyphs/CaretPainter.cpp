/*
 * Finds the pixels under a snapshot's cursor and paints the caret as a picture of just that size.
 * caretCells gives the rectangle, and its emptiness tells paintCaret that there is nothing to
 * draw. paintCaret then builds the row's segments anew, picks colours that stand out from the
 * cell, and fills the shape; for a block it also prints the row's characters on top, moved so that
 * those under the caret land in the picture.
 */
#include "engine/glyphs/CaretPainter.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

using platform::Color;
using platform::Ink;
using platform::PixelRect;

struct CaretColors {
    Color fill;
    Color text;
};

/// On a cell of its own colour a caret would not be seen: there it turns its colours around.
CaretColors colorsOn(const LineSegments& line, std::int64_t column, const SnapshotRenderContext& context) {
    CaretColors colors{context.caretColor, context.caretTextColor};
    // The first segment that ends past the column holds it, as ends are exclusive: with ends at 3
    // and 8, column 3 belongs to the second.
    const auto segment = std::ranges::find_if(
        line.segments, [&](const ViewLineSegment& candidate) { return column < candidate.endColumn; });
    if (segment != line.segments.end() && segment->look.background.isVisible() &&
        segment->look.background.color == Ink(colors.fill).color)
        std::swap(colors.fill, colors.text);
    // After the swap this may be a translucent caret colour, and letters must stay solid. The fill
    // keeps its alpha.
    colors.text.alpha = 1;
    return colors;
}

void drawOutline(platform::PixelPainter& painter, const PixelRect& cell, int thickness, const Ink& ink) {
    // The sides span only what the top and bottom bars leave, so no corner is filled twice: 20
    // pixels at thickness 2 leave 16.
    const int inner = cell.height - 2 * thickness;
    painter.fill({0, 0, cell.width, thickness}, ink);
    painter.fill({0, cell.height - thickness, cell.width, thickness}, ink);
    painter.fill({0, thickness, thickness, inner}, ink);
    painter.fill({cell.width - thickness, thickness, thickness, inner}, ink);
}

enum class Shape : std::uint8_t { outline, block, strip, bar };

Shape shapeOf(const TerminalPicture::Caret& caret) {
    // Focus goes before style: without it even a bar or a strip becomes an outline.
    if (!caret.hasFocus) return Shape::outline;
    switch (caret.style) {
    case CursorStyle::blinkBlock:
    case CursorStyle::steadyBlock: return Shape::block;
    case CursorStyle::blinkUnderline:
    case CursorStyle::steadyUnderline: return Shape::strip;
    case CursorStyle::blinkBar:
    case CursorStyle::steadyBar: return Shape::bar;
    }
    return Shape::block;
}

/// On a picture as large as the caret's cell.
void draw(Shape shape, const CellPixels& cell, const Ink& ink, platform::Bitmap& picture) {
    platform::PixelPainter painter(picture);
    const PixelRect whole = painter.clip();
    const int thickness = cell.pixels(2);
    switch (shape) {
    case Shape::outline: return drawOutline(painter, whole, cell.pixels(1.5), ink);
    case Shape::block: return painter.fill(whole, ink);
    case Shape::strip: return painter.fill({0, whole.height - thickness, whole.width, thickness}, ink);
    case Shape::bar: return painter.fill({0, 0, thickness, whole.height}, ink);
    }
}

} // namespace

platform::PixelRect caretCells(const TerminalSnapshot& snapshot) {
    const auto& cursor = snapshot.cursor;
    const TerminalSnapshot::Row* const row = cursor ? snapshot.row(cursor->absoluteRow) : nullptr;
    if (!row || !snapshot.renderContext) return {};
    const CellPixels cell(*snapshot.renderContext);
    const int stretch = Stretch(row->line.renderMode()).x;
    // A cursor that reports no width still takes up one column.
    const std::int64_t width = std::max<std::int64_t>(cursor->columnWidth, 1);
    // Large letters leave room for half of the columns: behind them the caret stays at the line's end.
    const std::int64_t lastColumn = std::max<std::int64_t>(snapshot.renderContext->cols / stretch - width, 0);
    // With 80 columns, double width and a caret one column wide, lastColumn is 80 / 2 - 1 = 39, so
    // a cursor at column 60 is drawn at 39.
    return {int(std::min(cursor->visualCol, lastColumn)) * cell.width * stretch,
            int(cursor->absoluteRow - snapshot.firstRow) * cell.height, int(width) * cell.width * stretch,
            cell.height};
}

std::optional<PaintedCaret> paintCaret(const TerminalSnapshot& snapshot, const TerminalPicture::Caret& caret,
                                       FramePainter& painter) {
    const auto& cursor = snapshot.cursor;
    const PixelRect area = caretCells(snapshot);
    // An area that isn't empty means that cursor, row and render context are there, which the
    // dereferences below rely on.
    if (area.isEmpty() || cursor->hidden) return std::nullopt;

    const SnapshotRenderContext& context = *snapshot.renderContext;
    const CellPixels cell(context);
    const TerminalSnapshot::Row& row = *snapshot.row(cursor->absoluteRow);
    PictureRow place(cursor->absoluteRow - snapshot.firstRow, row.line.renderMode(), cell,
                     int(context.cols) * cell.width);
    LineSegments line;
    painter.textBuilder().buildLineSegments(row, cursor->absoluteRow, context, line);
    // Dividing by the stretched width turns the pixels back into the column after clamping: 624 /
    // (8 * 2) is 39.
    const CaretColors colors = colorsOn(line, area.x / (cell.width * place.stretch.x), context);
    const auto picture = std::make_shared<platform::Bitmap>(area.width, area.height);
    const Shape shape = shapeOf(caret);
    draw(shape, cell, Ink(colors.fill, platform::Blend::replace), *picture);
    if (shape == Shape::block) {
        // Brings the caret's corner to the picture's origin; the rest of the row falls outside.
        place.move(-area.x, -area.y);
        painter.prepare(context);
        painter.paintCharacters(line, place, Ink(colors.text), *picture);
    }
    return PaintedCaret{area, picture};
}

} // namespace cobaltine
