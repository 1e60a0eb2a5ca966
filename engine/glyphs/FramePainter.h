#pragma once

#include "engine/glyphs/ImageLayers.h"
#include "engine/glyphs/PictureRow.h"
#include "engine/glyphs/SnapshotTextBuilder.h"
#include "engine/glyphs/TextDecorations.h"
#include "engine/glyphs/TextPainter.h"
#include "platform/canvas/PixelPainter.h"

#include <cstddef>
#include <vector>

namespace cobaltine {

/// Paints the rows of a snapshot, layer by layer: backgrounds, letters, coloured glyphs, lines, and
/// pictures between and over them.
///
/// What is painted in pieces equals, pixel for pixel, the same screen painted at once.
class FramePainter {
  public:
    /// Whole device pixels of the picture, whatever was there before.
    void paint(const TerminalSnapshot& snapshot, const platform::PixelRect& area, platform::Bitmap& picture);

    /// A row's characters alone, in one colour.
    void paintCharacters(const LineSegments& line, const PictureRow& row, const platform::Ink& ink,
                         platform::Bitmap& picture);
    void prepare(const SnapshotRenderContext& context);
    SnapshotTextBuilder& textBuilder() { return builder_; }

  private:
    struct Row {
        PictureRow place;
        LineSegments* line;
    };

    void findRows(const TerminalSnapshot& snapshot, const platform::PixelRect& area,
                  const platform::Bitmap& picture);
    void drawBackgrounds(platform::PixelPainter& painter) const;

    SnapshotTextBuilder builder_;
    TextPainter letters_;
    TextDecorations decorations_;
    ImageLayers images_;
    CellPixels cell_;
    std::vector<Row> rows_;           ///< that have anything in the area
    std::vector<LineSegments> lines_; ///< keep their memory from frame to frame
};

} // namespace cobaltine
