/*
 * Works out where a placement stands: it climbs from parent to parent up to one with a place of
 * its own, then adds the offsets on the way back down. Each answer is kept, so a later walk that
 * meets a known placement stops there. A missing ancestor, a circle or a sum that overflows gives
 * none, for the placement and for what hangs below it.
 */
#include "engine/graphics/KittyPlacementOrigins.h"

#include <algorithm>
#include <vector>

namespace cobaltine {

std::optional<KittyPlacementOrigin> KittyPlacementOrigins::of(const KittyPlacementRecord& placement) {
    std::vector<const KittyPlacementRecord*> chain;
    std::optional<KittyPlacementOrigin> origin;
    for (const KittyPlacementRecord* at = &placement; at; at = find(*at->parent)) {
        if (!at->parent) {
            origin = {at->col, at->row};
            break;
        }
        const auto [known, isNew] = known_.try_emplace(at->key); // none at first, which ends a circle
        if (!isNew) {
            origin = known->second;
            break;
        }
        chain.push_back(at);
    }
    // Outermost first, so each one on the way gets its own entry.
    for (; !chain.empty(); chain.pop_back()) {
        const KittyPlacementRecord& child = *chain.back();
        if (origin && (__builtin_add_overflow(origin->col, child.parentOffsetH, &origin->col) ||
                       __builtin_add_overflow(origin->row, child.parentOffsetV, &origin->row)))
            origin.reset();
        known_[child.key] = origin;
    }
    return origin;
}

const KittyPlacementRecord* KittyPlacementOrigins::find(const KittyPlacementKey& key) {
    // A few searches are cheaper than building the map.
    constexpr int fewSearches = 16;
    if (++searches_ <= fewSearches) {
        const auto found = std::ranges::find(placements_, key, &KittyPlacementRecord::key);
        return found == placements_.end() ? nullptr : &*found;
    }
    if (byKey_.empty())
        for (const KittyPlacementRecord& placement : placements_) byKey_.emplace(placement.key, &placement);
    const auto found = byKey_.find(key);
    return found == byKey_.end() ? nullptr : found->second;
}

} // namespace cobaltine
