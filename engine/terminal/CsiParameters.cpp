#include "engine/terminal/CsiParameters.h"

#include <bit>
#include <cstring>
#include <optional>

namespace cobaltine {

namespace {

constexpr std::size_t blockSize = 16;
using Block [[gnu::vector_size(blockSize)]] = std::uint8_t;
using Flags = bool __attribute__((ext_vector_type(blockSize)));

std::uint64_t bits(auto flags) {
    return std::bit_cast<std::uint16_t>(__builtin_convertvector(flags, Flags));
}

/// Where the numbers of a list end: bit i stands for byte i from its beginning.
struct Stops {
    std::uint64_t all = 0; ///< up to the end of the list
    std::uint64_t colons = 0;

    /// None when the list is too long to be seen at once, or too near to the end of the bytes.
    static std::optional<Stops> find(const std::uint8_t* at, const std::uint8_t* end) {
        Stops stops;
        for (std::size_t from = 0; from < 64; from += blockSize) {
            if (end - at < static_cast<std::ptrdiff_t>(from + blockSize + 4)) break;
            Block block;
            std::memcpy(&block, at + from, blockSize);
            const Block value = block - '0';
            const std::uint64_t ends = bits(value > 11) << from; // neither digit, nor colon, nor semicolon
            stops.all |= bits(value > 9) << from;
            stops.colons |= bits(value == 10) << from;
            if (ends == 0) continue;
            stops.all &= ends ^ (ends - 1);
            stops.colons &= stops.all;
            return stops;
        }
        return std::nullopt;
    }
};

/// Four bytes, in which digits have become their values.
std::uint32_t fourDigits(const std::uint8_t* at) {
    std::uint32_t digits;
    std::memcpy(&digits, at, sizeof digits);
    return digits ^ 0x30303030;
}

/// The number that the first `length` of them make.
std::uint32_t shortNumber(std::uint32_t digits, std::size_t length) {
    digits = static_cast<std::uint32_t>(std::uint64_t{digits} << (32 - 8 * length));
    const std::uint32_t pairs = (digits * 10 + (digits >> 8)) & 0x00FF00FF;
    return pairs * (100 << 16 | 1) >> 16;
}

} // namespace

const std::uint8_t* CsiParameters::read(const std::uint8_t* at, const std::uint8_t* end) {
    if (const std::uint8_t* final = readOneNumber(at, end)) return final;
    // Numbers of random length would cost a mispredicted branch each, so their ends are found all at once.
    const std::optional<Stops> stops = Stops::find(at, end);
    if (!stops) return readBytewise(at, end);
    const std::uint8_t* number = at;
    std::size_t count = 0;
    for (std::uint64_t left = stops->all; left != 0; left &= left - 1) {
        const std::uint8_t* const stop = at + std::countr_zero(left);
        const auto length = static_cast<std::size_t>(stop - number);
        if (length > 4 || count == maximumCount) return readBytewise(at, end);
        values_[count++] = shortNumber(fourDigits(number), length);
        number = stop + 1;
    }
    count_ = count;
    colons_ = 0;
    if (stops->colons != 0) noteColons(stops->all, stops->colons);
    return number - 1;
}

/// One short number, or none at all, is what most sequences have. Nothing for any other list.
[[gnu::always_inline]] inline const std::uint8_t* CsiParameters::readOneNumber(const std::uint8_t* at,
                                                                               const std::uint8_t* end) {
    if (end - at < 4) return nullptr;
    const std::uint32_t digits = fourDigits(at);
    const std::uint32_t others = (digits | (digits + 0x76767676)) & 0x80808080;
    if (others == 0) return nullptr;
    const auto length = static_cast<std::size_t>(std::countr_zero(others)) / 8;
    if (at[length] <= ';') return nullptr;
    values_[0] = shortNumber(digits, length);
    count_ = 1;
    colons_ = 0;
    return at + length;
}

void CsiParameters::noteColons(std::uint64_t stops, std::uint64_t colons) {
    for (std::uint32_t number = 1; stops != 0; stops &= stops - 1, number <<= 1)
        if ((stops & -stops & colons) != 0) colons_ |= number;
}

[[gnu::noinline]] const std::uint8_t* CsiParameters::readBytewise(const std::uint8_t* at,
                                                                  const std::uint8_t* end) {
    clear();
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
