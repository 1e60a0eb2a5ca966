#include "engine/terminal/CsiParameters.h"

#include <bit>
#include <cstring>

namespace cobaltine {

namespace {

constexpr std::size_t blockSize = 16;
using Block [[gnu::vector_size(blockSize)]] = std::uint8_t;
using Flags = bool __attribute__((ext_vector_type(blockSize)));

/// Bit i is set where byte i of the block is no digit.
std::uint32_t findNonDigits(const std::uint8_t* at) {
    Block block;
    std::memcpy(&block, at, blockSize);
    return std::bit_cast<std::uint16_t>(__builtin_convertvector(block - '0' > 9, Flags));
}

/// The value of up to four digits, from the four bytes at `at`.
std::uint32_t shortNumber(const std::uint8_t* at, std::size_t length) {
    std::uint32_t digits;
    std::memcpy(&digits, at, sizeof digits);
    digits = static_cast<std::uint32_t>(std::uint64_t{digits ^ 0x30303030} << (32 - 8 * length));
    const std::uint32_t pairs = (digits * 10 + (digits >> 8)) & 0x00FF00FF;
    return pairs * (100 << 16 | 1) >> 16;
}

} // namespace

const std::uint8_t* CsiParameters::read(const std::uint8_t* at, const std::uint8_t* end) {
    colons_ = 0;
    // Numbers of random length would cost a mispredicted branch each, so their ends are found all at once.
    std::size_t last = 0;
    while (end - at >= 20 && last < maximumCount - blockSize) {
        const std::uint8_t* const block = at;
        std::uint32_t stops = findNonDigits(block);
        for (; stops != 0; stops &= stops - 1) {
            const std::uint8_t* const stop = block + std::countr_zero(stops);
            const auto length = static_cast<std::size_t>(stop - at);
            if (length > 4) break;
            values_[last] = shortNumber(at, length);
            at = stop + 1;
            ++last;
            if (*stop == ';') continue;
            if (*stop != ':') {
                count_ = last;
                return stop;
            }
            colons_ |= 1u << (last - 1);
        }
        if (stops != 0 || at == block) break;
    }
    return readBytewise(last, at, end);
}

[[gnu::noinline]] const std::uint8_t* CsiParameters::readBytewise(std::size_t last, const std::uint8_t* at,
                                                                  const std::uint8_t* end) {
    values_[last] = 0;
    count_ = last + 1;
    for (; at != end && *at >= '0' && *at <= ';'; ++at) {
        if (*at <= '9') {
            addDigit(*at - '0');
        } else if (!separate(*at == ':')) {
            return nullptr;
        }
    }
    return at;
}

} // namespace cobaltine
