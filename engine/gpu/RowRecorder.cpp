/*
 * Records one row at a time as lists of coloured and textured cells, by acting as the target that
 * the painter draws on. `record` sets the layers for fills and pictures before the steps that need
 * them, since `fill` and `draw` are not told which step they serve. Letters come from the plain
 * table if it takes the row, otherwise from the painter.
 */
#include "engine/gpu/RowRecorder.h"

#include "engine/model/Profiling.h"

#include <utility>

namespace cobaltine {

namespace {

using platform::GlyphPicture;
using platform::Ink;
using platform::PixelRect;

/// Rows end where they want to; what lies outside the picture the GPU leaves out.
constexpr PixelRect everywhere{-(1 << 24), -(1 << 24), 1 << 25, 1 << 25};

} // namespace

RowRecorder::RowRecorder(GlyphAtlases atlases, PlainText& plainText, platform::GpuFrame& frame)
    : PixelTarget(everywhere), atlases_(atlases), plainText_(plainText), frame_(frame) {}

RowRecords RowRecorder::record(FramePainter& painter, FramePainter::Row& row) {
    // Positions are stored relative to this edge, so records do not depend on where the row
    // stands: y 45 in a row at 40 becomes 5.
    top_ = row.place.cells.y;
    fills_ = RecordLayer::backgrounds;
    painter.drawBackgrounds(row, *this);
    const ProfilingInterval plain = ProfilingInterval::begin(ProfilingEvent::rowPlain);
    const bool isPlain =
        plainText_.record(row, painter.textPainter(), frame_, records_[RecordLayer::letters]);
    plain.end();
    if (!isPlain) recordLetters(painter, row);
    // A cell has one line under its text, and the one through it lies above.
    pictures_ = RecordLayer::waves;
    fills_ = RecordLayer::lines;
    painter.drawLines(row, *this);
    // Leaves empty layers and no hole for the next row.
    return std::exchange(records_, {});
}

void RowRecorder::recordLetters(FramePainter& painter, FramePainter::Row& row) {
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::rowShape);
    pictures_ = RecordLayer::letters;
    const int missing = painter.drawLetters(row, *this);
    atlases_.letters.countMissing(missing);
    if (missing > 0) records_.hasHole = true;
    pictures_ = RecordLayer::colorGlyphs;
    for (const ColorGlyph& glyph : row.colorGlyphs) {
        setClip(glyph.clip);
        draw(*glyph.picture, glyph.x, glyph.y, Ink({1, 1, 1, 1}));
    }
    // Without this the last glyph's clip would also cut the lines that are drawn next.
    setClip(everywhere);
    interval.end();
}

void RowRecorder::fill(const PixelRect& rect, const Ink& ink) {
    const PixelRect area = rect.intersected(clip());
    if (area.isEmpty()) return;
    records_[fills_].add(ColorCell{.position = {float(area.x), float(area.y - top_)},
                                   .size = {float(area.width), float(area.height)},
                                   .color = colorOf(ink)});
}

void RowRecorder::draw(const GlyphPicture& picture, int x, int y, const Ink& ink) {
    if (picture.width == 0) return atlases_.letters.countBlank(picture.identity);
    const PixelRect place{x + picture.left, y - picture.top, picture.width, picture.height};
    const PixelRect area = place.intersected(clip());
    // Comes before the atlas lookup, so a glyph that is clipped away takes no room there.
    if (area.isEmpty()) return;
    const bool isColor = picture.format == GlyphPicture::Format::color;
    const auto region = (isColor ? atlases_.colorGlyphs : atlases_.letters).find(picture, frame_);
    if (!region) {
        records_.hasHole = true;
        return;
    }
    // The texture origin moves as far as the clip cuts: a picture 8 wide at x 10, clipped from 13
    // on, is drawn 5 wide, and its region at 100 is read from 103.
    const std::array size{float(area.width), float(area.height)};
    records_[pictures_].add(
        TextCell{.position = {float(area.x), float(area.y - top_)},
                 .size = size,
                 .texOrigin = {float(region->x + area.x - place.x), float(region->y + area.y - place.y)},
                 .texSize = size,
                 .color = colorOf(ink)});
}

// The next call with another ink overwrites what the reference shows; both callers copy it into a
// record at once.
const GpuColor& RowRecorder::colorOf(const Ink& ink) {
    if (ink != ink_) {
        ink_ = ink;
        color_ = gpuColor(ink);
    }
    return color_;
}

} // namespace cobaltine
