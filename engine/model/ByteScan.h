#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

namespace cobaltine {

/// Look through bytes, 16 at a time, for the first one of a kind.
///
/// The answer is the index of such a byte, or the first index with fewer than 16 bytes left, where the caller
/// goes on one by one. It never looks at a part of a block.
struct ByteScan {
    static constexpr std::int64_t blockSize = 16;

    /// Bit i is set where byte i of a whole block is not a printable ASCII character.
    static std::uint32_t unprintableInBlock(const std::uint8_t* bytes) {
        using Block [[gnu::vector_size(blockSize)]] = std::uint8_t;
        using Flags = bool __attribute__((ext_vector_type(blockSize)));
        Block block;
        std::memcpy(&block, bytes, blockSize);
        return std::bit_cast<std::uint16_t>(__builtin_convertvector((block < 0x20) | (block >= 0x7F), Flags));
    }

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
