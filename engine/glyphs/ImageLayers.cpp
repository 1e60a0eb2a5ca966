/*
 * Finds the pictures that show in a row and draws them one layer at a time. prepare sets the
 * frame's snapshot, cell size and view; find then collects a row's pictures from the topmost down,
 * until their pixels exceed the room of its Pile, and turns the list round so that draw paints
 * from the bottom up. Each source works out where its whole picture lies, and add cuts that to the
 * row and has the visible piece scaled. The snapshot is kept by address, so it has to outlive the
 * calls of find.
 */
#include "engine/glyphs/ImageLayers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>
#include <set>

namespace cobaltine {

namespace {

using platform::Bitmap;
using platform::PixelRect;

/// Rounds the same way on both sides of the view's edge. Numbers of a program may lie far outside.
int pixelAt(double position) {
    // Halves go up on both sides, so -1.5 becomes -1 and 1.5 becomes 2, and a picture keeps its
    // shape when it is scrolled past the edge. The limits keep the cast to int defined and leave
    // room to add a few such numbers.
    return int(std::clamp(platform::pixelBelow(position + 0.5), -1e8, 1e8));
}

ImageLayer layerOf(const KittyGraphicsRenderPlacement& placement) {
    if (placement.zIndex >= 0) return ImageLayer::overText;
    // This is -1073741824: placements from there up to -1 lie over the backgrounds but under the
    // text, lower ones below both.
    constexpr std::int32_t lowestOverBackgrounds = std::numeric_limits<std::int32_t>::min() / 2;
    return placement.zIndex >= lowestOverBackgrounds ? ImageLayer::underText : ImageLayer::belowBackgrounds;
}

PixelRect partOf(const KittyGraphicsPixelRect& source) {
    return {int(source.x), int(source.y), int(source.width), int(source.height)};
}

/// As large as fits, in the middle.
PixelRect fitted(const PixelRect& picture, const PixelRect& into) {
    // Divides by the picture's size, so callers have to rule out an empty one. A picture of 40 by
    // 20 in a space of 100 by 100 is scaled by 2.5 to 100 by 50 and starts 25 pixels down.
    const double scale = std::min(double(into.width) / picture.width, double(into.height) / picture.height);
    const int width = std::max(1, pixelAt(picture.width * scale));
    const int height = std::max(1, pixelAt(picture.height * scale));
    return {into.x + (into.width - width) / 2, into.y + (into.height - height) / 2, width, height};
}

} // namespace

PixelRect placeOf(const KittyGraphicsRenderPlacement& placement, const CellPixels& cell) {
    const KittyGraphicsCellGeometry& cells = placement.geometry;
    return {pixelAt(double(cells.column) * cell.width + double(placement.pixelOffsetX)),
            pixelAt(double(cells.row) * cell.height + double(placement.pixelOffsetY)),
            std::max(1, pixelAt(placement.drawnColumns * cell.width)),
            std::max(1, pixelAt(placement.drawnRows * cell.height))};
}

void ImageLayers::prepare(const TerminalSnapshot& snapshot, const CellPixels& cell, const PixelRect& view) {
    snapshot_ = &snapshot;
    cell_ = cell;
    view_ = view;
    // The map points into the placements of the snapshot before, so it can't be kept. The scaled
    // pictures are not cleared here.
    virtualPlacements_.clear();
}

void ImageLayers::find(const TerminalSnapshot::Row& row, std::int64_t index, const PictureRow& place,
                       const LineSegments& line, RowImages& images) {
    using enum ImageLayer;
    images.clear();
    // Virtual placements are in the same list, so without any placement the placeholder cells have
    // nothing to show either.
    if (snapshot_->kitty.placements.empty() && row.images.empty()) return;
    constexpr std::int64_t mostLayers = 16;
    // The room is 16 times the row's pixels: a row of 800 by 20 gets 256000. It bounds the work
    // for a row under a tall stack of pictures.
    Pile pile{place, images, mostLayers * place.cells.width * place.cells.height};
    // The order of these calls is from the top layer to the bottom one, opposite to the order of
    // drawing. When the room runs out, it is the lowest pictures that are left out.
    addInLine(row, pile);
    addPlacements(index, overText, overText, pile);
    addPlaceholders(line, pile);
    addPlacements(index, belowBackgrounds, underText, pile);
    std::ranges::reverse(images);
}

/// The picture is laid out as a whole, so that its bands fit together.
void ImageLayers::addInLine(const TerminalSnapshot::Row& row, Pile& pile) {
    const int rowTop = pile.row.cells.y;
    for (const TerminalImage& band : std::views::reverse(row.images)) {
        const std::shared_ptr<const Bitmap> pixels = band.image->pixels();
        // The height is a divisor below, and this form of the test turns down NaN as well.
        if (!pixels || !(band.sourceHeight > 0)) continue;
        // The height of the whole picture in cells, from the share that the band shows. If 20 of
        // 100 pixels fill one row, the whole takes 5 rows, and a band that begins at pixel 40 puts
        // the picture's top 2 rows above its own.
        const double rows = band.rows / band.sourceHeight * pixels->height();
        const double top = band.top - band.sourceY / pixels->height() * rows;
        const int x = pixelAt((double(band.col) + band.left) * cell_.width);
        const int width = std::max(1, pixelAt(band.cols * cell_.width));
        const int bandTop = rowTop + pixelAt(band.top * cell_.height);
        // The end is rounded as a position of its own, not as the top plus a rounded height, so
        // that bands that follow each other leave no gap.
        const int bandEnd = rowTop + pixelAt((band.top + band.rows) * cell_.height);
        add({.layer = ImageLayer::inLines,
             .from = {pixels, pixels->width()},
             .part = {0, 0, pixels->width(), pixels->height()},
             .place = {x, rowTop + pixelAt(top * cell_.height), width,
                       std::max(1, pixelAt(rows * cell_.height))},
             .clip = {x, bandTop, width, bandEnd - bandTop}},
            pile);
        if (pile.isFull()) return;
    }
}

void ImageLayers::addPlacements(std::int64_t index, ImageLayer lowest, ImageLayer highest, Pile& pile) {
    // Later placements lie over earlier ones, so the walk goes backwards to meet the topmost
    // first.
    for (const Placement& placement : std::views::reverse(snapshot_->kitty.placements)) {
        if (pile.isFull()) return;
        const KittyGraphicsCellGeometry& cells = placement.geometry;
        const ImageLayer layer = layerOf(placement);
        // A placement at row 5 with 3 rows covers rows 5, 6 and 7. Virtual ones show only through
        // placeholder cells.
        if (placement.isVirtual || index < cells.row || index - cells.row >= cells.rows || layer < lowest ||
            layer > highest)
            continue;
        if (const KittyGraphicsRenderImage* const image = imageOf(placement.imageId))
            add({.layer = layer,
                 .from = {image->rgba, int(image->width)},
                 .part = partOf(placement.visibleSource),
                 .place = placeOf(placement, cell_),
                 .clip = pile.row.cells},
                pile);
    }
}

/// A cell shows its piece of the picture that is fitted into all cells of its placement.
void ImageLayers::addPlaceholders(const LineSegments& line, Pile& pile) {
    for (const KittyPlaceholderCell& cell : std::views::reverse(line.kittyPlaceholders)) {
        const KittyGraphicsRenderImage* const image = imageOf(cell.imageId);
        const Placement* const placement = image ? placementOf(cell) : nullptr;
        if (!placement || pile.isFull()) continue;
        const PixelRect part = partOf(placement->visibleSource);
        const PixelRect place{int(cell.col) * cell_.width, pile.row.cells.y, cell_.width, cell_.height};
        // Goes back from the cell to the corner of its placement: a cell in column 12 that shows
        // piece 2, with cells 10 pixels wide, gives 120 - 20 = 100 before the offset.
        const PixelRect all{place.x - int(cell.placeholderCol) * cell_.width + int(placement->pixelOffsetX),
                            place.y - int(cell.placeholderRow) * cell_.height + int(placement->pixelOffsetY),
                            pixelAt(double(placement->geometry.columns) * cell_.width),
                            pixelAt(double(placement->geometry.rows) * cell_.height)};
        // Must come before fitted, which divides by the part's size.
        if (part.isEmpty()) continue;
        add({.layer = ImageLayer::placeholders,
             .from = {image->rgba, int(image->width)},
             .part = part,
             .place = fitted(part, all),
             .clip = place},
            pile);
    }
}

void ImageLayers::add(const Shown& shown, Pile& pile) {
    const PixelRect seen = shown.place.intersected(shown.clip).intersected(pile.row.cells);
    // The picture is charged before the pile is asked whether it is full, so its own pixels count
    // too. One side is widened first, so the product is computed in 64 bits.
    pile.room -= std::int64_t{seen.width} * seen.height;
    if (seen.isEmpty() || shown.part.isEmpty() || pile.isFull()) return;
    // What the whole view shows of the picture, not just this row, so that all rows of a placement
    // ask for the same scaled piece. It counts from the picture's corner: 100 pixels placed at -30
    // show from 30 on, 70 wide.
    PixelRect inView = shown.place.intersected(view_);
    inView.x -= shown.place.x;
    inView.y -= shown.place.y;
    ScaledPictures::Picture picture = pictures_.scaled({.from = shown.from,
                                                        .part = shown.part,
                                                        .width = shown.place.width,
                                                        .height = shown.place.height,
                                                        .shown = inView});
    // The scaled piece tells where it starts within the picture, which is added to the picture's
    // place.
    const int x = shown.place.x + picture.x;
    const int y = shown.place.y + picture.y;
    pile.images.push_back({shown.layer, std::move(picture.bitmap), x, y, seen});
}

const KittyGraphicsRenderImage* ImageLayers::imageOf(std::uint32_t identifier) const {
    const auto found = snapshot_->kitty.imagesById.find(identifier);
    // An image without pixels is treated like an unknown one. The pointer leads into the snapshot.
    return found != snapshot_->kitty.imagesById.end() && found->second.rgba ? &found->second : nullptr;
}

/// The first one that has the cell's piece.
const KittyGraphicsRenderPlacement* ImageLayers::placementOf(const KittyPlaceholderCell& cell) {
    const auto has = [](const Placement* placement, std::int64_t column, std::int64_t row) {
        return column < placement->geometry.columns && row < placement->geometry.rows;
    };
    // Built when the first placeholder of a frame needs it, and used for the later ones.
    if (virtualPlacements_.empty()) {
        for (const Placement& placement : snapshot_->kitty.placements) {
            if (!placement.isVirtual) continue;
            // Each placement is listed under its own number and under 0, so that a cell with
            // number 0 finds any placement of its image. The set keeps one numbered 0 from being
            // listed twice.
            for (const std::uint32_t name : std::set{0U, placement.placementId}) {
                auto& known = virtualPlacements_[{placement.imageId, name}];
                // A smaller one is never the first. That keeps the lists short, whatever a program does.
                if (std::ranges::none_of(known, [&](const Placement* earlier) {
                        // If an earlier placement has the last piece of this one, it has all of
                        // them. After one of 4 by 3 cells, one of 2 by 2 is left out, but one of 6
                        // by 1 is kept for its columns 4 and 5.
                        return has(earlier, placement.geometry.columns - 1, placement.geometry.rows - 1);
                    }))
                    known.push_back(&placement);
            }
        }
    }
    const auto known = virtualPlacements_.find({cell.imageId, cell.placementId});
    if (known == virtualPlacements_.end()) return nullptr;
    const auto found = std::ranges::find_if(known->second, [&](const Placement* placement) {
        return has(placement, cell.placeholderCol, cell.placeholderRow);
    });
    // A cell whose piece lies outside every listed placement shows nothing.
    return found == known->second.end() ? nullptr : *found;
}

void ImageLayers::draw(const RowImages& images, ImageLayer layer, platform::PixelPainter& painter) {
    const PixelRect area = painter.clip();
    for (const RowImage& image : images) {
        if (image.layer != layer) continue;
        // Each clip is cut from the painter's first one, not from that of the image before, which
        // would shrink it step by step.
        painter.setClip(image.clip.intersected(area));
        painter.draw(*image.bitmap, image.x, image.y);
    }
    // The caller goes on drawing with this painter, so it gets its clip back.
    painter.setClip(area);
}

} // namespace cobaltine
