#include "engine/model/ByteScan.h"

#include <bit>
#include <cstring>

namespace cobaltine {

namespace {

constexpr std::int64_t blockSize = 16;

/// One block; the compiler turns its operations into vector instructions of any machine.
using Block [[gnu::vector_size(blockSize)]] = std::uint8_t;
using Matches [[gnu::vector_size(blockSize)]] = std::int8_t;

/// `matches` gives a vector whose lanes are all ones where the byte is wanted.
template <typename Test>
std::int64_t firstMatch(const std::uint8_t* bytes, std::int64_t count, std::int64_t from, Test matches) {
    if (!bytes) return from;
    for (; from <= count - blockSize; from += blockSize) {
        Block block;
        std::memcpy(&block, bytes + from, blockSize);
        const Matches found = matches(block);
        std::uint64_t halves[2];
        std::memcpy(halves, &found, sizeof halves);
        if (halves[0] != 0) return from + std::countr_zero(halves[0]) / 8;
        if (halves[1] != 0) return from + 8 + std::countr_zero(halves[1]) / 8;
    }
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
