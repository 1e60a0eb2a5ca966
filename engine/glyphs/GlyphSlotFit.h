#pragma once

#include "engine/frames/FrameFontSet.h"
#include "engine/glyphs/TerminalGlyphFallbackProvider.h"
#include "platform/Geometry.h"

namespace cobaltine {

/// How a glyph is moved and scaled, about its origin, to fit into its cells. In points.
struct GlyphSlotFit {
    double dx = 0;
    double dy = 0;
    double scaleX = 1;
    double scaleY = 1;

    bool operator==(const GlyphSlotFit&) const = default;
};

/// What stands in the cells of a character: a glyph, or a letter with signs beside it.
struct GlyphExtent {
    double advance = 0;
    platform::Rect ink = {};

    static GlyphExtent of(const platform::Font& font, platform::GlyphId glyph) {
        return {font.advance(glyph), font.inkBox(glyph)};
    }
    void append(const GlyphExtent& other, double x);
};

/// Fits glyphs into the cells of a view. Letters of the view's own fonts need none: they gave the cell its
/// size.
class GlyphSlots {
  public:
    /// `scale` is how many device pixels a point has.
    GlyphSlots(const FrameFontSet& fonts, platform::Size cell, double scale);

    /// From a row's lower edge up to the line on which letters stand, in whole device pixels. What they need
    /// below it isn't rounded to points: above, each pixel counts for accents.
    double baselineOffset() const { return baseline_; }

    /// The advance in the middle of the cells, and smaller where the glyph would leave them.
    GlyphSlotFit wideGlyphFit(const GlyphExtent& glyphs, int columnWidth) const;
    /// Letters of the view's own font need nothing, but some fonts draw signs that are two cells wide.
    bool isOwnLetter(double advance) const;
    GlyphSlotFit ownSignFit(const GlyphExtent& glyphs) const;
    /// No wider than one cell.
    GlyphSlotFit fallbackGlyphFit(double advance) const;
    GlyphSlotFit policyGlyphFit(const platform::Font& font, platform::GlyphId glyph, int columnWidth,
                                const TerminalGlyphPlacementPolicy& policy) const;

  private:
    GlyphSlotFit centredFit(const GlyphExtent& glyphs, double slot) const;

    platform::Size cell_;
    double ascent_; ///< of the view's font
    double baseline_;
};

/// Whether it is one of the view's own faces, whatever fonts it asks for what it lacks.
bool containsFont(const FrameFontSet& fonts, const platform::Font& font);

} // namespace cobaltine
