/*
 * Works out how glyphs are moved and scaled to fit their cells. GlyphSlots derives the baseline
 * from the metrics of the view's font once, and its fit methods place glyphs relative to it:
 * centred over several cells, shrunk into one, or as a placement policy asks. Results are in
 * points, with y upwards from the baseline, and a default GlyphSlotFit leaves the glyph as it is.
 */
#include "engine/glyphs/GlyphSlotFit.h"

#include "platform/PixelGrid.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cobaltine {

namespace {

constexpr double smallestScale = 0.1;

/// Where the glyph's ink lies, or the box of the whole group that it is a part of.
platform::Rect fittedBox(const platform::Rect& ink, const TerminalGlyphPlacementPolicy& policy) {
    using enum TerminalGlyphPlacementPolicy::Placement;
    if (policy.placement != grouped || !policy.relativeBounds || policy.relativeBounds->isEmpty()) return ink;
    const platform::Rect& part = *policy.relativeBounds;
    // The part is given in fractions of the group, so dividing by it yields the whole. Ink at x 2
    // that is 5 wide and fills the right half, x 0.5 and width 0.5, belongs to a group 10 wide
    // that starts at -3.
    const double width = ink.width / part.width;
    const double height = ink.height / part.height;
    return {.x = ink.x - width * part.x, .y = ink.y - height * part.y, .width = width, .height = height};
}

} // namespace

void GlyphExtent::append(const GlyphExtent& other, double x) {
    // The advance counts even for a glyph without ink, such as a space.
    advance += other.advance;
    platform::Rect more = other.ink;
    more.x += x;
    if (more.isEmpty()) return;
    if (ink.isEmpty()) ink = more;
    // Both far edges are taken before x and y change, because they are computed from them.
    const double right = std::max(ink.maxX(), more.maxX());
    const double top = std::max(ink.maxY(), more.maxY());
    ink.x = std::min(ink.x, more.x);
    ink.y = std::min(ink.y, more.y);
    ink.width = right - ink.x;
    ink.height = top - ink.y;
}

GlyphSlots::GlyphSlots(const FrameFontSet& fonts, platform::Size cell, double scale)
    : cell_(cell), ascent_(fonts.normal.metrics().ascent) {
    const platform::FontMetrics& metrics = fonts.normal.metrics();
    const double below = metrics.descent + metrics.leading;
    const auto pixels = [&](double points) { return platform::pixelAbove(points * scale); };
    const double gap =
        std::max(0.0, platform::nearestPixel(cell.height * scale) - pixels(metrics.ascent + below));
    // Spare pixels are shared out above and below, an odd one going above. At scale 2, with an
    // ascent of 10, 3 below it and a cell 15 high, the gap is 30 - 26 = 4 pixels and the baseline
    // lies (6 + 2) / 2 = 4 points up.
    baseline_ = (pixels(below) + std::floor(gap / 2)) / scale;
}

GlyphSlotFit GlyphSlots::wideGlyphFit(const GlyphExtent& glyphs, int columnWidth) const {
    return columnWidth < 2 || !(glyphs.advance > 0) ? GlyphSlotFit{}
                                                    : centredFit(glyphs, cell_.width * columnWidth);
}

bool GlyphSlots::isOwnLetter(double advance) const {
    return advance < 1.5 * cell_.width; // cells are as wide as a letter, rounded
}

GlyphSlotFit GlyphSlots::ownSignFit(const GlyphExtent& glyphs) const {
    return centredFit(glyphs, cell_.width);
}

GlyphSlotFit GlyphSlots::centredFit(const GlyphExtent& glyphs, double slot) const {
    const auto& [advance, ink] = glyphs;
    const double shrink = ink.isEmpty() ? 1 : std::min({cell_.height / ink.height, slot / ink.width, 1.0});
    // Ink that fits keeps its baseline and is only moved sideways: an advance of 16 in a slot of
    // 20 moves by 2.
    if (shrink == 1) return {.dx = (slot - advance) / 2};
    const double scale = std::max(shrink, smallestScale);
    // Sideways the scaled advance is centred, but upwards it is the ink, whose middle goes to half
    // the cell's height.
    return {.dx = (slot - advance * scale) / 2,
            .dy = cell_.height / 2 - baseline_ - scale * (ink.y + ink.height / 2),
            .scaleX = scale,
            .scaleY = scale};
}

GlyphSlotFit GlyphSlots::fallbackGlyphFit(double advance) const {
    // Scaling about the origin keeps the glyph on the baseline, so no shift is needed. An advance
    // of 12 in a cell of 10 gives 10 / 12 both ways.
    if (!(advance > cell_.width)) return {};
    return {.scaleX = cell_.width / advance, .scaleY = cell_.width / advance};
}

GlyphSlotFit GlyphSlots::policyGlyphFit(const platform::Font& font, platform::GlyphId glyph, int columnWidth,
                                        const TerminalGlyphPlacementPolicy& policy) const {
    using enum TerminalGlyphPlacementPolicy::Placement;
    const platform::Rect ink = font.inkBox(glyph);
    if (ink.isEmpty()) return {};
    const TerminalGlyphPadding& padding = policy.padding;
    // At least one cell, even for a column width or a maximum of 0.
    const int cells = std::max(1, std::min(columnWidth, policy.maximumCellWidth.value_or(columnWidth)));
    // Padding is a fraction of one cell and is taken off once, however many cells there are. The
    // lower limit of one point keeps the scales positive.
    const double width = std::max(1.0, cell_.width * (cells - padding.left - padding.right));
    const double height = std::max(1.0, cell_.height * (1 - padding.top - padding.bottom));
    const platform::Rect box = fittedBox(ink, policy);

    GlyphSlotFit fit{.scaleX = width / box.width, .scaleY = height / box.height};
    if (policy.placement != stretch) {
        double scale = std::min(fit.scaleX, fit.scaleY);
        if (policy.placement != cover) {
            const bool isLetterHigh = cells < 2 && ascent_ > 0 && ascent_ < height;
            // Unlike cover, this never enlarges, and in a single cell the ascent may limit the
            // height. For a box of 16 by 20 in a space of 8 by 18 with an ascent of 14, the scale
            // is min(14 / 20, 8 / 16, 1) = 0.5.
            scale = std::min({(isLetterHigh ? ascent_ : height) / box.height, fit.scaleX, 1.0});
        }
        fit.scaleX = fit.scaleY = std::max(scale, smallestScale);
    }
    // The box is centred, not the ink, so that the parts of a group keep their places to each
    // other.
    fit.dx = padding.left * cell_.width + (width - fit.scaleX * box.width) / 2 - box.x * fit.scaleX;
    fit.dy = padding.bottom * cell_.height + height / 2 - baseline_ - fit.scaleY * (box.y + box.height / 2);
    return fit;
}

bool containsFont(const FrameFontSet& fonts, const platform::Font& font) {
    const std::array own{&fonts.normal, &fonts.bold, &fonts.italic, &fonts.boldItalic};
    return std::ranges::any_of(own, [&](const platform::Font* face) {
        // Compares the face and the size only, since fonts that differ in their cascades alone
        // count as the same here.
        return &face->face() == &font.face() && face->size() == font.size();
    });
}

} // namespace cobaltine
