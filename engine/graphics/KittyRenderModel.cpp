#include "engine/graphics/KittyRenderModel.h"

#include "engine/graphics/KittyPlaceholders.h"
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

namespace {

/// A placement as it looks, whatever its place in the order.
struct Look {
    const KittyGraphicsRenderPlacement* placement;
    std::uint64_t contentGeneration;

    std::uint64_t token() const { return placement->token; }
    bool operator==(const Look& other) const {
        return *placement == *other.placement && contentGeneration == other.contentGeneration;
    }
};

std::vector<Look> looksOf(const KittyGraphicsRenderSnapshot& snapshot) {
    std::vector<Look> looks;
    for (const KittyGraphicsRenderPlacement& placement : snapshot.placements) {
        const auto image = snapshot.imagesById.find(placement.imageId);
        looks.push_back(
            {&placement, image == snapshot.imagesById.end() ? 0 : image->second.contentGeneration});
    }
    std::ranges::sort(looks, {}, &Look::token);
    return looks;
}

} // namespace

void updateKittyGraphicsRenderSnapshot(KittyGraphicsRenderSnapshot& snapshot, Terminal& terminal,
                                       bool viewMoved,
                                       const std::function<void(std::int64_t, std::int64_t)>& rowsChanged) {
    KittyGraphicsScreenState& screen = terminal.graphics->screen(terminal);
    const bool isEmpty = screen.placements().empty() && snapshot.placements.empty();
    if (snapshot.storageGeneration == screen.generation() && (isEmpty || !viewMoved)) return;
    const KittyGraphicsRenderSnapshot before = std::exchange(snapshot, kittyGraphicsRenderSnapshot(terminal));

    std::set<std::uint32_t> virtualImages;
    const auto tell = [&](const Look& look) {
        const KittyGraphicsRenderPlacement& placement = *look.placement;
        if (placement.isVirtual)
            virtualImages.insert(placement.imageId);
        else
            rowsChanged(placement.geometry.row, placement.geometry.row + placement.geometry.rows - 1);
    };
    const std::vector<Look> old = looksOf(before);
    const std::vector<Look> now = looksOf(snapshot);
    auto at = old.begin();
    for (const Look& look : now) {
        for (; at != old.end() && at->token() < look.token(); ++at) tell(*at);
        const bool wasThere = at != old.end() && at->token() == look.token();
        if (wasThere && *at == look) {
            ++at;
            continue;
        }
        if (wasThere) tell(*at++);
        tell(look);
    }
    for (; at != old.end(); ++at) tell(*at);
    forEachRowShowing(terminal, virtualImages, [&](std::int64_t row) { rowsChanged(row, row); });
}

} // namespace cobaltine
