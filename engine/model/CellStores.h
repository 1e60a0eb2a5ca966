#pragma once

#include "engine/model/PackedCell.h"

#include <cstddef>
#include <cstdint>

namespace cobaltine {

/// Write many cells with the widest stores that this machine has.
///
/// Words and lines have random lengths, and a loop that ends at a random place costs more than the stores it
/// makes. Where the machine can leave out the cells behind the end, such runs take a fixed number of stores.
struct CellStores {
    void (*fill)(PackedCell* cells, std::size_t count, PackedCell cell);
    /// Each byte as the character of a copy of `pen`, which must have none itself.
    void (*printBytes)(PackedCell* cells, const std::uint8_t* bytes, std::size_t count, PackedCell pen);

    static const CellStores best;
};

} // namespace cobaltine
