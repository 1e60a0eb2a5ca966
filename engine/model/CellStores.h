#pragma once

#include "engine/model/Bytes.h"
#include "engine/model/PackedCell.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

namespace cobaltine {

/// Writes many cells at once, in a form that suits the machine.
///
/// Words and lines have random lengths, and a loop that ends at a random place costs more than the stores it
/// makes. So short runs take a fixed number of stores, whatever their length.
struct CellStores {
    std::string_view name;

    void (*fill)(PackedCell* cells, std::size_t count, PackedCell cell);
    /// Each byte as the character of a copy of `pen`, which must have none itself.
    void (*printBytes)(PackedCell* cells, const std::uint8_t* bytes, std::size_t count, PackedCell pen);

    /// Prints UTF-8 as far as it is ASCII, Latin, Greek or Cyrillic of at most two bytes a character, all in
    /// one column, and as the cells have room. There is some text. It may stop earlier, but not before the
    /// first character.
    struct Printed {
        std::size_t bytes;
        std::size_t cells;
    };
    Printed (*printAlphabetic)(std::span<PackedCell> cells, Bytes text, PackedCell pen);

    /// Those that this machine can run, from the plain loops to the fastest.
    static std::span<const CellStores> all();
    /// The fastest, unless a benchmark sets another one before it makes its terminal.
    static CellStores current;
};

} // namespace cobaltine
