#pragma once

#include "engine/model/Bytes.h"
#include "engine/model/PackedCell.h"

#include <cstddef>
#include <cstdint>
#include <span>

namespace cobaltine {

/// Write many cells with the widest stores that this machine has.
///
/// Words and lines have random lengths, and a loop that ends at a random place costs more than the stores it
/// makes. Where the machine can leave out the cells behind the end, such runs take a fixed number of stores.
struct CellStores {
    void (*fill)(PackedCell* cells, std::size_t count, PackedCell cell);
    /// Each byte as the character of a copy of `pen`, which must have none itself.
    void (*printBytes)(PackedCell* cells, const std::uint8_t* bytes, std::size_t count, PackedCell pen);

    /// Prints UTF-8 as far as it is ASCII, Latin, Greek or Cyrillic of at most two bytes a character, all in
    /// one column, and as the cells have room. It may stop earlier. Null where the machine has no quick way.
    struct Printed {
        std::size_t bytes;
        std::size_t cells;
    };
    Printed (*printAlphabetic)(std::span<PackedCell> cells, Bytes text, PackedCell pen);

    static const CellStores best;
};

} // namespace cobaltine
