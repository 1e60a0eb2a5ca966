#pragma once

#include "engine/model/Position.h"
#include "platform/Geometry.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

class Terminal;

/// The cells that a terminal's caret covers.
struct CaretPlace {
    std::int64_t row = 0;    ///< of the view; the nearest one when the caret is scrolled out of it
    std::int64_t column = 0; ///< as stored; right-to-left text shows it elsewhere
    std::int64_t columns = 1;
    std::int64_t bufferRow = 0;
    bool isInView = false;
    bool isDoubled = false; ///< on a line of double width, where each cell counts twice

    /// None where the buffer has no such row. The caller holds the terminal's lock.
    static std::optional<CaretPlace> of(const Terminal& terminal);

    /// In view space.
    platform::Rect rect(platform::Size cell, double viewHeight) const;
};

} // namespace cobaltine
