#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/glyphs/PictureRow.h"
#include "engine/glyphs/ScaledPictures.h"
#include "engine/glyphs/SnapshotTextBuilder.h"
#include "platform/canvas/PixelPainter.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace cobaltine {

/// Where pictures lie between the other layers of a frame, from below.
enum class ImageLayer : std::uint8_t { belowBackgrounds, underText, placeholders, overText, inLines };

/// Where a picture of the kitty protocol lies on its cells, in pixels of the view.
platform::PixelRect placeOf(const KittyGraphicsRenderPlacement& placement, const CellPixels& cell);

/// Draws the pictures of rows. Each row shows its uppermost ones, up to many times its own area in all: a few
/// kilobytes of output can lay thousands over the whole screen.
class ImageLayers {
  public:
    /// Forgets the rows of the last frame.
    void prepare(const TerminalSnapshot& snapshot, const CellPixels& cell, const platform::PixelRect& view);
    /// `index` counts from the top of the view.
    void addRow(const TerminalSnapshot::Row& row, std::int64_t index, const PictureRow& place,
                const LineSegments& line);
    void draw(ImageLayer layer, platform::PixelPainter& painter) const;

  private:
    /// A picture as a row would show it.
    struct Shown {
        ImageLayer layer;
        PicturePixels from;
        platform::PixelRect part;  ///< of these pixels
        platform::PixelRect place; ///< of the part, in the view
        platform::PixelRect clip;
    };
    struct Drawn {
        ScaledPictures::Picture picture;
        int x;
        int y;
        platform::PixelRect clip;
    };

    void findPlacements(std::int64_t index, const PictureRow& place);
    void findPlaceholders(const PictureRow& place, const LineSegments& line);
    void findInLine(const TerminalSnapshot::Row& row, const PictureRow& place);
    void drawUppermost(const PictureRow& place);

    const TerminalSnapshot* snapshot_ = nullptr;
    CellPixels cell_;
    platform::PixelRect view_;
    ScaledPictures pictures_;
    std::vector<Shown> shown_; ///< by one row, in no order of layers
    std::array<std::vector<Drawn>, 5> drawn_;
};

} // namespace cobaltine
