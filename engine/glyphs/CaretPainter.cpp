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
    const auto segment = std::ranges::find_if(
        line.segments, [&](const ViewLineSegment& candidate) { return column < candidate.endColumn; });
    if (segment != line.segments.end() && segment->look.background.isVisible() &&
        segment->look.background.color == Ink(colors.fill).color)
        std::swap(colors.fill, colors.text);
    colors.text.alpha = 1;
    return colors;
}

void drawOutline(platform::PixelPainter& painter, const PixelRect& cell, int thickness, const Ink& ink) {
    const int inner = cell.height - 2 * thickness;
    painter.fill({0, 0, cell.width, thickness}, ink);
    painter.fill({0, cell.height - thickness, cell.width, thickness}, ink);
    painter.fill({0, thickness, thickness, inner}, ink);
    painter.fill({cell.width - thickness, thickness, thickness, inner}, ink);
}

bool isBlock(CursorStyle style) {
    return style == CursorStyle::blinkBlock || style == CursorStyle::steadyBlock;
}

bool isBar(CursorStyle style) {
    return style == CursorStyle::blinkBar || style == CursorStyle::steadyBar;
}

} // namespace

std::optional<PaintedCaret> paintCaret(const TerminalSnapshot& snapshot, const TerminalPicture::Caret& caret,
                                       FramePainter& painter) {
    const auto& cursor = snapshot.cursor;
    if (!cursor || cursor->hidden || !snapshot.renderContext) return std::nullopt;
    const TerminalSnapshot::Row* const row = snapshot.row(cursor->absoluteRow);
    if (!row) return std::nullopt;

    const SnapshotRenderContext& context = *snapshot.renderContext;
    painter.prepare(context);
    const CellPixels cell(context);
    PictureRow place(cursor->absoluteRow - snapshot.firstRow, row->line.renderMode(), cell,
                     int(context.cols) * cell.width);
    const int cellWidth = cell.width * place.stretch.x;
    const PixelRect area{int(cursor->visualCol) * cellWidth, place.cells.y,
                         int(std::max<std::int64_t>(cursor->columnWidth, 1)) * cellWidth, cell.height};

    LineSegments line;
    painter.textBuilder().buildLineSegments(*row, cursor->absoluteRow, context, line);
    const CaretColors colors = colorsOn(line, cursor->visualCol, context);
    const auto picture = std::make_shared<platform::Bitmap>(area.width, area.height);
    platform::PixelPainter shape(*picture);
    const Ink ink(colors.fill, platform::Blend::replace);
    const int strip = cell.pixels(2);
    if (!caret.hasFocus) {
        drawOutline(shape, area, cell.pixels(1.5), ink);
    } else if (isBar(caret.style)) {
        shape.fill({0, 0, strip, area.height}, ink);
    } else if (!isBlock(caret.style)) {
        shape.fill({0, area.height - strip, area.width, strip}, ink);
    } else {
        shape.fill({0, 0, area.width, area.height}, ink);
        place.move(-area.x, -area.y);
        painter.paintCharacters(line, place, Ink(colors.text), *picture);
    }
    return PaintedCaret{area, picture};
}

} // namespace cobaltine
