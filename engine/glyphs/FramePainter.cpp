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
    prepare(*snapshot.renderContext);
    const std::span<Row> rows = findRows(snapshot, area, picture);
    PixelPainter painter(picture);
    painter.setClip(area);
    const Ink background(snapshot.renderContext->effectiveBackgroundColor, Blend::replace);
    const int end = rows.empty() ? area.y : rows.back().place.cells.maxY();
    painter.fill({area.x, end, area.width, area.maxY() - end}, background);

    // Letters reach half a row up and down. So a layer that follows the one below it at a row's distance is
    // drawn as if that were finished, and the pixels are still at hand.
    for (std::size_t step = 0; step < rows.size() + 3; ++step) {
        const auto rowBehind = [&](std::size_t distance) {
            return step >= distance && step - distance < rows.size() ? &rows[step - distance] : nullptr;
        };
        if (const Row* const row = rowBehind(0)) drawGround(*row, background, painter);
        if (Row* const row = rowBehind(1))
            letters_.drawLetters(row->line, row->place, painter, row->colorGlyphs);
        if (const Row* const row = rowBehind(2)) TextPainter::draw(row->colorGlyphs, painter);
        if (const Row* const row = rowBehind(3)) drawTop(*row, painter);
    }
}

/// Also the neighbours whose letters reach into the area.
std::span<FramePainter::Row> FramePainter::findRows(const TerminalSnapshot& snapshot, const PixelRect& area,
                                                    const platform::Bitmap& picture) {
    images_.prepare(snapshot, cell_, {0, 0, picture.width(), picture.height()});
    if (rows_.size() < snapshot.rows.size()) rows_.resize(snapshot.rows.size());
    std::size_t count = 0;
    for (std::size_t index = 0; index < snapshot.rows.size(); ++index) {
        const TerminalSnapshot::Row& source = *snapshot.rows[index];
        const auto screenRow = static_cast<std::int64_t>(index);
        const PictureRow place(screenRow, source.line.renderMode(), cell_, picture.width());
        if (place.ink.intersected(area).isEmpty()) continue;
        Row& row = rows_[count++];
        row.place = place;
        builder_.buildLineSegments(source, snapshot.firstRow + screenRow, *snapshot.renderContext, row.line);
        row.colorGlyphs.clear();
        images_.find(source, screenRow, place, row.line, row.images);
    }
    return std::span(rows_).first(count);
}

void FramePainter::drawGround(const Row& row, const Ink& background, PixelPainter& painter) const {
    const PictureRow& place = row.place;
    painter.fill(place.cells, background);
    ImageLayers::draw(row.images, ImageLayer::belowBackgrounds, painter);
    const int cellWidth = cell_.width * place.stretch.x;
    for (const ViewLineSegment& segment : row.line.segments) {
        if (!segment.look.background.isVisible()) continue;
        painter.fill({place.left + segment.column * cellWidth, place.cells.y,
                      (segment.endColumn - segment.column) * cellWidth, place.cells.height},
                     segment.look.background);
    }
    ImageLayers::draw(row.images, ImageLayer::underText, painter);
}

void FramePainter::drawTop(const Row& row, PixelPainter& painter) {
    for (const ViewLineSegment& segment : row.line.segments) decorations_.draw(segment, row.place, painter);
    for (const ImageLayer layer : {ImageLayer::placeholders, ImageLayer::overText, ImageLayer::inLines})
        ImageLayers::draw(row.images, layer, painter);
}

void FramePainter::paintCharacters(const LineSegments& line, const PictureRow& row, const Ink& ink,
                                   platform::Bitmap& picture) {
    PixelPainter painter(picture);
    ColorGlyphs colorGlyphs;
    letters_.drawLetters(line, row, painter, colorGlyphs, ink);
    TextPainter::draw(colorGlyphs, painter);
}

} // namespace cobaltine
