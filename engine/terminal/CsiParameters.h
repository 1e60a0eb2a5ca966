#pragma once

#include "platform/Check.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <initializer_list>

namespace cobaltine {

/// The numbers of a control sequence, each from 0 to 65535.
///
/// A sequence always has at least one, and an omitted number is 0; only a caller inside the program passes
/// none at all. A handler that needs the numbers after its call copies the whole list.
class CsiParameters {
  public:
    static constexpr std::size_t maximumCount = 24;
    static constexpr std::int64_t maximumValue = 65535;

    constexpr CsiParameters() = default;
    constexpr CsiParameters(std::initializer_list<std::int64_t> values) : count_(values.size()) {
        CHECK(count_ <= maximumCount);
        std::ranges::copy(values, values_.begin());
    }

    constexpr std::size_t size() const { return count_; }
    constexpr bool empty() const { return count_ == 0; }
    constexpr std::int64_t operator[](std::size_t index) const {
        CHECK(index < count_);
        return values_[index];
    }
    constexpr const std::int64_t* begin() const { return values_.data(); }
    constexpr const std::int64_t* end() const { return values_.data() + count_; }

    /// Whether a colon stood behind this number, so that the next one belongs to it. Known only to "m".
    constexpr bool hasSubparameter(std::size_t index) const { return (colons_ >> index & 1) != 0; }

    /// One parameter 0, as a sequence begins.
    void clear() {
        values_[0] = 0;
        count_ = 1;
        colons_ = 0;
    }
    void addDigit(std::int64_t digit) {
        std::int64_t& value = values_[count_ - 1];
        value = std::min(value * 10 + digit, maximumValue);
    }
    /// Begins the next number; false when the list is full.
    bool separate(bool byColon) {
        if (count_ == maximumCount) return false;
        colons_ |= std::uint32_t{byColon} << (count_ - 1);
        values_[count_++] = 0;
        return true;
    }
    void forgetColons() { colons_ = 0; }

    /// Takes in a new list up to the first byte that is neither digit nor separator and returns its place;
    /// none when the list has too many numbers.
    const std::uint8_t* read(const std::uint8_t* at, const std::uint8_t* end);

  private:
    const std::uint8_t* readOneNumber(const std::uint8_t* at, const std::uint8_t* end);
    const std::uint8_t* readBytewise(const std::uint8_t* at, const std::uint8_t* end);
    void noteColons(std::uint64_t stops, std::uint64_t colons);

    std::array<std::int64_t, maximumCount> values_;
    std::size_t count_ = 0;
    std::uint32_t colons_ = 0; ///< bit i: a colon stood behind number i
};

} // namespace cobaltine
