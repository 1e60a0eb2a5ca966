#include "engine/glyphs/ImageLayers.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace cobaltine {

namespace {

using platform::Bitmap;
using platform::nearestPixel;
using platform::PixelRect;

/// Numbers of a program may lie far outside.
int pixelAt(double position) {
    return int(std::clamp(nearestPixel(position), -1e8, 1e8));
}

ImageLayer layerOf(const KittyGraphicsRenderPlacement& placement) {
    if (placement.zIndex >= 0) return ImageLayer::overText;
    constexpr std::int32_t lowestOverBackgrounds = std::numeric_limits<std::int32_t>::min() / 2;
    return placement.zIndex >= lowestOverBackgrounds ? ImageLayer::underText : ImageLayer::belowBackgrounds;
}

PixelRect partOf(const KittyGraphicsPixelRect& source) {
    return {int(source.x), int(source.y), int(source.width), int(source.height)};
}

/// As large as fits, in the middle.
PixelRect fitted(const PixelRect& picture, const PixelRect& into) {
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
}

void ImageLayers::find(const TerminalSnapshot::Row& row, std::int64_t index, const PictureRow& place,
                       const LineSegments& line, RowImages& images) {
    images.clear();
    if (snapshot_->kitty.placements.empty() && row.images.empty()) return;
    shown_.clear();
    findPlacements(index, place);
    findPlaceholders(place, line);
    findInLine(row, place);
    takeUppermost(place, images);
}

void ImageLayers::findPlacements(std::int64_t index, const PictureRow& place) {
    for (const KittyGraphicsRenderPlacement& placement : snapshot_->kitty.placements) {
        const KittyGraphicsCellGeometry& cells = placement.geometry;
        if (placement.isVirtual || index < cells.row || index - cells.row >= cells.rows) continue;
        const auto image = snapshot_->kitty.imagesById.find(placement.imageId);
        if (image == snapshot_->kitty.imagesById.end()) continue;
        shown_.push_back({.layer = layerOf(placement),
                          .from = {image->second.rgba, int(image->second.width)},
                          .part = partOf(placement.visibleSource),
                          .place = placeOf(placement, cell_),
                          .clip = place.cells});
    }
}

/// A cell shows its piece of the picture that is fitted into all cells of its placement.
void ImageLayers::findPlaceholders(const PictureRow& place, const LineSegments& line) {
    for (const KittyPlaceholderCell& cell : line.kittyPlaceholders) {
        const auto& placements = snapshot_->kitty.placements;
        const auto placement = std::ranges::find_if(placements, [&](const auto& candidate) {
            return candidate.isVirtual && candidate.imageId == cell.imageId &&
                   (cell.placementId == 0 || cell.placementId == candidate.placementId) &&
                   cell.placeholderCol < candidate.geometry.columns &&
                   cell.placeholderRow < candidate.geometry.rows;
        });
        const auto image = snapshot_->kitty.imagesById.find(cell.imageId);
        if (placement == placements.end() || image == snapshot_->kitty.imagesById.end()) continue;
        const PixelRect part = partOf(placement->visibleSource);
        if (part.isEmpty()) continue;
        const PixelRect cellPlace{int(cell.col) * cell_.width, place.cells.y, cell_.width, cell_.height};
        const PixelRect all{
            cellPlace.x - int(cell.placeholderCol) * cell_.width + int(placement->pixelOffsetX),
            cellPlace.y - int(cell.placeholderRow) * cell_.height + int(placement->pixelOffsetY),
            pixelAt(double(placement->geometry.columns) * cell_.width),
            pixelAt(double(placement->geometry.rows) * cell_.height)};
        shown_.push_back({.layer = ImageLayer::placeholders,
                          .from = {image->second.rgba, int(image->second.width)},
                          .part = part,
                          .place = fitted(part, all),
                          .clip = cellPlace});
    }
}

/// The picture is laid out as a whole, so that its bands fit together.
void ImageLayers::findInLine(const TerminalSnapshot::Row& row, const PictureRow& place) {
    for (const TerminalImage& band : row.images) {
        std::shared_ptr<const Bitmap> pixels = band.image->pixels();
        if (!pixels || !(band.sourceHeight > 0)) continue;
        const int width = pixels->width();
        const int height = pixels->height();
        const double rows = band.rows / band.sourceHeight * height;
        const double left = double(band.col) + band.left;
        const double top = band.top - band.sourceY / height * rows;
        const int x = pixelAt(left * cell_.width);
        const int y = place.cells.y + pixelAt(top * cell_.height);
        const PixelRect all{x, y, std::max(1, pixelAt(band.cols * cell_.width)),
                            std::max(1, pixelAt(rows * cell_.height))};
        const int bandTop = place.cells.y + pixelAt(band.top * cell_.height);
        const int bandEnd = place.cells.y + pixelAt((band.top + band.rows) * cell_.height);
        shown_.push_back(
            {.layer = ImageLayer::inLines,
             .from = {std::move(pixels), width},
             .part = {0, 0, width, height},
             .place = all,
             .clip = PixelRect{x, bandTop, all.width, bandEnd - bandTop}.intersected(place.cells)});
    }
}

void ImageLayers::takeUppermost(const PictureRow& place, RowImages& images) {
    constexpr std::int64_t mostLayers = 16;
    std::int64_t room = mostLayers * place.cells.width * place.cells.height;
    std::ranges::stable_sort(shown_, {}, &Shown::layer);
    std::size_t first = shown_.size();
    for (; first > 0; --first) {
        const PixelRect seen = shown_[first - 1].place.intersected(shown_[first - 1].clip);
        room -= std::int64_t{seen.width} * seen.height;
        if (room < 0) break;
    }
    for (const Shown& shown : std::span(shown_).subspan(first)) {
        const PixelRect seen = shown.place.intersected(shown.clip);
        if (seen.isEmpty() || shown.part.isEmpty()) continue;
        PixelRect inView = shown.place.intersected(view_);
        inView.x -= shown.place.x;
        inView.y -= shown.place.y;
        ScaledPictures::Picture picture = pictures_.scaled({.from = shown.from,
                                                            .part = shown.part,
                                                            .width = shown.place.width,
                                                            .height = shown.place.height,
                                                            .shown = inView});
        const int x = shown.place.x + picture.x;
        const int y = shown.place.y + picture.y;
        images.push_back({shown.layer, std::move(picture.bitmap), x, y, seen});
    }
}

void ImageLayers::draw(const RowImages& images, ImageLayer layer, platform::PixelPainter& painter) {
    const PixelRect area = painter.clip();
    for (const RowImage& image : images) {
        if (image.layer != layer) continue;
        painter.setClip(image.clip.intersected(area));
        painter.draw(*image.bitmap, image.x, image.y);
    }
    painter.setClip(area);
}

} // namespace cobaltine
