#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

namespace cobaltine {

/// Cells of the screen. The row is counted from its top and may lie above it.
struct KittyGraphicsCellGeometry {
    std::int64_t column = 0;
    std::int64_t row = 0;
    std::int64_t columns = 0;
    std::int64_t rows = 0;

    bool operator==(const KittyGraphicsCellGeometry&) const = default;
};

/// A part of an image in its own pixels, y counted from its top.
struct KittyGraphicsPixelRect {
    std::int64_t x = 0;
    std::int64_t y = 0;
    std::int64_t width = 0;
    std::int64_t height = 0;

    bool operator==(const KittyGraphicsPixelRect&) const = default;
};

/// An image that a program sent. Whoever changes its pixels makes new ones, so a snapshot keeps what it
/// shows.
struct KittyGraphicsRenderImage {
    std::uint32_t imageId = 0;
    std::optional<std::uint32_t> imageNumber;
    std::int64_t width = 0;
    std::int64_t height = 0;
    std::shared_ptr<const std::vector<std::uint8_t>> rgba; ///< four bytes a pixel, not premultiplied
    std::uint64_t contentGeneration = 0;                   ///< another one whenever the pixels change
};

struct KittyGraphicsRenderPlacement {
    std::uint64_t token = 0; ///< belongs to this placement alone
    std::uint32_t placementId = 0;
    std::uint32_t imageId = 0;
    KittyGraphicsPixelRect visibleSource; ///< always inside the image
    KittyGraphicsCellGeometry geometry;
    std::int64_t pixelOffsetX = 0; ///< from the first cell's left edge
    std::int64_t pixelOffsetY = 0; ///< down from its upper edge
    /// How many columns and rows the picture itself covers from there on.
    double drawnColumns = 0;
    double drawnRows = 0;
    std::int32_t zIndex = 0;
    bool isVirtual = false; ///< shown only where placeholder characters stand
    std::uint64_t insertionOrder = 0;

    bool operator==(const KittyGraphicsRenderPlacement&) const = default;
};

/// The images of one screen as painters need them. Copying one copies no pixels.
struct KittyGraphicsRenderSnapshot {
    std::uint64_t storageGeneration = 0;
    std::map<std::uint32_t, KittyGraphicsRenderImage> imagesById;
    std::vector<KittyGraphicsRenderPlacement> placements; ///< by zIndex, then by insertionOrder
};

/// A cell whose character stands for a piece of an image.
struct KittyPlaceholderCell {
    std::int64_t row = 0; ///< counted from the oldest line kept
    std::int64_t col = 0; ///< as shown
    std::uint32_t imageId = 0;
    std::uint32_t placementId = 0; ///< 0 names no placement
    std::int64_t placeholderRow = 0;
    std::int64_t placeholderCol = 0;
    std::uint32_t msb = 0;

    bool operator==(const KittyPlaceholderCell&) const = default;
};

} // namespace cobaltine
