#pragma once

#include <cstdint>
#include <string>

namespace cobaltine::TerminalBidi {

/// A character of a paragraph, in the place where it is stored.
struct Cell {
    std::int64_t row = 0; ///< counted from the start of the buffer
    std::int64_t logicalCol = 0;
    std::int64_t width = 1;
    std::u32string text; ///< one character with its marks

    bool operator==(const Cell&) const = default;
};

} // namespace cobaltine::TerminalBidi
