/*
 * Paints a snapshot into a bitmap row by row, with the layers of neighbouring rows interleaved so
 * that letters may reach beyond their own cells. A frame starts with prepare, which sets the cell
 * and view sizes that the other steps read; then placeOf and findRow collect what a row shows, and
 * the draw methods put its layers on the target. paint does all of that for one area, while the
 * public steps let a caller go through a row by itself. Rows are reused from frame to frame, so
 * their contents hold only until they are found again.
 */
#include "engine/glyphs/FramePainter.h"

#include "engine/model/Profiling.h"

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

void FramePainter::prepare(const TerminalSnapshot& snapshot, const PixelRect& view) {
    // This comes first because it sets cell_, which the images are given next.
    prepare(*snapshot.renderContext);
    images_.prepare(snapshot, cell_, view);
    width_ = view.width;
}

void FramePainter::paint(const TerminalSnapshot& snapshot, const PixelRect& area, platform::Bitmap& picture) {
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::frameDraw);
    // The view is the whole picture even when the area is small, so that the layout doesn't depend
    // on the piece that is painted.
    prepare(snapshot, {0, 0, picture.width(), picture.height()});
    const std::span<Row> rows = findRows(snapshot, area);
    PixelPainter painter(picture);
    // Neighbouring rows are drawn too, and the clip keeps them from changing pixels outside the
    // area.
    painter.setClip(area);
    const Ink background(snapshot.renderContext->effectiveBackgroundColor, Blend::replace);
    // Each row fills its own ground, so only what lies below the last one is left to fill; without
    // rows that is the whole area.
    const int end = rows.empty() ? area.y : rows.back().place.cells.maxY();
    painter.fill({area.x, end, area.width, area.maxY() - end}, background);

    // Letters reach half a row up and down. So a layer that follows the one below it at a row's distance is
    // drawn as if that were finished, and the pixels are still at hand.
    for (std::size_t step = 0; step < rows.size() + 3; ++step) {
        const auto rowBehind = [&](std::size_t distance) {
            return step >= distance && step - distance < rows.size() ? &rows[step - distance] : nullptr;
        };
        if (const Row* const row = rowBehind(0)) drawGround(*row, background, painter);
        if (Row* const row = rowBehind(1)) drawLetters(*row, painter);
        if (const Row* const row = rowBehind(2)) TextPainter::draw(row->colorGlyphs, painter);
        if (const Row* const row = rowBehind(3)) drawTop(*row, painter);
    }
    interval.end();
}

/// Also the neighbours whose letters reach into the area.
std::span<FramePainter::Row> FramePainter::findRows(const TerminalSnapshot& snapshot, const PixelRect& area) {
    // The vector only grows, as shrinking it would free the memory that its rows hold.
    if (rows_.size() < snapshot.rows.size()) rows_.resize(snapshot.rows.size());
    std::size_t count = 0;
    for (std::size_t index = 0; index < snapshot.rows.size(); ++index) {
        const PictureRow place = placeOf(snapshot, index);
        if (!place.ink.intersected(area).isEmpty()) findRow(snapshot, index, place, rows_[count++]);
    }
    return std::span(rows_).first(count);
}

PictureRow FramePainter::placeOf(const TerminalSnapshot& snapshot, std::size_t index) const {
    return {std::int64_t(index), snapshot.rows[index]->line.renderMode(), cell_, width_};
}

void FramePainter::findRow(const TerminalSnapshot& snapshot, std::size_t index, const PictureRow& place,
                           Row& row) {
    const TerminalSnapshot::Row& source = *snapshot.rows[index];
    const auto screenRow = std::int64_t(index);
    row.place = place;
    // The line has to be built before the images are looked up, since its placeholder cells tell
    // which pictures to show. The builder counts rows from the snapshot's first row, the images
    // from the top of the view.
    builder_.buildLineSegments(source, snapshot.firstRow + screenRow, *snapshot.renderContext, row.line);
    images_.find(source, screenRow, place, row.line, row.images);
}

void FramePainter::drawGround(const Row& row, const Ink& background, PixelPainter& painter) const {
    painter.fill(row.place.cells, background);
    ImageLayers::draw(row.images, ImageLayer::belowBackgrounds, painter);
    drawBackgrounds(row, painter);
    ImageLayers::draw(row.images, ImageLayer::underText, painter);
}

void FramePainter::drawBackgrounds(const Row& row, platform::PixelTarget& target) const {
    const PictureRow& place = row.place;
    // Columns of a stretched row are wider. With cells of 10 pixels and a stretch of 2, a segment
    // from column 3 to 5 starts 60 pixels from the left and is 40 wide.
    const int cellWidth = cell_.width * place.stretch.x;
    for (const ViewLineSegment& segment : row.line.segments) {
        if (!segment.look.background.isVisible()) continue;
        target.fill({place.left + segment.column * cellWidth, place.cells.y,
                     (segment.endColumn - segment.column) * cellWidth, place.cells.height},
                    segment.look.background);
    }
}

int FramePainter::drawLetters(Row& row, platform::PixelTarget& target) {
    // The row may still hold the glyphs of an earlier frame, or of an earlier call for the same
    // row.
    row.colorGlyphs.clear();
    return letters_.drawLetters(row.line, row.place, target, row.colorGlyphs);
}

void FramePainter::drawLines(const Row& row, platform::PixelTarget& target) {
    for (const ViewLineSegment& segment : row.line.segments) decorations_.draw(segment, row.place, target);
}

void FramePainter::drawTop(const Row& row, PixelPainter& painter) {
    drawLines(row, painter);
    // The last layer ends up on top: pictures in lines cover those over the text, which cover
    // placeholders.
    for (const ImageLayer layer : {ImageLayer::placeholders, ImageLayer::overText, ImageLayer::inLines})
        ImageLayers::draw(row.images, layer, painter);
}

// Needs only the prepare that takes a context, since neither images nor the view's width are used.
// No ground is drawn, so the picture keeps what it held around the characters.
void FramePainter::paintCharacters(const LineSegments& line, const PictureRow& row, const Ink& ink,
                                   platform::Bitmap& picture) {
    PixelPainter painter(picture);
    ColorGlyphs colorGlyphs;
    letters_.drawLetters(line, row, painter, colorGlyphs, ink);
    TextPainter::draw(colorGlyphs, painter);
}

} // namespace cobaltine
