#pragma once

#include "engine/model/CharSets.h"

#include <array>
#include <cstdint>

namespace cobaltine {

/// The graphic sets G0 to G3 and the one in use. None is plain ASCII.
class CharsetState {
  public:
    /// The set that printing translates by.
    const CharSet* active = nullptr;

    /// Takes G0 to G3 into use.
    void shift(std::uint8_t set) {
        level_ = set;
        active = set < sets_.size() ? sets_[set] : nullptr;
    }
    void designate(std::uint8_t set, const CharSet* charset) {
        if (set >= sets_.size()) return;
        sets_[set] = charset;
        if (set == level_) active = charset;
    }

  private:
    std::array<const CharSet*, 4> sets_{};
    std::uint8_t level_ = 0;
};

} // namespace cobaltine
