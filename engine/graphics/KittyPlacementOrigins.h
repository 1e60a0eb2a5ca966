#pragma once

#include "engine/graphics/KittyPlacementRecord.h"

#include <cstdint>
#include <deque>
#include <map>
#include <optional>

namespace cobaltine {

struct KittyPlacementOrigin {
    std::int64_t col = 0;
    std::int64_t row = 0;
};

/// Finds out where placements begin, for as long as these stay as they are. One that hangs from another has
/// the distance it was given, however the other moves.
class KittyPlacementOrigins {
  public:
    explicit KittyPlacementOrigins(const std::deque<KittyPlacementRecord>& placements)
        : placements_(placements) {}

    /// None when one of the placements above it is missing.
    std::optional<KittyPlacementOrigin> of(const KittyPlacementRecord& placement);

  private:
    const KittyPlacementRecord* find(const KittyPlacementKey& key);

    const std::deque<KittyPlacementRecord>& placements_;
    std::map<KittyPlacementKey, const KittyPlacementRecord*> byKey_; ///< made once many are asked for
    int searches_ = 0;
    std::map<KittyPlacementKey, std::optional<KittyPlacementOrigin>> known_;
};

} // namespace cobaltine
