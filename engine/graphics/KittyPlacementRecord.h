#pragma once

#include <algorithm>
#include <compare>
#include <cstdint>
#include <optional>

namespace cobaltine {

struct KittyPlacementKey {
    std::uint32_t imageId = 0;
    std::uint32_t placementId = 0;
    bool isAnonymous = false; ///< the program gave it no name

    auto operator<=>(const KittyPlacementKey&) const = default;
};

/// Where and how an image is shown on a screen. Rows count from the oldest line of its buffer.
struct KittyPlacementRecord {
    KittyPlacementKey key;
    std::uint64_t token = 0;
    std::uint64_t insertionOrder = 0;

    std::optional<KittyPlacementKey> parent;
    std::int64_t parentOffsetH = 0;
    std::int64_t parentOffsetV = 0;

    std::int64_t col = 0; ///< those of a child are only where it began: it follows its parent
    std::int64_t row = 0;
    std::int64_t cols = 1;
    std::int64_t rows = 1;
    std::int64_t zIndex = 0;
    bool isVirtual = false; ///< shown only where placeholder characters stand

    std::int64_t pixelOffsetX = 0; ///< inside the first cell
    std::int64_t pixelOffsetY = 0;
    double rowOffset = 0; ///< the vertical one as a part of a row
    /// What the picture itself covers from there on.
    double drawnColumns = 1;
    double drawnRows = 1;

    /// The part of the image that is shown. Scrolling may cut through a pixel.
    std::int64_t sourceX = 0;
    std::int64_t sourceWidth = 0;
    double sourceY = 0;
    double sourceHeight = 0;

    std::uint32_t clientPlacementId() const { return key.isAnonymous ? 0 : key.placementId; }
    std::int64_t lastRow() const { return row + rows - 1; }
    std::int64_t lastCol() const { return col + cols - 1; }
    /// Has a place of its own, which scrolling moves.
    bool isRooted() const { return !isVirtual && !parent; }
    bool coversColumn(std::int64_t column) const { return col <= column && column <= lastCol(); }
    bool coversRow(std::int64_t at) const { return row <= at && at <= lastRow(); }
    bool meetsRows(std::int64_t first, std::int64_t last) const { return row <= last && first <= lastRow(); }

    /// Take rows off, with what they show; the rest stays in its place.
    void cutTop(std::int64_t count);
    void cutBottom(std::int64_t count);
};

} // namespace cobaltine
