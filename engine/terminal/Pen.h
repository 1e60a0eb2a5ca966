#pragma once

#include "engine/model/Attribute.h"
#include "engine/model/PackedCell.h"

#include <cstdint>

namespace cobaltine {

/// What new characters look like, and what erasing leaves behind.
struct Pen {
    Attribute attribute;
    std::uint16_t styleID = 0; ///< the attribute's number in the terminal's arena

    Attribute eraseAttribute; ///< the background of `attribute`, and nothing else of it
    PackedCell eraseBlank;
    PackedCell eraseSpace = PackedCell{}.withText(PackedCell::Kind::scalar, ' ', WidthState::narrow);
};

} // namespace cobaltine
