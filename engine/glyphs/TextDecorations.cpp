/*
 * Draws underlines and strikethroughs as plain fills, and curly underlines as a coverage picture
 * laid side by side. `prepare` turns the font's measures into pixels for the current cell and has
 * to run before `draw`, which narrows the painter's clip to a segment's cells and then paints both
 * kinds of line. Their heights come from `topOf`, which keeps them in the row. Wave pictures are
 * made once for each stretch and kept until the pixel sizes change.
 */
#include "engine/glyphs/TextDecorations.h"

#include "engine/glyphs/GlyphSlotFit.h"

#include <cmath>
#include <numbers>
#include <tuple>

namespace cobaltine {

namespace {

using platform::GlyphPicture;
using platform::Ink;
using platform::nearestPixel;
using platform::PixelRect;
using platform::PixelTarget;

/// Strokes and gaps of the same length, the first stroke at `origin`.
void fillPattern(const PixelRect& line, int origin, int length, PixelTarget& painter, const Ink& ink) {
    // Goes back to the last period that begins at or before the line, so neighbouring segments
    // share one pattern. With origin 0, length 3 and a line from 16, this gives 16 / 6 * 6 = 12;
    // the stroke at 12 is cut away by the intersection, and the next starts at 18.
    const int first = origin + (line.x - origin) / (2 * length) * (2 * length);
    for (int x = first; x < line.maxX(); x += 2 * length)
        painter.fill(line.intersected({x, line.y, length, line.height}), ink);
}

struct WaveForm {
    int period;
    double amplitude;
    int thickness;
};

/// How much of each pixel the wave covers: the mean of a few upright cuts through it.
GlyphPicture drawnWave(const WaveForm& form) {
    constexpr int length = 64;
    constexpr int cuts = 8;
    const double circle = 2 * std::numbers::pi / form.period;
    GlyphPicture picture;
    // Whole periods only, so that copies laid side by side join without a step: a period of 6
    // gives (64 / 6 + 1) * 6 = 66 pixels.
    picture.width = (length / form.period + 1) * form.period;
    picture.height = int(std::ceil(2 * form.amplitude)) + form.thickness;
    picture.stride = (picture.width + 3) & ~3;
    picture.pixels.resize(std::size_t(picture.stride) * std::size_t(picture.height));
    for (int x = 0; x < picture.width; ++x) {
        for (int y = 0; y < picture.height; ++y) {
            double covered = 0;
            for (int cut = 0; cut < cuts; ++cut) {
                const double angle = circle * (x + (cut + 0.5) / cuts);
                const double slope = form.amplitude * circle * std::cos(angle);
                // An upright cut through a sloping stroke is longer than the stroke is thick.
                // Without this factor the wave would look thin between its crests.
                const double half = form.thickness / 2.0 * std::hypot(1, slope);
                const double middle = picture.height / 2.0 - form.amplitude * std::sin(angle);
                // The overlap of the cut with the pixel from y to y + 1. It is negative where the
                // two don't meet, hence the clamp.
                covered += std::clamp(std::min(middle + half, y + 1.0) - std::max(middle - half, double(y)),
                                      0.0, 1.0);
            }
            picture.pixels[std::size_t(y) * std::size_t(picture.stride) + std::size_t(x)] =
                std::uint8_t(std::lround(covered / cuts * 255));
        }
    }
    return picture;
}

} // namespace

void TextDecorations::prepare(const SnapshotRenderContext& context) {
    const auto form = [this] { return std::tuple(cell_, thickness_, unit_); };
    const auto before = form();
    cell_ = CellPixels(context);
    metrics_ = context.fonts.normal.metrics();
    baseline_ = GlyphSlots(context.fonts, context.cellDimension, cell_.scale).baselineOffset();
    thickness_ = cell_.pixels(metrics_.underlineThickness);
    unit_ = std::max(thickness_, cell_.pixels(1));
    // The pictures depend on these values and the stretch alone, so a new baseline or underline
    // position keeps them.
    if (form() != before) waves_.clear();
}

void TextDecorations::draw(const ViewLineSegment& segment, const PictureRow& row, PixelTarget& painter) {
    const SegmentLook& look = segment.look;
    if (!look.underline.isVisible() && !look.strikethrough.isVisible()) return;
    const int cellWidth = cell_.width * row.stretch.x;
    const PixelRect cells = PixelRect{row.left + segment.column * cellWidth, row.cells.y,
                                      (segment.endColumn - segment.column) * cellWidth, row.cells.height}
                                .intersected(row.cells);
    // The clip cuts off what a wave's picture has outside the segment; the caller's clip is put
    // back at the end.
    const PixelRect clip = painter.clip();
    painter.setClip(cells.intersected(clip));
    drawUnderline(look.underlineStyle, cells, row, painter, look.underline);
    if (look.strikethrough.isVisible()) {
        const platform::FontMetrics& font = look.font.metrics();
        const int thickness = cell_.pixels(font.underlineThickness * row.stretch.y);
        const int top = topOf((font.xHeight + font.underlineThickness) / 2, thickness, row);
        painter.fill({cells.x, top, cells.width, thickness}, look.strikethrough);
    }
    painter.setClip(clip);
}

void TextDecorations::drawUnderline(UnderlineStyle style, const PixelRect& cells, const PictureRow& row,
                                    PixelTarget& painter, const Ink& ink) {
    const int thickness = thickness_ * row.stretch.y;
    PixelRect line{cells.x, underlineTop(row), cells.width, thickness};
    switch (style) {
    case UnderlineStyle::none: return;
    case UnderlineStyle::single: return painter.fill(line, ink);
    case UnderlineStyle::doubled: {
        const int second = thickness + cell_.pixels(1) * row.stretch.y;
        // The lowest start at which both lines fit. In a row of 20 pixels with lines and gap of 1,
        // `second` is 2 and `lowest` 17, so the lines stand at 17 and 19 at the latest.
        const int lowest = row.top + cell_.height * row.stretch.y - second - thickness;
        line.y = std::max(row.top, std::min(line.y, lowest));
        painter.fill(line, ink);
        line.y += second;
        return painter.fill(line, ink);
    }
    case UnderlineStyle::curly: return drawWave(cells, row, painter, ink);
    case UnderlineStyle::dotted: return fillPattern(line, row.left, unit_ * row.stretch.x, painter, ink);
    case UnderlineStyle::dashed: {
        const int length = std::max(2 * thickness_, cell_.pixels(2)) * row.stretch.x;
        return fillPattern(line, row.left, length, painter, ink);
    }
    }
}

void TextDecorations::drawWave(const PixelRect& cells, const PictureRow& row, PixelTarget& painter,
                               const Ink& ink) {
    const GlyphPicture& picture = wave(row.stretch);
    // Hangs from where a plain line has its upper edge: around the line's middle it would cross the letters.
    const int lowest = row.top + cell_.height * row.stretch.y - picture.height;
    const int top = std::max(row.top, std::min(underlineTop(row), lowest));
    // Counted in whole pictures from the row's left edge, so the wave runs on across segments
    // wherever they begin.
    const int first = row.left + (cells.x - row.left) / picture.width * picture.width;
    for (int x = first; x < cells.maxX(); x += picture.width) painter.draw(picture, x, top, ink);
}

const GlyphPicture& TextDecorations::wave(Stretch stretch) {
    for (const Wave& wave : waves_)
        if (wave.stretch == stretch) return wave.picture;
    constexpr int shortestPeriod = 6; // in pixels; a shorter wave is a blurred bar
    const int period = std::max({4 * thickness_, cell_.pixels(4), shortestPeriod});
    const double amplitude = std::max(double(thickness_), std::min(cell_.scale, double(cell_.pixels(1))));
    waves_.push_back({stretch, drawnWave({.period = period * stretch.x,
                                          .amplitude = amplitude * stretch.y,
                                          .thickness = thickness_ * stretch.y})});
    // The reference holds only until a later call adds a wave or `prepare` clears them.
    return waves_.back().picture;
}

/// As far below the letters as the line is thick: some fonts let it touch them.
int TextDecorations::underlineTop(const PictureRow& row) const {
    const int thickness = thickness_ * row.stretch.y;
    const int rowEnd = row.top + cell_.height * row.stretch.y;
    const int baseline = rowEnd - int(nearestPixel(baseline_ * cell_.scale * row.stretch.y));
    // In a row of 20 pixels with the baseline at 15 and a thickness of 2, the line starts no
    // higher than 17. With the baseline at 17 the row's end limits it to 18.
    const int apart = std::min(baseline + thickness, rowEnd - thickness);
    return std::max(topOf(metrics_.underlinePosition, thickness, row), apart);
}

int TextDecorations::topOf(double middle, int height, const PictureRow& row) const {
    const int rowHeight = cell_.height * row.stretch.y;
    const double below = (baseline_ + middle) * cell_.scale * row.stretch.y; // the row's lower edge
    // Half the height on top of the middle reaches the upper edge, counted from below: in a row of
    // 20 with `below` 3 and a height of 2, `top` is 20 - 4 = 16.
    const int top = rowHeight - int(nearestPixel(below + height / 2.0));
    // The inner max keeps the upper bound from falling under 0 when the line is higher than the
    // row; `std::clamp` needs ordered bounds.
    return row.top + std::clamp(top, 0, std::max(0, rowHeight - height));
}

} // namespace cobaltine
