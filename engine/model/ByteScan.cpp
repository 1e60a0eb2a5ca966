#include "engine/model/ByteScan.h"

#include <bit>
#include <cstring>

namespace cobaltine {

namespace {

constexpr std::int64_t blockSize = ByteScan::blockSize;

/// One block; the compiler turns its operations into vector instructions of any machine.
using Block [[gnu::vector_size(blockSize)]] = std::uint8_t;
using Flags = bool __attribute__((ext_vector_type(blockSize)));

/// Bit i is set where byte i is wanted: `matches` gives a vector whose lanes there are all ones.
template <typename Test>
std::uint64_t matchesInBlock(const std::uint8_t* bytes, Test matches) {
    Block block;
    std::memcpy(&block, bytes, blockSize);
    return std::bit_cast<std::uint16_t>(__builtin_convertvector(matches(block), Flags));
}

template <typename Test>
std::int64_t firstMatch(const std::uint8_t* bytes, std::int64_t count, std::int64_t from, Test matches) {
    if (!bytes) return from;
    // Words mostly end in the first block. Lines don't, and four more at once spare a guess at their length.
    if (from <= count - 5 * blockSize) {
        if (const std::uint64_t found = matchesInBlock(bytes + from, matches))
            return from + std::countr_zero(found);
        from += blockSize;
        for (; from <= count - 4 * blockSize; from += 4 * blockSize) {
            std::uint64_t found = 0;
            for (int i = 0; i < 4; ++i)
                found |= matchesInBlock(bytes + from + i * blockSize, matches) << i * blockSize;
            if (found != 0) return from + std::countr_zero(found);
        }
    }
    for (; from <= count - blockSize; from += blockSize)
        if (const std::uint64_t found = matchesInBlock(bytes + from, matches))
            return from + std::countr_zero(found);
    return from;
}

} // namespace

std::int64_t ByteScan::firstControlByte(const std::uint8_t* bytes, std::int64_t count, std::int64_t from) {
    return firstMatch(bytes, count, from, [](Block block) { return block < 0x20; });
}

std::int64_t ByteScan::firstControlByte(std::uint8_t orByte, const std::uint8_t* bytes, std::int64_t count,
                                        std::int64_t from) {
    return firstMatch(bytes, count, from, [=](Block block) { return (block < 0x20) | (block == orByte); });
}

std::int64_t ByteScan::firstUnprintableByte(const std::uint8_t* bytes, std::int64_t count,
                                            std::int64_t from) {
    return firstMatch(bytes, count, from, [](Block block) { return (block < 0x20) | (block >= 0x7F); });
}

std::int64_t ByteScan::firstNonASCIIByte(const std::uint8_t* bytes, std::int64_t count, std::int64_t from) {
    return firstMatch(bytes, count, from, [](Block block) { return block >= 0x80; });
}

} // namespace cobaltine
