#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/glyphs/PictureRow.h"
#include "engine/glyphs/ScaledPictures.h"
#include "engine/glyphs/SnapshotTextBuilder.h"
#include "platform/canvas/PixelPainter.h"

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

namespace cobaltine {

/// Where pictures lie between the other layers of a frame, from below.
enum class ImageLayer : std::uint8_t { belowBackgrounds, underText, placeholders, overText, inLines };

/// Where a picture of the kitty protocol lies on its cells, in pixels of the view.
platform::PixelRect placeOf(const KittyGraphicsRenderPlacement& placement, const CellPixels& cell);

/// A picture that a row shows.
struct RowImage {
    ImageLayer layer;
    std::shared_ptr<const platform::Bitmap> bitmap;
    int x; ///< of the bitmap's upper left corner
    int y;
    platform::PixelRect clip;
};
using RowImages = std::vector<RowImage>;

/// Finds the pictures of rows. Each row shows its uppermost ones, up to many times its own area in all: a few
/// kilobytes of output can lay thousands over the whole screen.
class ImageLayers {
  public:
    /// Has to be called for every frame.
    void prepare(const TerminalSnapshot& snapshot, const CellPixels& cell, const platform::PixelRect& view);
    /// `index` counts from the top of the view.
    void find(const TerminalSnapshot::Row& row, std::int64_t index, const PictureRow& place,
              const LineSegments& line, RowImages& images);

    static void draw(const RowImages& images, ImageLayer layer, platform::PixelPainter& painter);

  private:
    /// A picture as a row would show it.
    struct Shown {
        ImageLayer layer;
        PicturePixels from;
        platform::PixelRect part;  ///< of these pixels
        platform::PixelRect place; ///< of the part, in the view
        platform::PixelRect clip;
    };
    /// The pictures of one row, from the uppermost down, as long as there is room.
    struct Pile {
        const PictureRow& row;
        RowImages& images;
        std::int64_t room; ///< in pixels

        bool isFull() const { return room < 0; }
    };
    using Placement = KittyGraphicsRenderPlacement;

    void addInLine(const TerminalSnapshot::Row& row, Pile& pile);
    void addPlacements(std::int64_t index, ImageLayer lowest, ImageLayer highest, Pile& pile);
    void addPlaceholders(const LineSegments& line, Pile& pile);
    void add(const Shown& shown, Pile& pile);

    const KittyGraphicsRenderImage* imageOf(std::uint32_t identifier) const;
    const Placement* placementOf(const KittyPlaceholderCell& cell);

    const TerminalSnapshot* snapshot_ = nullptr;
    CellPixels cell_;
    platform::PixelRect view_;
    ScaledPictures pictures_;
    /// By image and placement, and by image alone under 0: those that some cell may show a piece of.
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::vector<const Placement*>> virtualPlacements_;
};

} // namespace cobaltine
