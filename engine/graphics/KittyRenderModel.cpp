#include "engine/graphics/KittyRenderModel.h"

#include "engine/graphics/KittyPlacementOrigins.h"
#include "engine/graphics/TerminalGraphics.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace cobaltine {

namespace {

KittyGraphicsRenderImage renderImage(std::uint32_t id, KittyGraphicsImage& image) {
    return {.imageId = id,
            .imageNumber = image.imageNumber,
            .width = image.width,
            .height = image.height,
            .rgba = image.animation.current().rgba.share(),
            .contentGeneration = image.contentGeneration};
}

/// Whole pixels, with those that scrolling cut through.
KittyGraphicsPixelRect visibleSource(const KittyPlacementRecord& placement) {
    constexpr double hair = 1e-6; // by which sums of fractions miss a whole number
    const double top = std::floor(placement.sourceY + hair);
    const double bottom = std::ceil(placement.sourceY + placement.sourceHeight - hair);
    return {.x = placement.sourceX,
            .y = static_cast<std::int64_t>(top),
            .width = placement.sourceWidth,
            .height = static_cast<std::int64_t>(std::max(bottom - top, 1.0))};
}

std::int32_t clampedIndex(std::int64_t zIndex) {
    using Limits = std::numeric_limits<std::int32_t>;
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(zIndex, Limits::min(), Limits::max()));
}

} // namespace

KittyGraphicsRenderSnapshot kittyGraphicsRenderSnapshot(Terminal& terminal) {
    KittyGraphicsScreenState& screen = terminal.graphics->screen(terminal);
    const auto& placements = screen.placements();
    KittyGraphicsRenderSnapshot snapshot;
    snapshot.storageGeneration = screen.generation();
    for (auto& [id, image] : screen.images())
        snapshot.imagesById.emplace_hint(snapshot.imagesById.end(), id, renderImage(id, image));

    KittyPlacementOrigins origins(placements);
    const std::int64_t top = terminal.buffer().yDisp();
    snapshot.placements.reserve(placements.size());
    for (const KittyPlacementRecord& placement : placements) {
        const auto origin = origins.of(placement);
        if (!origin) continue;
        snapshot.placements.push_back({.token = placement.token,
                                       .placementId = placement.clientPlacementId(),
                                       .imageId = placement.key.imageId,
                                       .visibleSource = visibleSource(placement),
                                       .geometry = {.column = origin->col,
                                                    .row = origin->row - top,
                                                    .columns = placement.cols,
                                                    .rows = placement.rows},
                                       .pixelOffsetX = placement.pixelOffsetX,
                                       .pixelOffsetY = placement.pixelOffsetY,
                                       .drawnColumns = placement.drawnColumns,
                                       .drawnRows = placement.drawnRows,
                                       .zIndex = clampedIndex(placement.zIndex),
                                       .isVirtual = placement.isVirtual,
                                       .insertionOrder = placement.insertionOrder});
    }
    // The oldest come first already.
    const auto isBelow = [](const auto& one, const auto& other) { return one.zIndex < other.zIndex; };
    if (!std::ranges::is_sorted(snapshot.placements, isBelow))
        std::ranges::stable_sort(snapshot.placements, isBelow);
    return snapshot;
}

} // namespace cobaltine
