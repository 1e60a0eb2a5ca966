#pragma once

#include "engine/glyphs/PictureRow.h"
#include "engine/glyphs/SnapshotTextBuilder.h"
#include "platform/canvas/PixelTarget.h"
#include "platform/text/GlyphPicture.h"

#include <vector>

namespace cobaltine {

/// Draws the lines under and through text on whole device pixels, within the cells that they belong to.
/// Patterns are counted from the row's left edge, and so run on from cell to cell.
class TextDecorations {
  public:
    void prepare(const SnapshotRenderContext& context);

    void draw(const ViewLineSegment& segment, const PictureRow& row, platform::PixelTarget& painter);

  private:
    struct Wave {
        Stretch stretch;
        platform::GlyphPicture picture; ///< as many whole periods as make it long
    };

    void drawUnderline(UnderlineStyle style, const platform::PixelRect& cells, const PictureRow& row,
                       platform::PixelTarget& painter, const platform::Ink& ink);
    void drawWave(const platform::PixelRect& cells, const PictureRow& row, platform::PixelTarget& painter,
                  const platform::Ink& ink);
    const platform::GlyphPicture& wave(Stretch stretch);
    int underlineTop(const PictureRow& row) const;
    /// The upper edge of what is `height` pixels high and has its middle so many points above the baseline.
    /// It stays in the row.
    int topOf(double middle, int height, const PictureRow& row) const;

    CellPixels cell_;
    platform::FontMetrics metrics_; ///< of the view's font
    double baseline_ = 0;           ///< in points, above the row's lower edge
    int thickness_ = 1;             ///< of an underline
    int unit_ = 1;                  ///< the length of a dot
    std::vector<Wave> waves_;
};

} // namespace cobaltine
