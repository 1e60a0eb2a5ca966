#pragma once

#include "engine/glyphs/ImageLayers.h"
#include "engine/glyphs/PictureRow.h"
#include "engine/glyphs/SnapshotTextBuilder.h"
#include "engine/glyphs/TextDecorations.h"
#include "engine/glyphs/TextPainter.h"
#include "platform/canvas/PixelPainter.h"

#include <span>
#include <vector>

namespace cobaltine {

/// Paints the rows of a snapshot, layer by layer: backgrounds, letters, coloured glyphs, lines, and
/// pictures between and over them.
///
/// What is painted in pieces equals, pixel for pixel, the same screen painted at once. The GPU draws the same
/// layers of the same rows.
class FramePainter {
  public:
    struct Row {
        PictureRow place;
        LineSegments line;
        ColorGlyphs colorGlyphs; ///< of the letters that were drawn last
        RowImages images;
    };

    /// Whole device pixels of the picture, whatever was there before.
    void paint(const TerminalSnapshot& snapshot, const platform::PixelRect& area, platform::Bitmap& picture);

    void prepare(const SnapshotRenderContext& context);
    SnapshotTextBuilder& textBuilder() { return builder_; }
    TextPainter& textPainter() { return letters_; }
    /// A row's characters alone, in one colour.
    void paintCharacters(const LineSegments& line, const PictureRow& row, const platform::Ink& ink,
                         platform::Bitmap& picture);

    // One row of a frame, layer by layer

    /// Has to be called for every frame. The view is as large as its picture.
    void prepare(const TerminalSnapshot& snapshot, const platform::PixelRect& view);
    PictureRow placeOf(const TerminalSnapshot& snapshot, std::size_t index) const;
    void findRow(const TerminalSnapshot& snapshot, std::size_t index, const PictureRow& place, Row& row);
    void drawBackgrounds(const Row& row, platform::PixelTarget& target) const;
    /// Returns how many glyphs could not be drawn now.
    int drawLetters(Row& row, platform::PixelTarget& target);
    void drawLines(const Row& row, platform::PixelTarget& target);

  private:
    std::span<Row> findRows(const TerminalSnapshot& snapshot, const platform::PixelRect& area);
    void drawGround(const Row& row, const platform::Ink& background, platform::PixelPainter& painter) const;
    void drawTop(const Row& row, platform::PixelPainter& painter);

    SnapshotTextBuilder builder_;
    TextPainter letters_;
    TextDecorations decorations_;
    ImageLayers images_;
    CellPixels cell_;
    int width_ = 0;         ///< of the view
    std::vector<Row> rows_; ///< keep their memory from frame to frame
};

} // namespace cobaltine
