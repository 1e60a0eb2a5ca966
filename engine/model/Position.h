#pragma once

#include <compare>
#include <cstdint>
#include <string>

namespace cobaltine {

/// A place in the character grid. Whoever takes or gives one says what its row counts from.
struct Position {
    std::int64_t col = 0;
    std::int64_t row = 0;

    bool operator==(const Position&) const = default;

    /// In reading order: by row, then by column.
    std::strong_ordering operator<=>(const Position& other) const {
        if (const auto rows = row <=> other.row; rows != 0) return rows;
        return col <=> other.col;
    }

    std::string debugDescription() const {
        return "col=" + std::to_string(col) + " row=" + std::to_string(row);
    }
};

} // namespace cobaltine
