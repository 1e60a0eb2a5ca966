#pragma once

#include <cstdint>

namespace cobaltine {

/// The width or height that a program wants for an inline image.
struct ImageSizeRequest {
    enum class Unit { automatic, cells, pixels, percent };

    Unit unit = Unit::automatic;
    std::int64_t value = 0; ///< nothing for `automatic`

    bool operator==(const ImageSizeRequest&) const = default;
};

} // namespace cobaltine
