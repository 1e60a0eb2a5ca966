#pragma once

#include <initializer_list>
#include <type_traits>

namespace platform {

/// A set of options, one bit for each: the enumerators of `Option` are the bits.
template <typename Option>
class OptionSet {
  public:
    using Raw = std::underlying_type_t<Option>;

    constexpr OptionSet() = default;
    constexpr OptionSet(Option option) : raw_(static_cast<Raw>(option)) {}
    constexpr OptionSet(std::initializer_list<Option> options) {
        for (const Option option : options) insert(option);
    }
    static constexpr OptionSet fromRaw(Raw raw) {
        OptionSet set;
        set.raw_ = raw;
        return set;
    }

    constexpr Raw raw() const { return raw_; }
    constexpr bool isEmpty() const { return raw_ == 0; }
    /// Whether every option of the other set is in this one.
    constexpr bool contains(OptionSet other) const { return (raw_ & other.raw_) == other.raw_; }
    constexpr bool intersects(OptionSet other) const { return (raw_ & other.raw_) != 0; }

    constexpr void insert(OptionSet other) { raw_ = static_cast<Raw>(raw_ | other.raw_); }
    constexpr void remove(OptionSet other) { raw_ = static_cast<Raw>(raw_ & ~other.raw_); }
    constexpr void set(OptionSet other, bool on) { on ? insert(other) : remove(other); }

    friend constexpr OptionSet operator|(OptionSet one, OptionSet other) {
        one.insert(other);
        return one;
    }
    constexpr bool operator==(const OptionSet&) const = default;

  private:
    Raw raw_ = 0;
};

} // namespace platform
