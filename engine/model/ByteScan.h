#pragma once

#include <cstdint>

namespace cobaltine {

/// Look through bytes, 16 at a time, for the first one of a kind.
///
/// The answer is the index of such a byte, or the first index with fewer than 16 bytes left, where the caller
/// goes on one by one. It never looks at a part of a block.
struct ByteScan {
    /// Below 0x20.
    static std::int64_t firstControlByte(const std::uint8_t* bytes, std::int64_t count, std::int64_t from);
    /// Below 0x20, or equal to `orByte`.
    static std::int64_t firstControlByte(std::uint8_t orByte, const std::uint8_t* bytes, std::int64_t count,
                                         std::int64_t from);
    /// Not a printable ASCII character: below 0x20, or 0x7F or above.
    static std::int64_t firstUnprintableByte(const std::uint8_t* bytes, std::int64_t count,
                                             std::int64_t from);
    /// 0x80 or above.
    static std::int64_t firstNonASCIIByte(const std::uint8_t* bytes, std::int64_t count, std::int64_t from);
};

} // namespace cobaltine
