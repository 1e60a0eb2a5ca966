#pragma once

#include "engine/model/Position.h"
#include "platform/KeyEvent.h"

#include <cstdint>

namespace cobaltine {

/// A place over a view, which may also lie outside. Both positions count from its upper left corner.
struct PointerPlace {
    Position pixel; ///< of the screen's own pixels
    Position cell;  ///< the column is that of the text as it is stored

    bool operator==(const PointerPlace&) const = default;
};

enum class PointerButton : std::uint8_t { left, middle, right, none };

/// Beyond it the pointer can't go.
enum class ScreenEdge : std::uint8_t { none, upper, lower };

/// What the pointer did, free of any toolkit.
struct PointerEvent {
    PointerPlace place;
    platform::KeyModifiers modifiers;
    PointerButton button = PointerButton::left; ///< for a motion, one that is held
    int clickCount = 1;                         ///< 2 for the second press of a double click, and so on
    ScreenEdge edge = ScreenEdge::none;
};

} // namespace cobaltine
