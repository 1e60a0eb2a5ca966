#include "engine/glyphs/FramePainter.h"

namespace cobaltine {

namespace {

using platform::Blend;
using platform::Ink;
using platform::PixelPainter;
using platform::PixelRect;

} // namespace

void FramePainter::prepare(const SnapshotRenderContext& context) {
    cell_ = CellPixels(context);
    letters_.prepare(context);
    decorations_.prepare(context);
}

void FramePainter::paint(const TerminalSnapshot& snapshot, const PixelRect& area, platform::Bitmap& picture) {
    const SnapshotRenderContext& context = *snapshot.renderContext;
    prepare(context);
    findRows(snapshot, area, picture);

    PixelPainter painter(picture);
    painter.setClip(area);
    painter.fill(area, Ink(context.effectiveBackgroundColor, Blend::replace));
    images_.draw(ImageLayer::belowBackgrounds, painter);
    drawBackgrounds(painter);
    images_.draw(ImageLayer::underText, painter);
    for (const Row& row : rows_) letters_.drawLetters(*row.line, row.place, painter);
    letters_.drawColorGlyphs(painter);
    for (const Row& row : rows_)
        for (const ViewLineSegment& segment : row.line->segments)
            decorations_.draw(segment, row.place, painter);
    for (const ImageLayer layer : {ImageLayer::placeholders, ImageLayer::overText, ImageLayer::inLines})
        images_.draw(layer, painter);
}

void FramePainter::paintCharacters(const LineSegments& line, const PictureRow& row, const Ink& ink,
                                   platform::Bitmap& picture) {
    PixelPainter painter(picture);
    letters_.drawLetters(line, row, painter, ink);
    letters_.drawColorGlyphs(painter);
}

/// Also the neighbours whose letters reach into the area.
void FramePainter::findRows(const TerminalSnapshot& snapshot, const PixelRect& area,
                            const platform::Bitmap& picture) {
    rows_.clear();
    images_.prepare(snapshot, cell_, {0, 0, picture.width(), picture.height()});
    if (lines_.size() < snapshot.rows.size()) lines_.resize(snapshot.rows.size());
    for (std::size_t index = 0; index < snapshot.rows.size(); ++index) {
        const TerminalSnapshot::Row& row = *snapshot.rows[index];
        const auto screenRow = static_cast<std::int64_t>(index);
        const PictureRow place(screenRow, row.line.renderMode(), cell_, picture.width());
        if (place.ink.intersected(area).isEmpty()) continue;
        LineSegments& line = lines_[rows_.size()];
        builder_.buildLineSegments(row, snapshot.firstRow + screenRow, *snapshot.renderContext, line);
        images_.addRow(row, screenRow, place, line);
        rows_.push_back({place, &line});
    }
}

void FramePainter::drawBackgrounds(PixelPainter& painter) const {
    for (const auto& [place, line] : rows_) {
        const int cellWidth = cell_.width * place.stretch.x;
        for (const ViewLineSegment& segment : line->segments) {
            if (!segment.look.background.isVisible()) continue;
            painter.fill({place.left + segment.column * cellWidth, place.cells.y,
                          (segment.endColumn - segment.column) * cellWidth, place.cells.height},
                         segment.look.background);
        }
    }
}

} // namespace cobaltine
